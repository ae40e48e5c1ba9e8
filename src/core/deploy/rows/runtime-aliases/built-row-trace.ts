import type { ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import type { CapturedKeyValue } from '#core/rows/binding-analysis/resource-key-bindings.ts'
import type { RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import type { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'

type ScopeKey<Value> = {
  readonly externalName: KvxPropertyName
  readonly fieldName: KvxPropertyName
  readonly parsedType: ParsedCatalogType
  readonly value: Value
}

type RowScope<Keys> = {
  /** Key of the resource. */
  readonly resourceRef: string
  readonly serviceName: KvxServiceName
  readonly modelName: KvxModelName
  readonly keys: Keys
}

export type MountedOrigin = {
  readonly kind: 'mounted'
  readonly instanceId: MountedRowId
  readonly sourceRow?: RowWithOrigin
}

/** A row of the built master data, with its keys as far as they are known. */
export type CapturedRowScope = RowScope<
  { readonly kind: 'unavailable' } | { readonly kind: 'values'; readonly values: readonly ScopeKey<CapturedKeyValue>[] }
> & { readonly origin: MountedOrigin | { readonly kind: 'unmountedSingleEntry' | 'rootUntraversed' } }

export type BuiltTraceRow = {
  /** The namespace first. */
  readonly ancestors: readonly CapturedRowScope[]
  readonly scope: CapturedRowScope
}

/** The rows of a namespace as the game will meet them. */
export type BuiltRowTrace = {
  readonly rows: readonly BuiltTraceRow[]
  /** Nobody knows which namespace holds the rows. */
  readonly rootMissing: boolean
}

/** A row with all its keys, by which the game finds it. */
type ObservedScope = RowScope<readonly ScopeKey<string | number | boolean>[]>

/** The rows from the namespace down to the one that is meant. */
export type ObservedKeyTuple = readonly ObservedScope[]

export const rowPathOf = ({ ancestors, scope }: BuiltTraceRow): readonly CapturedRowScope[] => [...ancestors, scope]

/** Nothing while a key on the way is not known. */
export function observedKeyTupleOf(path: readonly CapturedRowScope[]): ObservedKeyTuple | undefined {
  const tuple: ObservedScope[] = []
  for (const { resourceRef, serviceName, modelName, keys } of path) {
    if (keys.kind === 'unavailable') return undefined
    const observed = keys.values.flatMap(({ value, ...key }) =>
      value.kind === 'scalar' && !Object.is(value.value, -0) ? [{ ...key, value: value.value }] : [],
    )
    if (observed.length < keys.values.length) return undefined
    tuple.push({ resourceRef, serviceName, modelName, keys: observed })
  }
  return tuple
}

type ScopeComparison = 'match' | 'different' | 'unknown'

/** Values compare by identity: a number that is none equals itself, and the two zeros differ. */
export function compareScope(captured: CapturedRowScope, observed: ObservedScope): ScopeComparison {
  const { resourceRef, serviceName, modelName, keys } = captured
  const isSameModel = serviceName === observed.serviceName && modelName === observed.modelName
  if (resourceRef !== observed.resourceRef || !isSameModel) return 'different'
  if (keys.kind === 'unavailable') return 'unknown'
  if (keys.values.length !== observed.keys.length) return 'different'
  let comparison: ScopeComparison = 'match'
  for (const [index, key] of keys.values.entries()) {
    const other = observed.keys[index]
    const isSameKey =
      other?.externalName === key.externalName &&
      other.fieldName === key.fieldName &&
      other.parsedType.typeString === key.parsedType.typeString
    if (!isSameKey) return 'different'
    if (key.value.kind !== 'scalar' || Object.is(key.value.value, -0)) comparison = 'unknown'
    else if (!Object.is(key.value.value, other.value)) return 'different'
  }
  return comparison
}
