import { ancestorsOf, ParentRef, type PlacedResource, type ResourceId } from '#core/model/references/parent-ref.ts'

/** Resources below their parents, each in exactly one place. */
export type ResourceForest<Resource> = {
  readonly topLevel: readonly Resource[]
  readonly childrenOf: (resource: Resource) => readonly Resource[]
}

/** A resource whose parent is not among the given ones stands at the top, and so does the first one of a circle. */
export function resourceForest<Id extends ResourceId, Resource extends PlacedResource<Id>>(
  resources: Iterable<Resource>,
): ResourceForest<Resource> {
  const byId = new Map(Array.from(resources, (resource) => [resource.id, resource]))
  const cut = new Set<Id>()
  const children = Map.groupBy(byId.values(), (resource): Id | undefined => {
    const parentId = ParentRef.parentId(resource.parent)
    if (parentId === undefined || !byId.has(parentId)) return undefined
    const { ancestors, end } = ancestorsOf<Id, Resource>(byId, resource)
    const isOnCircle = end.kind === 'cycle' && end.parentId === resource.id
    if (!isOnCircle || ancestors.some(({ id }) => cut.has(id))) return parentId
    cut.add(resource.id)
    return undefined
  })
  return { topLevel: children.get(undefined) ?? [], childrenOf: ({ id }) => children.get(id) ?? [] }
}
