import type { PackageStructure } from '#core/model/packages/package.ts'
import { ancestorsOf, ParentRef, type ResourceAncestry } from '#core/model/references/parent-ref.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { MasterDataRowSelection } from '#core/model/resources/master-data/row-selection.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { cachedCompute, cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { DomainTypeId, MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { subtreesOf } from './resource-subtrees.ts'
import { resolveUserDataBinderMount, type UserDataBinderMount } from './user-data-mounts.ts'

/** An ancestor whose own rows can decide about the rows below it. */
export type RowScopeAncestor = { readonly resource: MasterDataResource; readonly mount: MountPath }

/** What the choice of a resource's rows can depend on. */
export type RowScopeAncestry = {
  readonly mount?: MountPath
  /** Nearest first. Those without a mount of their own are left out: they show the rows of one further up. */
  readonly ancestors: readonly RowScopeAncestor[]
  /** An ancestor has a row for each row that refers to its own. */
  readonly crossesFanout: boolean
  readonly end: ResourceAncestry<MasterDataResource, MasterDataResourceId>['end']
}

export const RowScopeAncestry = {
  /** The mount whose rows a resource supplies to those below it. One that only takes a mount over supplies none. */
  axisOf: ({ ownMountPath }: Pick<MasterDataResource, 'ownMountPath'>): MountPath | undefined => ownMountPath,
}

abstract class BoundResource<Resource extends MasterDataResource | UserDataResource> {
  readonly pkg: PackageStructure
  readonly resource: Resource

  constructor(pkg: PackageStructure, resource: Resource) {
    this.pkg = pkg
    this.resource = resource
  }

  abstract get externalRef(): ExternalResourceRef

  get id(): Resource['id'] {
    return this.resource.id
  }

  get packageId(): PackageId {
    return this.pkg.id
  }

  get location(): KvxResourceLocation {
    return this.resource.location
  }

  /** Text of the external reference. */
  get refKey(): string {
    return ExternalResourceRef.keyOf(this.externalRef)
  }
}

/** A master data resource among those of its package. */
export class BoundMasterDataResource extends BoundResource<MasterDataResource> {
  #ancestors?: ResourceAncestry<BoundMasterDataResource, MasterDataResourceId>
  #rowScopeAncestry?: RowScopeAncestry

  get externalRef(): ExternalResourceRef {
    return ExternalResourceRef.masterData(this.pkg.id, this.resource.id)
  }

  /** Nothing when it is missing or the resource is its own ancestor. */
  parent(): BoundMasterDataResource | undefined {
    return this.ancestors.ancestors[0]
  }

  get ancestors(): ResourceAncestry<BoundMasterDataResource, MasterDataResourceId> {
    if (this.#ancestors === undefined) {
      const { ancestors, end } = ancestorsOf(this.pkg.masterDataResources, this.resource)
      this.#ancestors = { ancestors: ancestors.map((ancestor) => bindMasterDataResource(this.pkg, ancestor)), end }
    }
    return this.#ancestors
  }

  get children(): readonly BoundMasterDataResource[] {
    return childrenOfPackage(this.pkg).get(this.id) ?? []
  }

  /** The resource, then all below it, depth first. */
  get subtree(): readonly BoundMasterDataResource[] {
    return [...subtreesOf<BoundMasterDataResource>([this], ({ children }) => children)]
  }

  arrayElementChildren(arrayProperty: KvxPropertyName): readonly BoundMasterDataResource[] {
    return this.pkg.masterDataResources
      .getArrayElementChildren(this.id, arrayProperty)
      .map((child) => bindMasterDataResource(this.pkg, child))
  }

  effectiveMountPath(): MountPath | undefined {
    return this.pkg.masterDataResources.resolveEffectiveMountPath(this.resource)
  }

  isMountedOnLocalType(typeId: DomainTypeId): boolean {
    const mount = this.effectiveMountPath()
    return mount?.kind === 'local' && mount.typeId === typeId
  }

  /** Whether each row of the host gets several elements, since they are made from rows of another mount. */
  isFanOutElementOf(
    host: BoundMasterDataResource,
    sharesTarget: (first: MountPath, second: MountPath) => boolean,
  ): boolean {
    const { parent, ownMountPath } = this.resource
    if (parent.kind !== 'arrayElement' || parent.parentId !== host.id || ownMountPath === undefined) return false
    const hostMount = host.effectiveMountPath()
    return hostMount === undefined || !sharesTarget(ownMountPath, hostMount)
  }

  get rowScopeAncestry(): RowScopeAncestry {
    this.#rowScopeAncestry ??= this.#resolveRowScopeAncestry()
    return this.#rowScopeAncestry
  }

  #resolveRowScopeAncestry(): RowScopeAncestry {
    const { ancestors, end } = this.ancestors
    return {
      mount: this.effectiveMountPath(),
      ancestors: ancestors.flatMap(({ resource }) => {
        const mount = RowScopeAncestry.axisOf(resource)
        return mount === undefined ? [] : [{ resource, mount }]
      }),
      crossesFanout: ancestors.some(
        ({ resource }) => MasterDataRowSelection.fanoutOf(resource.rowSelection) !== undefined,
      ),
      end,
    }
  }
}

/** A user data resource among the resources of its package. */
export class BoundUserDataResource extends BoundResource<UserDataResource> {
  #binderMount?: UserDataBinderMount

  get externalRef(): ExternalResourceRef {
    return ExternalResourceRef.userData(this.pkg.id, this.resource.id)
  }

  get binderMount(): UserDataBinderMount {
    this.#binderMount ??= resolveUserDataBinderMount(this.pkg, this.resource)
    return this.#binderMount
  }

  effectiveMountPath(): MountPath | undefined {
    return this.binderMount.kind === 'unmounted' ? undefined : this.binderMount.mountPath
  }

  /** The master that the resource names itself. */
  get ownLinkedMaster(): BoundMasterDataResource | undefined {
    const { linkedMasterResourceId } = this.resource
    const master = linkedMasterResourceId && this.pkg.masterDataResources.get(linkedMasterResourceId)
    return master && bindMasterDataResource(this.pkg, master)
  }
}

const boundMasterData = new WeakMap<PackageStructure, WeakMap<MasterDataResource, BoundMasterDataResource>>()
const boundUserData = new WeakMap<PackageStructure, WeakMap<UserDataResource, BoundUserDataResource>>()
const boundChildren = new WeakMap<
  PackageStructure,
  ReadonlyMap<MasterDataResourceId | undefined, readonly BoundMasterDataResource[]>
>()

export const bindMasterDataResource = (pkg: PackageStructure, resource: MasterDataResource): BoundMasterDataResource =>
  cachedComputeWeakPair(boundMasterData, pkg, resource, () => new BoundMasterDataResource(pkg, resource))

export const bindUserDataResource = (pkg: PackageStructure, resource: UserDataResource): BoundUserDataResource =>
  cachedComputeWeakPair(boundUserData, pkg, resource, () => new BoundUserDataResource(pkg, resource))

/** In the order of the package. */
export const boundMasterDataResources = (pkg: PackageStructure): readonly BoundMasterDataResource[] =>
  pkg.masterDataResources.toArray().map((resource) => bindMasterDataResource(pkg, resource))

/** In the order of the package. */
export const boundUserDataResources = (pkg: PackageStructure): readonly BoundUserDataResource[] =>
  pkg.userDataResources.toArray().map((resource) => bindUserDataResource(pkg, resource))

const childrenOfPackage = (pkg: PackageStructure) =>
  cachedCompute(boundChildren, pkg, () =>
    Map.groupBy(boundMasterDataResources(pkg), ({ resource }) => ParentRef.parentId(resource.parent)),
  )
