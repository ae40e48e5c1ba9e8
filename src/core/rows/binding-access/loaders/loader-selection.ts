import type { Catalog } from '#core/catalog/catalog.ts'
import { type BoundMasterDataResource, bindMasterDataResource } from '#core/model/bound-resources/bound-resources.ts'
import type { UserDataBinderMount } from '#core/model/bound-resources/user-data-mounts.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import type { DomainTypeId, MasterDataResourceId } from '#core/values/names/identifiers.ts'

/** A master with which the data is not loaded. */
export type UncollectedMaster =
  | { readonly kind: 'none' }
  /** Named by a resource further up, not by the resource itself. */
  | { readonly kind: 'inheritedOnType'; readonly resource: MasterDataResource }
  /** It holds the one namespace of a service. */
  | { readonly kind: 'serviceRoot'; readonly resource: MasterDataResource }

/** The master data to whose rows the mount of a user data resource ties it. */
type LoaderMaster =
  | UncollectedMaster
  | { readonly kind: 'masterMissing'; readonly masterResourceId: MasterDataResourceId }
  /** The rows of a cross-mounted one are those of another type. */
  | { readonly kind: 'linked' | 'crossMounted'; readonly resource: MasterDataResource }

/** The loaders that the generated class of a type or list holds for a user data resource. */
export type UserDataLoaderSelection = {
  readonly master: LoaderMaster
  /** Also one that belongs to no row of a master. */
  readonly standalone: boolean
}

type MountedUserData = {
  /** The package of the resource. */
  readonly bound: ProjectPackage
  readonly resource: UserDataResource
  readonly binderMount: UserDataBinderMount
  readonly catalog: Catalog
}

function loaderMasterOf({
  masterDataResource,
  resource,
  masterResourceId,
  catalog,
  isOnOwnBinder,
}: {
  readonly masterDataResource: (id: MasterDataResourceId) => BoundMasterDataResource | undefined
  readonly resource: UserDataResource
  readonly masterResourceId: MasterDataResourceId | undefined
  readonly catalog: Catalog
  /** Whether the class that loads the user data also loads the master. */
  readonly isOnOwnBinder: (master: BoundMasterDataResource) => boolean
}): LoaderMaster {
  if (masterResourceId === undefined) return { kind: 'none' }
  const master = masterDataResource(masterResourceId)
  if (master === undefined) return { kind: 'masterMissing', masterResourceId }
  if (!isOnOwnBinder(master)) return { kind: 'crossMounted', resource: master.resource }
  if (masterResourceId !== resource.linkedMasterResourceId) {
    return { kind: 'inheritedOnType', resource: master.resource }
  }
  return { kind: catalog.isRootModel(master.location) ? 'serviceRoot' : 'linked', resource: master.resource }
}

/** Nothing when the class of that type does not load the resource. */
export function selectUserDataLoaders({
  typeId,
  ...mounted
}: MountedUserData & { readonly typeId: DomainTypeId }): UserDataLoaderSelection | undefined {
  const { resource, binderMount } = mounted
  if (binderMount.kind !== 'ownType' || binderMount.mountPath.typeId !== typeId) return undefined
  return {
    master: masterOf(mounted, (master) => master.isMountedOnLocalType(typeId)),
    standalone: binderMount.masterResourceId === undefined && isStandaloneOnLocalType(resource),
  }
}

/** Data that only takes over the mount of other user data needs a master to have rows of its own. */
const isStandaloneOnLocalType = ({ ownMountPath }: UserDataResource): boolean => ownMountPath?.kind === 'local'

/** The same for the elements of a list, which are never loaded without the row that holds them. */
export function selectUserDataLoadersOnElement(mounted: MountedUserData): UserDataLoaderSelection | undefined {
  const { bound, binderMount } = mounted
  if (binderMount.kind !== 'ownTypeElement' && binderMount.kind !== 'dependencyTypeElement') return undefined
  const elementKey = bound.mountRootKey(binderMount.mountPath)
  if (elementKey === undefined) return undefined
  const isOnElement = (master: BoundMasterDataResource) => {
    const mountPath = master.effectiveMountPath()
    return mountPath !== undefined && bound.mountRootKey(mountPath) === elementKey
  }
  return { master: masterOf(mounted, isOnElement), standalone: false }
}

/** Only for a mount on a type, or a list in one, that the package declares. */
export function selectOwnBinderUserDataLoaders(mounted: MountedUserData): UserDataLoaderSelection | undefined {
  const { binderMount } = mounted
  if (binderMount.kind === 'ownType') {
    return selectUserDataLoaders({ ...mounted, typeId: binderMount.mountPath.typeId })
  }
  return binderMount.kind === 'ownTypeElement' ? selectUserDataLoadersOnElement(mounted) : undefined
}

const masterOf = (
  { bound: { pkg }, resource, binderMount: { masterResourceId }, catalog }: MountedUserData,
  isOnOwnBinder: (master: BoundMasterDataResource) => boolean,
): LoaderMaster =>
  loaderMasterOf({
    masterDataResource: (id) => {
      const master = pkg.masterDataResources.get(id)
      return master && bindMasterDataResource(pkg.structure, master)
    },
    resource,
    masterResourceId,
    catalog,
    isOnOwnBinder,
  })
