import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { Translate } from '#core/messages/translator.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { Project } from '#core/model/project/project.ts'
import type { BindableProperty } from '#core/rows/binding-analysis/choices/bindable-properties.ts'
import type { FilledField } from '#core/rows/binding-analysis/choices/property-choices.ts'
import { numberOfId } from '#core/rows/binding-analysis/id-numbers.ts'
import { PropertyPath } from '#core/values/paths/property-path.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'
import type { BindingEditing, RowProperties } from './binding-editing.ts'

export const isNumber = (type: CatalogSchemaType): boolean =>
  type.kind === 'primitive' && PrimitiveType.isNumeric(type.primitiveType)

/**
 * What "Property" may take by itself. Ids are sent as numbers where they are some, but nobody counts with them. Where a
 * resource is named, it is that which holds such names, else one that is called like the field.
 */
export function sensibleChoices(
  field: FilledField,
  { rows, namedModelOf, isTaken }: Pick<BindingEditing, 'rows' | 'namedModelOf' | 'isTaken'>,
): readonly BindableProperty[] {
  const choices = rows.choicesFor(field)
  const location = namedModelOf(field)
  if (location === undefined) return isNumber(field.type) ? choices.filter(({ isId }) => !isId) : choices
  const naming = rows.namingOf({ location, ...(isTaken && { isTaken }) }, choices)
  if (naming !== undefined) return [naming]
  const name = PropertyPath.fromBindingParameterPath(field.path).segments.at(-1)?.name.toLowerCase()
  return choices.filter(({ propertyName, isId }) => !isId && name?.startsWith(propertyName.toLowerCase()))
}

function areNumbers(ids: readonly string[], type: CatalogSchemaType): boolean {
  const primitiveType = type.kind === 'primitive' ? type.primitiveType : 'string'
  return PrimitiveType.isInteger(primitiveType) && ids.every((id) => numberOfId(id, primitiveType) !== undefined)
}

/** The list for a field. Where it takes a number, it also says why a property that holds text is not among them. */
export function propertyOptions(
  field: FilledField,
  rows: RowProperties,
  { project, t }: { readonly project: Project; readonly t: Translate },
): readonly SearchableOption[] {
  const choices = rows.choicesFor(field)
  if (!isNumber(field.type)) return rows.optionsOf(choices)
  const texts = rows
    .offered()
    .filter(
      ({ propertyType, isId, refDisplayPath }) =>
        propertyType.kind === 'primitive' &&
        propertyType.primitiveType === 'string' &&
        !isId &&
        refDisplayPath.length === 0,
    )
  const numbers = choices.filter(({ isId }) => !isId)
  const ids = choices.filter(({ isId }) => isId)
  const refusals = new Map([
    ...texts.map(({ identityKey }) => [identityKey, 'holdsText'] as const),
    ...ids
      .filter(({ source }) => !areNumbers(rows.idsAt(BindingSource.getMountPath(source), project), field.type))
      .map(({ identityKey }) => [identityKey, 'idIsText'] as const),
  ])
  return rows.optionsOf([...numbers, ...texts, ...ids]).map((option) => {
    const refusal = refusals.get(option.value)
    return refusal === undefined
      ? option
      : { ...option, isDisabled: true, description: t(`pages:resource.property.${refusal}`) }
  })
}
