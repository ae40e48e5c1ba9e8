import type { PackageStructure } from '#core/model/packages/package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { resolveUserDataMountContext } from './user-data-mounts.ts'

/** A resource with the rows that it reads, whoever brings the mount. */
type EffectiveResourceMount =
  | {
      readonly kind: 'masterData'
      readonly resource: MasterDataResource
      readonly effectiveMountPath?: MountPath
    }
  | {
      readonly kind: 'userData'
      readonly resource: UserDataResource
      readonly effectiveMountPath?: MountPath
      /** No user data resource brings a mount, so that it could only come from the master. */
      readonly mountInheritedFromMasterLink: boolean
    }

const mountsOfPackage = new WeakMap<PackageStructure, readonly EffectiveResourceMount[]>()

/** Master data, then user data, each in the order of the package. */
export const effectiveResourceMounts = (pkg: PackageStructure): readonly EffectiveResourceMount[] =>
  cachedCompute(mountsOfPackage, pkg, () => [
    ...pkg.masterDataResources.toArray().map(
      (resource): EffectiveResourceMount => ({
        kind: 'masterData',
        resource,
        effectiveMountPath: pkg.masterDataResources.resolveEffectiveMountPath(resource),
      }),
    ),
    ...pkg.userDataResources.toArray().map((resource): EffectiveResourceMount => {
      const { effectiveTypeMount, ownMountPathOwnerId } = resolveUserDataMountContext(pkg, resource)
      return {
        kind: 'userData',
        resource,
        effectiveMountPath: effectiveTypeMount,
        mountInheritedFromMasterLink: ownMountPathOwnerId === undefined,
      }
    }),
  ])
