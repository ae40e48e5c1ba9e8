import type { ModelKey } from '#core/catalog/models/model-key-chain.ts'
import { CatalogTypeParser } from '#core/catalog/schema/catalog-type.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { DomainPropertyBinding, type SkipBinding, type StaticValueBinding } from '#core/model/bindings/value-binding.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { parsePrimitiveText } from '#core/values/types/primitive-text.ts'

/** How a person wants a key of a new resource to be filled. */
export type KeyBindingState =
  | { readonly kind: 'skip' }
  | { readonly kind: 'static'; readonly value: string }
  | { readonly kind: 'domainProperty'; readonly propertyId: PropertyId }

type KeyBinding = StaticValueBinding | SkipBinding | DomainPropertyBinding

type KeyBindingEvaluation =
  | { readonly kind: 'ready'; readonly bindings: readonly KeyBinding[] }
  | {
      readonly kind: 'incomplete'
      /** Whether a key reads a property although no type is chosen. */
      readonly domainPropertyWithoutMount: boolean
    }
  | { readonly kind: 'domainPropertyWithoutMount' }

type KeyBindingForm = {
  readonly keys: readonly ModelKey[]
  /** By the field that holds the key. */
  readonly state: ReadonlyMap<KvxPropertyName, KeyBindingState>
  /** The rows that the new resource reads. */
  readonly mountPath?: MountPath | undefined
  readonly allowSkip: boolean
}

/** The bindings of the keys in their order, as soon as all are decided. */
export function evaluateKeyBindings({ keys, ...form }: KeyBindingForm): KeyBindingEvaluation {
  const outcomes = keys.map((key) => keyBindingOf(key, form))
  const domainPropertyWithoutMount = outcomes.includes('domainPropertyWithoutMount')
  if (outcomes.includes('undecided')) return { kind: 'incomplete', domainPropertyWithoutMount }
  if (domainPropertyWithoutMount) return { kind: 'domainPropertyWithoutMount' }
  return { kind: 'ready', bindings: outcomes.filter((outcome) => typeof outcome !== 'string') }
}

function keyBindingOf(
  key: ModelKey,
  { state, mountPath, allowSkip }: Omit<KeyBindingForm, 'keys'>,
): KeyBinding | 'undecided' | 'domainPropertyWithoutMount' {
  const choice = state.get(key.fieldName)
  const parameterName = BindingParameterPath.trusted(key.fieldName)
  switch (choice?.kind) {
    case undefined:
      return 'undecided'
    case 'skip':
      return allowSkip ? { kind: 'skip', parameterName } : 'undecided'
    case 'static':
      return choice.value === '' ? 'undecided' : { kind: 'static', parameterName, value: keyValueOf(choice.value, key) }
    case 'domainProperty':
      if (mountPath === undefined) return 'domainPropertyWithoutMount'
      return DomainPropertyBinding.of(parameterName, BindingSource.direct(mountPath, choice.propertyId))
    default:
      return assertNever(choice)
  }
}

/** People write every key as text. What the field cannot take stays as it was written, and has a finding. */
function keyValueOf(text: string, { parsedType }: ModelKey): string | number | boolean {
  const primitive = CatalogTypeParser.scalarPrimitive(parsedType)
  return (primitive && Result.valueOrUndefined(parsePrimitiveText(text, primitive))) ?? text
}
