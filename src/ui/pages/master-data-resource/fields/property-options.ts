import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { Project } from '#core/model/project/project.ts'
import type { BindableProperty } from '#core/rows/binding-analysis/choices/bindable-properties.ts'
import type { FilledField } from '#core/rows/binding-analysis/choices/property-choices.ts'
import { PropertyPath } from '#core/values/paths/property-path.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'
import type { BindingEditing, RowProperties } from './binding-editing.ts'

const isNumber = (type: CatalogSchemaType): boolean =>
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
  const hasTextIds = rows.idsIn(project).some((id) => !/^\d+$/.test(id))
  const ownIds = hasTextIds ? ids.filter(({ refDisplayPath }) => refDisplayPath.length === 0) : []
  const refusals = new Map([
    ...texts.map(({ identityKey }) => [identityKey, 'holdsText'] as const),
    ...ownIds.map(({ identityKey }) => [identityKey, 'idIsText'] as const),
  ])
  return rows.optionsOf([...numbers, ...texts, ...ids]).map((option) => {
    const refusal = refusals.get(option.value)
    return refusal === undefined
      ? option
      : { ...option, isDisabled: true, description: t(`pages:resource.property.${refusal}`) }
  })
}
