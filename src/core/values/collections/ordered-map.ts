import { Result } from '#core/values/result.ts'

type ReorderRefusal<K> =
  | { readonly kind: 'unknownKey'; readonly key: K }
  | { readonly kind: 'duplicateKey'; readonly key: K }
  /** The keys that were not listed, in the map's order. */
  | { readonly kind: 'incomplete'; readonly missing: readonly K[] }

/** The entries in the order of the keys; the same map when that is its order already. */
export function reorderByKeys<K, V>(
  map: ReadonlyMap<K, V>,
  keys: Iterable<K>,
): Result<ReadonlyMap<K, V>, ReorderRefusal<K>> {
  const current = new Map([...map].map((entry, position) => [entry[0], { entry, position }]))
  const reordered = new Map<K, V>()
  let moved = false
  for (const key of keys) {
    const found = current.get(key)
    if (found === undefined) return Result.failure({ kind: 'unknownKey', key })
    if (reordered.has(key)) return Result.failure({ kind: 'duplicateKey', key })
    if (found.position !== reordered.size) moved = true
    reordered.set(...found.entry)
  }
  if (reordered.size < map.size) {
    return Result.failure({ kind: 'incomplete', missing: [...map.keys()].filter((key) => !reordered.has(key)) })
  }
  return Result.success(moved ? reordered : map)
}
