import type { Package, PackageStructure } from '#core/model/packages/package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { ParentRef } from '#core/model/references/parent-ref.ts'
import { MasterDataResourceLinks } from '#core/model/resources/master-data/resource-links.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { CoreError, type NotFoundError } from '#core/values/errors/core-error.ts'
import type { KvxModelName } from '#core/values/names/catalog-names.ts'
import type { DomainTypeId, MasterDataResourceId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { bindMasterDataResource } from './bound-resources.ts'
import { subtreesOf } from './resource-subtrees.ts'

/** What becomes of user data whose master is deleted. */
export type OrphanedUserDataPolicy = 'cascadeDelete' | 'keep'

/** The resources that a deletion takes out of the package. */
export type ResourceDeletionPlan = {
  readonly masterDataIds: ReadonlySet<MasterDataResourceId>
  readonly userDataIds: ReadonlySet<UserDataResourceId>
  /** The domain type that is deleted with them. */
  readonly domainTypeId?: DomainTypeId
}

export type BrokenUserDataRef = { readonly resourceId: UserDataResourceId; readonly modelName: KvxModelName }

export type BrokenResourceRef = {
  readonly resourceId: MasterDataResourceId
  readonly referencedId: MasterDataResourceId | UserDataResourceId
} & ({ readonly kind: 'resourceRef' } | { readonly kind: 'zuqFieldMount'; readonly parameterName: string })

export type BrokenRowSelection = { readonly resourceId: MasterDataResourceId } & (
  | { readonly kind: 'matchedAncestor'; readonly referencedId: MasterDataResourceId }
  | { readonly kind: 'fanoutChildType'; readonly referencedId: DomainTypeId }
)

/** What the resources that stay lose. */
export type BrokenLocalLinks = {
  readonly brokenUserDataRefs: readonly BrokenUserDataRef[]
  readonly brokenResourceRefs: readonly BrokenResourceRef[]
  readonly brokenRowSelections: readonly BrokenRowSelection[]
}

export type DomainTypeLocalDeletion = BrokenLocalLinks & {
  /** They stay, without the rows that they read. */
  readonly mountedMasterDataResourceIds: readonly MasterDataResourceId[]
  readonly mountedUserDataResourceIds: readonly UserDataResourceId[]
  /** Those that stay without their parent. */
  readonly orphanedMasterDataResourceIds: readonly MasterDataResourceId[]
  readonly orphanedUserDataResourceIds: readonly UserDataResourceId[]
  readonly authoredInstanceCount: number
}

export function planMasterDataDeletion(
  pkg: PackageStructure,
  resourceId: MasterDataResourceId,
  policy: OrphanedUserDataPolicy,
): Result<ResourceDeletionPlan, NotFoundError> {
  const resource = pkg.masterDataResources.get(resourceId)
  if (resource === undefined) return Result.failure(CoreError.notFound('Resource', resourceId))
  const masterDataIds = idsOf(bindMasterDataResource(pkg, resource).subtree)
  const userDataIds =
    policy === 'cascadeDelete'
      ? collectOrphanedUserDataIds(pkg.userDataResources, masterDataIds)
      : new Set<UserDataResourceId>()
  return Result.success({ masterDataIds, userDataIds })
}

/** User data of deleted masters with all below it, except what belongs to a master that stays. */
export function collectOrphanedUserDataIds(
  userDataResources: Iterable<UserDataResource>,
  deletedMasterDataIds: ReadonlySet<MasterDataResourceId>,
): ReadonlySet<UserDataResourceId> {
  const resources = [...userDataResources]
  const isCutOff = ({ linkedMasterResourceId }: UserDataResource) =>
    linkedMasterResourceId !== undefined && deletedMasterDataIds.has(linkedMasterResourceId)
  const children = Map.groupBy(resources, ({ parent }) => ParentRef.parentId(parent))
  const orphaned = subtreesOf(
    resources.filter(isCutOff),
    ({ id }) => children.get(id) ?? [],
    (resource) => resource.linkedMasterResourceId === undefined || isCutOff(resource),
  )
  return idsOf(orphaned)
}

export function brokenLocalLinks(pkg: PackageStructure, plan: ResourceDeletionPlan): BrokenLocalLinks {
  const remainingMasterData = pkg.masterDataResources.toArray().filter(({ id }) => !plan.masterDataIds.has(id))
  return {
    brokenUserDataRefs: pkg.userDataResources.toArray().flatMap(({ id, location, linkedMasterResourceId }) => {
      const isBroken = linkedMasterResourceId !== undefined && plan.masterDataIds.has(linkedMasterResourceId)
      return isBroken && !plan.userDataIds.has(id) ? [{ resourceId: id, modelName: location.modelName }] : []
    }),
    brokenResourceRefs: remainingMasterData.flatMap((resource) => brokenResourceRefsOf(resource, plan)),
    brokenRowSelections: remainingMasterData.flatMap((resource) => brokenRowSelectionOf(resource, plan) ?? []),
  }
}

/** The resource reference, then the mounts of ZUQ fields. */
export function brokenResourceRefsOf(
  { id: resourceId, resourceLinks }: MasterDataResource,
  { masterDataIds, userDataIds }: ResourceDeletionPlan,
): readonly BrokenResourceRef[] {
  const resourceRef = MasterDataResourceLinks.localResourceRefInto(resourceLinks, masterDataIds, userDataIds)
  const mounts = resourceLinks.zuqMounts.flatMap(({ parameterName, mountedResourceId }): BrokenResourceRef[] =>
    mountedResourceId !== undefined && masterDataIds.has(mountedResourceId)
      ? [{ kind: 'zuqFieldMount', resourceId, referencedId: mountedResourceId, parameterName }]
      : [],
  )
  return resourceRef === undefined
    ? mounts
    : [{ kind: 'resourceRef', resourceId, referencedId: resourceRef.resourceId }, ...mounts]
}

export function brokenRowSelectionOf(
  { id: resourceId, rowSelection }: MasterDataResource,
  { masterDataIds, domainTypeId }: ResourceDeletionPlan,
): BrokenRowSelection | undefined {
  if (rowSelection?.kind === 'matched' && masterDataIds.has(rowSelection.ancestorResourceId)) {
    return { kind: 'matchedAncestor', resourceId, referencedId: rowSelection.ancestorResourceId }
  }
  if (rowSelection?.kind === 'fkFanout' && rowSelection.childDomainTypeId === domainTypeId) {
    return { kind: 'fanoutChildType', resourceId, referencedId: rowSelection.childDomainTypeId }
  }
  return undefined
}

/** Only tells what is built on the type: deleting the type itself keeps every resource. */
function planDomainTypeDeletion(pkg: PackageStructure, domainTypeId: DomainTypeId): ResourceDeletionPlan {
  const isMountedOnType = ({ ownMountPath }: { readonly ownMountPath?: MountPath }) =>
    ownMountPath !== undefined && MountPath.localTypeId(MountPath.typeRoute(ownMountPath)) === domainTypeId
  return {
    masterDataIds: idsOf(pkg.masterDataResources.toArray().filter(isMountedOnType)),
    userDataIds: idsOf(pkg.userDataResources.toArray().filter(isMountedOnType)),
    domainTypeId,
  }
}

/** `rowTypeOf` gives the type under which the rows of a declaration are stored. */
export function analyzeDomainTypeLocalDeletion(
  pkg: Package,
  typeId: DomainTypeId,
  rowTypeOf: (declaration: PackageTypeKey) => PackageTypeKey,
): Result<DomainTypeLocalDeletion, NotFoundError> {
  if (!pkg.domainTypes.has(typeId)) return Result.failure(CoreError.notFound('DomainType', typeId))
  const plan = planDomainTypeDeletion(pkg.structure, typeId)
  return Result.success({
    mountedMasterDataResourceIds: [...plan.masterDataIds],
    mountedUserDataResourceIds: [...plan.userDataIds],
    orphanedMasterDataResourceIds: orphanedIds(pkg.masterDataResources, plan.masterDataIds),
    orphanedUserDataResourceIds: orphanedIds(pkg.userDataResources, plan.userDataIds),
    ...brokenLocalLinks(pkg.structure, plan),
    authoredInstanceCount: pkg.authoredInstances.getByType(rowTypeOf({ packageId: pkg.id, domainTypeId: typeId })).size,
  })
}

const idsOf = <Id>(resources: Iterable<{ readonly id: Id }>): ReadonlySet<Id> =>
  new Set(Array.from(resources, ({ id }) => id))

function orphanedIds<Id extends MasterDataResourceId | UserDataResourceId>(
  resources: Iterable<{ readonly id: Id; readonly parent: ParentRef<Id> }>,
  deletedIds: ReadonlySet<Id>,
): readonly Id[] {
  return [...resources].flatMap(({ id, parent }) => {
    const parentId = ParentRef.parentId(parent)
    return parentId !== undefined && deletedIds.has(parentId) && !deletedIds.has(id) ? [id] : []
  })
}
