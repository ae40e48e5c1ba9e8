import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'

/** Sorted by key, so that a surface changes only where its package does. */
export const sortedMap = <Item>(entries: Iterable<readonly [string, Item]>): { readonly [name: string]: Item } =>
  Object.fromEntries([...entries].sort(([a], [b]) => compareIdentifierOrdinal(a, b)))

/** Nothing for a map that has no members. */
export const unlessEmpty = <Item extends object>(map: Item): Item | undefined =>
  Object.keys(map).length === 0 ? undefined : map
