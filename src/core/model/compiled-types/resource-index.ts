/*
 * Sorts the effective resource mounts of a package into two maps, one for master data and one for
 * user data, each looked up by resource id. An entry joins the location of a resource with its
 * effective mount and the preferred ones of its declared bindings, so that key lookups need not go
 * back to the package.
 */
import type { RuntimeValueBinding, ValueBinding } from '#core/model/bindings/value-binding.ts'
import { effectiveResourceMounts } from '#core/model/bound-resources/effective-mounts.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { ParentRef } from '#core/model/references/parent-ref.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { MasterDataResourceId, PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

export type MasterDataEntry = KvxResourceLocation & {
  readonly kind: 'masterData'
  readonly id: MasterDataResourceId
  /**
   * Absent if the resource has no effective mount, which a reader has to tell apart from a mount
   * elsewhere.
   */
  readonly effectiveMountPath?: MountPath
  /** Only those that take effect. */
  readonly rootScopeBindings: readonly RuntimeValueBinding[]
  readonly parent: ParentRef
}

export type UserDataEntry = KvxResourceLocation & {
  readonly kind: 'userData'
  readonly effectiveMountPath?: MountPath
  /** Only those that take effect. */
  readonly rootScopeBindings: readonly ValueBinding[]
  readonly linkedMasterResourceId?: MasterDataResourceId
  /** The mount, if there is one, comes from the linked master. */
  readonly mountInheritedFromMasterLink: boolean
}

/** The resources of one package with all that their keys are read from. */
export type PackageResourceIndex = {
  /**
   * Resource ids are looked up here without their package, so createTargetLookup compares this id
   * first and turns away references to other packages.
   */
  readonly hostPackageId: PackageId
  readonly masterByResourceId: ReadonlyMap<MasterDataResourceId, MasterDataEntry>
  readonly userIndex: ReadonlyMap<UserDataResourceId, UserDataEntry>
}

/**
 * Keyed by the object and not by its id, so two revisions of a package have an index each. A
 * package must not be changed in place, or its index would go stale.
 */
const indexOfPackage = new WeakMap<PackageStructure, PackageResourceIndex>()

export const buildPackageResourceIndex = (pkg: PackageStructure): PackageResourceIndex =>
  cachedCompute(indexOfPackage, pkg, () => {
    const masterByResourceId = new Map<MasterDataResourceId, MasterDataEntry>()
    const userIndex = new Map<UserDataResourceId, UserDataEntry>()
    for (const mount of effectiveResourceMounts(pkg)) {
      const { effectiveMountPath } = mount
      if (mount.kind === 'masterData') {
        const { id, location, parent, declaredBindings } = mount.resource
        const rootScopeBindings = declaredBindings.preferredBindings.toArray()
        // Taken after the check, when its type is already narrowed to the literal that the entry
        // needs.
        const { kind } = mount
        masterByResourceId.set(id, { kind, id, ...location, effectiveMountPath, rootScopeBindings, parent })
      } else {
        // The entry for user data does not carry the id, which lives on only as the key of the
        // map.
        const { id, location, declaredBindings, linkedMasterResourceId } = mount.resource
        userIndex.set(id, {
          kind: mount.kind,
          ...location,
          effectiveMountPath,
          rootScopeBindings: declaredBindings.preferredBindings.toArray(),
          linkedMasterResourceId,
          mountInheritedFromMasterLink: mount.mountInheritedFromMasterLink,
        })
      }
    }
    return { hostPackageId: pkg.id, masterByResourceId, userIndex }
  })
