/*
 * Works out which ids a deletion would take out of a package, without changing the package. Both
 * planners look the resource up first, fail with notFound if it is absent, and otherwise walk down
 * from it with subtreesOf. Deleting master data can reach over into user data through the master
 * links, while deleting user data never touches master data.
 */
import type { PackageStructure } from '#core/model/packages/package.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { CoreError, type NotFoundError } from '#core/values/errors/core-error.ts'
import type { MasterDataResourceId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { bindMasterDataResource } from './bound-resources.ts'
import { subtreesOf } from './resource-subtrees.ts'

/** What becomes of user data whose master is deleted. */
export type OrphanedUserDataPolicy = 'cascadeDelete' | 'keep'

/** The resources that a deletion takes out of the package. */
export type ResourceDeletionPlan = {
  readonly masterDataIds: ReadonlySet<MasterDataResourceId>
  readonly userDataIds: ReadonlySet<UserDataResourceId>
}

export function planMasterDataDeletion(
  pkg: PackageStructure,
  resourceId: MasterDataResourceId,
  policy: OrphanedUserDataPolicy,
): Result<ResourceDeletionPlan, NotFoundError> {
  const resource = pkg.masterDataResources.get(resourceId)
  if (resource === undefined) return Result.failure(CoreError.notFound('Resource', resourceId))
  // The subtree starts with the resource itself, so a successful plan holds at least its id.
  const masterDataIds = idsOf(bindMasterDataResource(pkg, resource).subtree)
  const userDataIds =
    policy === 'cascadeDelete'
      ? collectOrphanedUserDataIds(pkg.userDataResources, masterDataIds)
      : new Set<UserDataResourceId>()
  return Result.success({ masterDataIds, userDataIds })
}

export function planUserDataDeletion(
  { userDataResources }: PackageStructure,
  resourceId: UserDataResourceId,
): Result<ResourceDeletionPlan, NotFoundError> {
  const resource = userDataResources.get(resourceId)
  if (resource === undefined) return Result.failure(CoreError.notFound('Resource', resourceId))
  const children = childrenOf(userDataResources)
  const subtree = subtreesOf([resource], ({ id }) => children.get(id) ?? [])
  return Result.success({ masterDataIds: new Set(), userDataIds: idsOf(subtree) })
}

/** User data of deleted masters with all below it, except what belongs to a master that stays. */
function collectOrphanedUserDataIds(
  userDataResources: Iterable<UserDataResource>,
  deletedMasterDataIds: ReadonlySet<MasterDataResourceId>,
): ReadonlySet<UserDataResourceId> {
  // Copied because the resources are gone through twice, and an iterable that can be read only
  // once would be empty the second time.
  const resources = [...userDataResources]
  // A resource without a link is not cut off by itself; it goes only when the walk reaches it from
  // above.
  const isCutOff = ({ linkedMasterResourceId }: UserDataResource) =>
    linkedMasterResourceId !== undefined && deletedMasterDataIds.has(linkedMasterResourceId)
  const children = childrenOf(resources)
  // Each cut-off resource is a starting point, even one below a resource that stays. Further down,
  // a link to a surviving master ends the branch, so what hangs below it is kept as well.
  const orphaned = subtreesOf(
    resources.filter(isCutOff),
    ({ id }) => children.get(id) ?? [],
    (resource) => resource.linkedMasterResourceId === undefined || isCutOff(resource),
  )
  return idsOf(orphaned)
}

/**
 * Resources without children have no entry, hence the fallback to an empty list at each lookup.
 */
const childrenOf = (resources: Iterable<UserDataResource>) =>
  Map.groupBy(resources, ({ parent }) => ParentRef.parentId(parent))

const idsOf = <Id>(resources: Iterable<{ readonly id: Id }>): ReadonlySet<Id> =>
  new Set(Array.from(resources, ({ id }) => id))
