import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import { DomainPropertyBinding, type RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { BindableProperty } from '#core/rows/binding-analysis/choices/bindable-properties.ts'
import { obviousProperty } from '#core/rows/binding-analysis/choices/property-choices.ts'
import { chosenStartOf, staticValueBinding } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import { BindingExpression } from '#core/values/expressions/binding-expression.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'

/** Where a person can say that the value of a field comes from, in the order in which it is offered. */
const SWITCHABLE_KINDS = ['static', 'domainProperty', 'expression', 'placeholder'] as const

export type SwitchableKind = (typeof SWITCHABLE_KINDS)[number]

export const isSwitchableBindingKind = (kind: string): kind is SwitchableKind =>
  SWITCHABLE_KINDS.some((switchable) => switchable === kind)

type KindSwitch = {
  readonly newKind: SwitchableKind
  readonly path: BindingParameterPath
  /** What the field holds now. */
  readonly current: RuntimeValueBinding | undefined
  /** The field; a key of a resource name has none. */
  readonly slot: CatalogSchemaSlot | undefined
  /** The properties that fit the field. */
  readonly choices: readonly BindableProperty[]
}

type KindSwitchOutcome =
  | { readonly kind: 'set'; readonly value: RuntimeValueBinding }
  /** The field is left without a value until one is entered. */
  | { readonly kind: 'unset' }
  /** The field keeps its value until a property is chosen. */
  | { readonly kind: 'choose' }

/** The field with a value of another kind; what it holds of that kind already stays. */
export function resolveBindingKindSwitch({ newKind, path, current, slot, choices }: KindSwitch): KindSwitchOutcome {
  if (current?.kind === newKind) return { kind: 'set', value: current }
  switch (newKind) {
    case 'static': {
      const start = slot === undefined ? '' : chosenStartOf(slot)
      return start === undefined ? { kind: 'unset' } : { kind: 'set', value: staticValueBinding(path, start) }
    }
    case 'domainProperty': {
      const property = obviousProperty(path, choices)
      return property === undefined
        ? { kind: 'choose' }
        : { kind: 'set', value: DomainPropertyBinding.of(path, property.source) }
    }
    case 'expression':
      return { kind: 'set', value: BindingExpression.empty(path) }
    case 'placeholder':
      return { kind: 'set', value: { kind: 'placeholder', parameterName: path, value: '' } }
    default:
      return assertNever(newKind)
  }
}
