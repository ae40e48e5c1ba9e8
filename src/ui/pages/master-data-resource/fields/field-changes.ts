import { acceptsNull } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaType, InnerModelSchemaType } from '#core/catalog/schema/schema-type.ts'
import { clearPlace, putBinding, putBindingsAt } from '#core/editing/bindings/put-binding.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { FilledField } from '#core/rows/binding-analysis/choices/property-choices.ts'
import { chosenStartOf, staticValueBinding } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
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
