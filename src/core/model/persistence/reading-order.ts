import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { toSafeFileName } from './persistence-naming.ts'

type StoredDomainType = { readonly kind: 'local' | 'overlay'; readonly id: string; readonly name: string }

/** Local types by name, then overlays by name, however the folder lists its files. */
export const domainTypesInReadingOrder = <Type extends StoredDomainType>(types: Iterable<Type>): readonly Type[] =>
  inOrderOf(types, ({ kind, name, id }) => [kind === 'local' ? '0' : '1', toSafeFileName(name), id])

type StoredResource = {
  readonly id: string
  readonly location: { readonly service: string; readonly modelName: string }
  /** A resource at the root is stored without one. */
  readonly parent?:
    | { readonly kind: 'root' }
    | { readonly kind: 'direct'; readonly parentId: string }
    | { readonly kind: 'arrayElement'; readonly parentId: string; readonly arrayProperty: string }
}

/** Each resource after its parent; those whose parents form a circle come last. */
export function masterDataInReadingOrder<Resource extends StoredResource>(
  resources: Iterable<Resource>,
): readonly Resource[] {
  const sorted = inOrderOf(resources, ({ location, id }) => [
    toSafeFileName(`${location.service}-${location.modelName}`),
    id,
  ])
  const ids = new Set(sorted.map(({ id }) => id))
  const parentOf = ({ parent }: Resource) =>
    parent !== undefined && parent.kind !== 'root' && ids.has(parent.parentId) ? parent.parentId : undefined
  const children = Map.groupBy(sorted, parentOf)

  const visited = new Set<Resource>()
  /** Depth first, without recursion: a package from elsewhere may nest as deep as it likes. */
  const open = [...sorted.toReversed(), ...(children.get(undefined) ?? []).toReversed()]
  for (let next = open.pop(); next !== undefined; next = open.pop()) {
    if (visited.has(next)) continue
    visited.add(next)
    open.push(...inOrderOf(children.get(next.id) ?? [], placeKey).toReversed())
  }
  return [...visited]
}

/** Children that fill a model of their own stand before the elements of lists. */
const placeKey = ({ parent }: StoredResource): readonly string[] =>
  parent?.kind === 'arrayElement' ? [`1:${toSafeFileName(parent.arrayProperty)}`] : ['0']

/** Stable: items with equal keys keep their order. */
function inOrderOf<Item>(items: Iterable<Item>, keyOf: (item: Item) => readonly string[]): readonly Item[] {
  const keyed = Array.from(items, (item) => ({ item, key: keyOf(item) }))
  return keyed.sort((a, b) => compareKeys(a.key, b.key)).map(({ item }) => item)
}

function compareKeys(a: readonly string[], b: readonly string[]): number {
  const differing = a.findIndex((part, index) => part !== b[index])
  return differing === -1 ? 0 : compareIdentifierOrdinal(a[differing] ?? '', b[differing] ?? '')
}
