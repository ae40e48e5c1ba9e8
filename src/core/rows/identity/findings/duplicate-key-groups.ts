import { entryOf } from '#core/values/collections/identity-cache.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'

/** Entries of one model that the backend could not tell apart. */
export type DuplicateKeyGroup<Entry> = {
  readonly keyValues: Readonly<Record<string, StaticValue>>
  readonly entries: readonly Entry[]
}

/** In the order in which a second entry repeats a key. Entries that lack a value of their key are left out. */
export function findDuplicateKeyGroups<Entry>(
  entries: Iterable<Entry>,
  valuesOf: (entry: Entry) => Readonly<Record<string, StaticValue | undefined>>,
  model: { readonly keys: readonly { readonly fieldName: string }[] } | undefined,
): readonly DuplicateKeyGroup<Entry>[] {
  const fieldNames = model?.keys.map(({ fieldName }) => fieldName) ?? []
  if (fieldNames.length === 0) return []
  const duplicates: DuplicateKeyGroup<Entry>[] = []
  const groups = new Map<string, Entry[]>()
  for (const entry of entries) {
    const values = valuesOf(entry)
    const keyValues = fieldNames.flatMap((name): [string, StaticValue][] => {
      const value = values[name]
      return value === undefined ? [] : [[name, value]]
    })
    if (keyValues.length < fieldNames.length) continue
    const key = DomainFingerprint.canonicalize(keyValues.map(([, value]) => value))
    const group = entryOf(groups, key, (): Entry[] => [])
    group.push(entry)
    if (group.length === 2) duplicates.push({ keyValues: Object.fromEntries(keyValues), entries: group })
  }
  return duplicates
}
