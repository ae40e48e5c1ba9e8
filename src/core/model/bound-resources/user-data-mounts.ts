/*
 * Works out which mount a user data resource reads its rows from and who brings it, and sorts the
 * answer into kinds. A first step gathers a context from the resource, its ancestors and, if those
 * state no mount, the linked master. A second step turns that context, with its optional fields,
 * into a union in which a mounted kind has a path and an owner for certain.
 * `resolveUserDataBinderMount` runs both.
 */
import type { PackageStructure } from '#core/model/packages/package.ts'
import { selfAndAncestors } from '#core/model/references/parent-ref.ts'
import type { ResourceRefTarget } from '#core/model/references/resource-ref.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import type { MasterDataResourceId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import type {
  DependencyMountPath,
  InlineElementMountPath,
  LocalMountPath,
  MountPath,
} from '#core/values/paths/mount-path.ts'

/** Where a user data resource gets its rows and its master from: itself, an ancestor or the master. */
type UserDataMountContext = {
  readonly effectiveTypeMount?: MountPath
  /** The user data resource whose own mount is used. */
  readonly ownMountPathOwnerId?: UserDataResourceId
  /**
   * Kept also when no master with this id exists, so a link to a resource that is gone can still
   * be told.
   */
  readonly effectiveMasterResourceId?: MasterDataResourceId
}

type MountedBinder = { readonly mountOwner: ResourceRefTarget; readonly masterResourceId?: MasterDataResourceId }

/** What the generated class for a user data resource is built on. */
export type UserDataBinderMount =
  | { readonly kind: 'unmounted'; readonly masterResourceId?: MasterDataResourceId }
  | ({ readonly kind: 'ownType'; readonly mountPath: LocalMountPath } & MountedBinder)
  | ({ readonly kind: 'dependencyType'; readonly mountPath: DependencyMountPath } & MountedBinder)
  | ({
      /**
       * Both kinds carry the same type of path; they differ in where the host of the element
       * belongs.
       */
      readonly kind: 'ownTypeElement' | 'dependencyTypeElement'
      readonly mountPath: InlineElementMountPath
    } & MountedBinder)

export type UserDataLookup = { readonly get: (id: UserDataResourceId) => UserDataResource | undefined }

/** An editor passes its own lookup to see resources that are not saved yet. */
export function resolveUserDataMountContext(
  { masterDataResources, userDataResources }: PackageStructure,
  resource: UserDataResource,
  lookup: UserDataLookup = userDataResources,
): UserDataMountContext {
  // The resource itself comes first in the chain, so what it states goes before what an ancestor
  // states.
  const chain = selfAndAncestors(lookup, resource)
  const mountOwner = chain.find(({ ownMountPath }) => ownMountPath !== undefined)
  // Searched apart from the mount, so the two may come from different resources: a child can use
  // its parent's mount and still link to a master of its own.
  const effectiveMasterResourceId = chain.find(
    ({ linkedMasterResourceId }) => linkedMasterResourceId !== undefined,
  )?.linkedMasterResourceId
  // A mount on the user data side wins even if the master has one too; the master is then told but
  // not asked for its mount.
  if (mountOwner !== undefined) {
    return {
      effectiveTypeMount: mountOwner.ownMountPath,
      ownMountPathOwnerId: mountOwner.id,
      effectiveMasterResourceId,
    }
  }
  // A missing link or a master that cannot be found leaves the mount undefined, which is later
  // classified as `unmounted`.
  const master = effectiveMasterResourceId && masterDataResources.get(effectiveMasterResourceId)
  const effectiveTypeMount = master && masterDataResources.resolveEffectiveMountPath(master)
  return { effectiveTypeMount, effectiveMasterResourceId }
}

/** The resource that brings the mount; only for a context that has one. */
function mountOwnerOf({ ownMountPathOwnerId, effectiveMasterResourceId }: UserDataMountContext): ResourceRefTarget {
  if (ownMountPathOwnerId !== undefined) return { resourceKind: 'userData', resourceId: ownMountPathOwnerId }
  if (effectiveMasterResourceId !== undefined) {
    return { resourceKind: 'masterData', resourceId: effectiveMasterResourceId }
  }
  // A mount enters the context together with its owner's id or by way of a master id, so one of
  // the two is set whenever there is a mount.
  return invariantViolation('an effective user-data mount comes from a user-data resource or a linked master')
}

function classifyUserDataBinderMount(context: UserDataMountContext): UserDataBinderMount {
  const { effectiveTypeMount: mountPath, effectiveMasterResourceId: masterResourceId } = context
  // Has to come before `mountOwnerOf`, which treats a context without either id as a broken
  // invariant. User data with no mount and no master is such a context.
  if (mountPath === undefined) return { kind: 'unmounted', masterResourceId }
  const mounted = { mountOwner: mountOwnerOf(context), masterResourceId }
  switch (mountPath.kind) {
    case 'local':
      return { kind: 'ownType', mountPath, ...mounted }
    case 'dependency':
      return { kind: 'dependencyType', mountPath, ...mounted }
    case 'inlineElement': {
      // An inline element follows its host: `Shop/goods` on a type of the same package becomes
      // `ownTypeElement`, `base.Item/rewards` becomes `dependencyTypeElement`.
      const kind = mountPath.host.kind === 'local' ? 'ownTypeElement' : 'dependencyTypeElement'
      return { kind, mountPath, ...mounted }
    }
    default:
      return assertNever(mountPath)
  }
}

export const resolveUserDataBinderMount = (
  pkg: PackageStructure,
  resource: UserDataResource,
  lookup?: UserDataLookup,
): UserDataBinderMount => classifyUserDataBinderMount(resolveUserDataMountContext(pkg, resource, lookup))
