import { acceptsNull } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaType, InnerModelSchemaType } from '#core/catalog/schema/schema-type.ts'
import { clearPlace, putBinding, putBindingsAt } from '#core/editing/bindings/put-binding.ts'
import { DomainPropertyBinding, type RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { BindableProperty } from '#core/rows/binding-analysis/choices/bindable-properties.ts'
import { type FilledField, obviousProperty } from '#core/rows/binding-analysis/choices/property-choices.ts'
import { chosenStartOf, staticValueBinding } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import type { Bindings } from './binding-editing.ts'
import { isFilled } from './filled-binding.ts'

type Changed = ReturnType<typeof putBinding>

/** A field of the model itself, or of the request of the action that the scope names. */
export const filledField = <Type extends CatalogSchemaType>(
  scope: string | undefined,
  path: BindingParameterPath,
  type: Type,
): FilledField & { readonly type: Type } => ({ path, type, fillsModelRow: scope === undefined })

/** A field without a value is merely unfinished, but null would be a value that does not fit. */
export const enterValue = (all: Bindings, next: RuntimeValueBinding): Changed =>
  isFilled(next) ? putBinding(all, next) : clearPlace(all, next.parameterName)

/** An object that may be left out: switched on it has the values with which its members begin. */
export function switchObject(
  all: Bindings,
  path: BindingParameterPath,
  { properties }: Pick<InnerModelSchemaType, 'properties'>,
  isOn: boolean,
): Changed {
  const start = properties.flatMap((member) => {
    const value = chosenStartOf(member)
    return value === undefined || acceptsNull(member) ? [] : [[member.name, value] as const]
  })
  return putBinding(all, staticValueBinding(path, isOn ? Object.fromEntries(start) : null))
}

/**
 * An object or a list filled from elsewhere: part by part with the parts that it had before, or by a placeholder that is
 * still to be entered.
 */
export function fillFrom(
  all: Bindings,
  path: BindingParameterPath,
  source: 'fields' | 'elements' | 'placeholder',
  parts: Bindings,
): Changed {
  if (source === 'placeholder') return putBindingsAt(all, path, [{ kind: source, parameterName: path, value: '' }])
  // An object without parts is there all the same.
  const isEmptyObject = source === 'fields' && parts.length === 0
  return putBindingsAt(all, path, isEmptyObject ? [staticValueBinding(path, {})] : parts)
}

/** From where a field has the name of a resource: a resource of the project, a text or its keys, or a property. */
export type NameSource = 'resourceKey' | 'static' | 'domainProperty'

/** What names a resource now: the whole name, a resource or single keys; else what was chosen, though nothing is entered. */
export const nameSourceOf = (
  whole: RuntimeValueBinding | undefined,
  names: { readonly isResource: boolean; readonly hasKeys: boolean },
  chosen: NameSource | undefined,
) => whole?.kind ?? (names.isResource ? 'resourceKey' : names.hasKeys ? 'static' : (chosen ?? 'resourceKey'))

/** The field with a name from elsewhere, which is still to be entered, unless there is only one property to mean. */
export function nameFrom(
  all: Bindings,
  path: BindingParameterPath,
  source: NameSource,
  choices: () => readonly BindableProperty[],
): Changed {
  const property = source === 'domainProperty' ? obviousProperty(path, choices()) : undefined
  return Result.flatMap(clearPlace(all, path), (cleared) =>
    property === undefined
      ? Result.success(cleared)
      : putBinding(cleared, DomainPropertyBinding.of(path, property.source)),
  )
}
