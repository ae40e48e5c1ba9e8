/*
 * Examines and extends the tree that resources form through their parent references. A diagnosis
 * first indexes the resources by id, then looks for circles in one pass and for missing parents
 * and shared array elements in another, and finally sorts each list so that the input order does
 * not matter. The other functions find action lists authored both by a resource and by its element
 * children, and work out the place for a new element. Nothing is kept between calls.
 */
import {
  type ArrayElementParentRef,
  ParentRef,
  type PlacedResource,
  type ResourceId,
} from '#core/model/references/parent-ref.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { CoreError, type NotFoundError } from '#core/values/errors/core-error.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { MasterDataResource } from './master-data-resource.ts'

/**
 * One for each resource, so two children of the same absent parent give two entries.
 */
type OrphanParent<Id extends ResourceId> = { readonly resourceId: Id; readonly missingParentId: Id }

/** Several resources fill one element. */
type ArrayElementIndexCollision<Id extends ResourceId> = {
  readonly parentId: Id
  readonly arrayProperty: KvxPropertyName
  readonly index: number
  /**
   * At least two in a diagnosis, in sorted order; while the slots are being gathered a single one
   * is enough.
   */
  readonly resourceIds: readonly Id[]
}

/** What is wrong with the trees that resources form through their parents, each list in a fixed order. */
export type HierarchyDiagnosis<Id extends ResourceId> = {
  /** One for each circle, named by its smallest member. */
  readonly cycleEdges: readonly { readonly resourceId: Id }[]
  /**
   * Names only resources whose direct parent is absent, not those further below.
   */
  readonly orphanParents: readonly OrphanParent<Id>[]
  readonly arrayElementIndexCollisions: readonly ArrayElementIndexCollision<Id>[]
}

export function diagnoseHierarchy<Id extends ResourceId>(
  resources: Iterable<PlacedResource<Id>>,
): HierarchyDiagnosis<Id> {
  // If an id comes twice, the later resource replaces the earlier one, and no duplicate is
  // reported.
  const byId = new Map(Array.from(resources, (resource) => [resource.id, resource]))
  const cycleEdges = collectCycleEdges(byId)
  const { slots, orphanParents } = collectParentPlacements(byId)
  // A slot holds all resources placed at one index, so a sound element has exactly one.
  const collisions = slots.filter(({ resourceIds }) => resourceIds.length > 1)
  return {
    cycleEdges: cycleEdges.toSorted((a, b) => compareIdentifierOrdinal(a.resourceId, b.resourceId)),
    orphanParents: orphanParents.toSorted((a, b) => compareIdentifierOrdinal(a.resourceId, b.resourceId)),
    arrayElementIndexCollisions: collisions
      .map((collision) => ({ ...collision, resourceIds: collision.resourceIds.toSorted(compareIdentifierOrdinal) }))
      .sort(
        (a, b) =>
          compareIdentifierOrdinal(a.parentId, b.parentId) ||
          compareIdentifierOrdinal(a.arrayProperty, b.arrayProperty) ||
          a.index - b.index,
      ),
  }
}

/** A resource authors an action list that its children author too. */
export type ActionListAuthoredTwice = {
  readonly kind: 'actionListAuthoredTwice'
  readonly parentId: MasterDataResourceId
  readonly propertyName: KvxPropertyName
  /**
   * Only children that are elements of this property, in sorted order; direct children do not
   * count.
   */
  readonly childIds: readonly MasterDataResourceId[]
}

export function actionListAuthoringConflicts(
  resources: Iterable<MasterDataResource>,
): readonly ActionListAuthoredTwice[] {
  // Copied because the resources are passed through twice, and an iterable may allow only one
  // pass.
  const all = [...resources]
  const authors = all.filter(({ actionPropertyBindings }) => actionPropertyBindings.length > 0)
  if (authors.length === 0) return []
  // Element children by parent and property. They are gathered from all resources, since a child
  // need not author anything itself.
  const slots = new Map<string, MasterDataResourceId[]>()
  for (const { id, parent } of all) {
    if (parent.kind !== 'arrayElement') continue
    entryOf(slots, `${parent.parentId}/${parent.arrayProperty}`, (): MasterDataResourceId[] => []).push(id)
  }
  return authors
    .flatMap((resource) =>
      MasterDataResource.listAuthoredActionProperties(resource).flatMap((propertyName): ActionListAuthoredTwice[] => {
        // Without an entry no child fills the property, so the resource is its only author.
        const childIds = slots.get(`${resource.id}/${propertyName}`)?.toSorted(compareIdentifierOrdinal)
        return childIds ? [{ kind: 'actionListAuthoredTwice', parentId: resource.id, propertyName, childIds }] : []
      }),
    )
    .sort(
      (a, b) =>
        compareIdentifierOrdinal(a.parentId, b.parentId) || compareIdentifierOrdinal(a.propertyName, b.propertyName),
    )
}

/** The place behind the present elements of the array. */
export function nextArrayElement(
  resources: Iterable<MasterDataResource>,
  parentId: MasterDataResourceId,
  arrayProperty: KvxPropertyName,
): ArrayElementParentRef {
  const taken = Array.from(resources).flatMap(({ parent }) =>
    parent.kind === 'arrayElement' && parent.parentId === parentId && parent.arrayProperty === arrayProperty
      ? [parent.index]
      : [],
  )
  // The -1 makes an empty array start at 0. Gaps are not filled: with 0 and 4 taken the result is
  // 5, so the new element stands behind all others.
  return ParentRef.arrayElement(parentId, arrayProperty, Math.max(-1, ...taken) + 1)
}

/** The same for a resource that stands between a parent and its new child, and must be there by now. */
export function resolveIntermediateChildAppendParent(
  resources: Iterable<MasterDataResource>,
  intermediateId: MasterDataResourceId,
  childProperty: KvxPropertyName,
): Result<ArrayElementParentRef, NotFoundError> {
  // Read once for the existence check and again for the taken indexes, so it has to be a list.
  const all = [...resources]
  return all.some(({ id }) => id === intermediateId)
    ? Result.success(nextArrayElement(all, intermediateId, childProperty))
    : Result.failure(CoreError.notFound('MasterDataResource', intermediateId))
}

/** Elements of one array by their index; resources that are no elements stand before them. */
export const compareArrayElementPosition = (a: Placed, b: Placed): number => positionOf(a) - positionOf(b)

/**
 * Only the parent is needed, so resources of either kind can be compared.
 */
type Placed = Pick<PlacedResource<ResourceId>, 'parent'>

/**
 * With -1, resources that are no elements sort before index 0 and are equal to each other, which
 * leaves their order to the stable sort.
 */
const positionOf = ({ parent }: Placed): number => (parent.kind === 'arrayElement' ? parent.index : -1)

function collectParentPlacements<Id extends ResourceId>(byId: ReadonlyMap<Id, PlacedResource<Id>>) {
  const slots = new Map<string, ArrayElementIndexCollision<Id> & { readonly resourceIds: Id[] }>()
  const orphanParents: OrphanParent<Id>[] = []
  for (const { id, parent } of byId.values()) {
    if (parent.kind === 'root') continue
    const { parentId } = parent
    // There is no `continue` here: an element under an absent parent is still put in its slot, so
    // it can be reported as an orphan and as a collision.
    if (!byId.has(parentId)) orphanParents.push({ resourceId: id, missingParentId: parentId })
    if (parent.kind !== 'arrayElement') continue
    const { arrayProperty, index } = parent
    const slot = () => ({ parentId, arrayProperty, index, resourceIds: [] })
    // Parent, property and index together name the element. Only the first resource creates the
    // slot, later ones join it.
    entryOf(slots, `${parentId}/${arrayProperty}/${index}`, slot).resourceIds.push(id)
  }
  return { slots: [...slots.values()], orphanParents }
}

/** Walks up from each resource that no walk has met; a walk that meets itself has found a circle. */
function collectCycleEdges<Id extends ResourceId>(
  byId: ReadonlyMap<Id, PlacedResource<Id>>,
): readonly { readonly resourceId: Id }[] {
  // For each resource met, the one from which that walk started. No resource is walked twice, so
  // the work grows with the number of resources and not with the depth of the tree.
  const walkOf = new Map<Id, PlacedResource<Id>>()
  return Array.from(byId.values()).flatMap((start) => {
    const path: Id[] = []
    let next: PlacedResource<Id> | undefined = start
    // Ends at a resource without a parent, at an absent parent, or at a resource that some walk
    // has met.
    while (next !== undefined && !walkOf.has(next.id)) {
      walkOf.set(next.id, start)
      path.push(next.id)
      const parentId: Id | undefined = ParentRef.parentId(next.parent)
      next = parentId === undefined ? undefined : byId.get(parentId)
    }
    // Meeting an earlier walk is no new circle, as that walk has already reported any it ran into.
    // Only a resource met by this same walk closes one.
    if (next === undefined || walkOf.get(next.id) !== start) return []
    // Cuts off the tail that led into the circle. For the path tail, z, y, x that returns to z,
    // the slice is z, y, x, and the smallest, x, names the circle wherever the walk began.
    const [resourceId] = path.slice(path.indexOf(next.id)).sort(compareIdentifierOrdinal)
    return resourceId === undefined ? [] : [{ resourceId }]
  })
}
