import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import { toAsciiLowerCase } from '#core/values/json/json-kind.ts'
import { isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import {
  createMutableStructuredValue,
  normalizeStructuredValue,
  setNestedValue,
  setOwnValue,
} from '#core/values/json/structured-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { type BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'

/** The value that a binding gives for a row. */
export type MergeEntry = {
  readonly path: PropertyPath
  readonly binding: {
    readonly parameterName: BindingParameterPath
    readonly value: StaticValue
    /** The binding as its author wrote it; absent for values that the build adds. */
    readonly authoredBinding?: ValueBinding
  }
}

/** A value of the whole field, which is no object, gave way to those of its parts. */
export type NestedBindingNotMerged = {
  readonly kind: 'nestedBindingNotMerged'
  readonly parameterName: KvxPropertyName
  readonly reason: 'topLevelValueNotObject'
  readonly actionProperty?: string
}

export type MergedBinding = {
  readonly parameterName: BindingParameterPath | KvxPropertyName
  readonly value: StaticValue
  readonly issues: readonly NestedBindingNotMerged[]
}

/** Puts the entries of one field together; of two values for one place the later one counts. */
export function mergeNestedBindings(
  entries: readonly [MergeEntry, ...MergeEntry[]],
  topLevelName: KvxPropertyName,
  actionProperty?: string,
): MergedBinding {
  if (!hasNested(entries)) {
    const { binding } = entries.at(-1) ?? entries[0]
    return { parameterName: binding.parameterName, value: binding.value, issues: [] }
  }
  const issues: NestedBindingNotMerged[] = []
  const root = createMutableStructuredValue()
  setOwnValue(root, topLevelName, {})
  for (const { path, binding } of entries) {
    const { value } = binding
    if (path.isBelowTopLevel) {
      setNestedValue(root, path.segments, value)
    } else if (isStaticObject(value)) {
      for (const [name, member] of Object.entries(value))
        setNestedValue(root, [{ name: topLevelName }, { name }], member)
    } else if (value !== null) {
      const issue = {
        kind: 'nestedBindingNotMerged',
        parameterName: topLevelName,
        reason: 'topLevelValueNotObject',
      } as const
      issues.push(actionProperty === undefined ? issue : { ...issue, actionProperty })
    }
  }
  const value = normalizeStructuredValue(root[topLevelName] ?? null, 'nested binding expansion')
  return { parameterName: topLevelName, value, issues }
}

/** The authored bindings whose values stand in the merged field as they were written. */
export function authoredSlotsOf(entries: readonly MergeEntry[]): readonly ValueBinding[] {
  return hasNested(entries) ? captureDisjointAuthoredSlots(entries) : entries.slice(-1).flatMap(authoredSlotOf)
}

/** Those that share no place with another entry. The backend does not tell names apart by their letter case. */
export function captureDisjointAuthoredSlots(entries: readonly MergeEntry[]): readonly ValueBinding[] {
  if (entries.every(({ binding }) => binding.authoredBinding === undefined)) return []
  const { ancestors, containers } = PropertyPath.findOverlaps(entries, ({ path }) => path)
  const overlapping = new Set([
    ...ancestors.flatMap(({ parent, child }) => [parent, child]),
    ...containers.flatMap(({ array, object }) => [array, object]),
  ])
  const byPath = Map.groupBy(entries, ({ path }) => toAsciiLowerCase(path.raw))
  return Array.from(byPath.values())
    .flatMap((sharing) => (sharing.length === 1 ? sharing : []))
    .filter((entry) => !overlapping.has(entry))
    .flatMap(authoredSlotOf)
}

const hasNested = (entries: readonly MergeEntry[]): boolean => entries.some(({ path }) => path.isBelowTopLevel)

const authoredSlotOf = ({ binding: { authoredBinding, parameterName } }: MergeEntry): readonly ValueBinding[] =>
  authoredBinding?.parameterName === parameterName ? [authoredBinding] : []
