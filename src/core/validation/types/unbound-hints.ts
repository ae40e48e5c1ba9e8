import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import type { BindingHint } from '#core/values/types/binding-hint.ts'

/** A property is meant for master data or for the data of players, and nothing binds it. */
export type UnboundHintProperty = {
  readonly kind: 'unboundBindingHint'
  readonly propertyId: PropertyId
  readonly propertyName: PropertyName
  readonly bindingHint: BindingHint
  /** Down to the list whose elements have the property; absent for a property of the type. */
  readonly propertyPath?: readonly PropertyId[]
}

/** What the types of a package have that nothing binds; only types with such a property. */
export type UnboundHints = {
  /** Of the type itself. */
  readonly ordinary: ReadonlySet<PropertyId>
  /** Of elements inside its rows. */
  readonly owned: readonly {
    readonly propertyPath: readonly PropertyId[]
    readonly propertyId: PropertyId
    readonly bindingHint: BindingHint
  }[]
}
