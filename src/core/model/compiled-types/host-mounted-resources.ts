/*
 * Finds the resources that are mounted on a type or on an overlay it builds on. It goes through
 * the packages in the dependency closure, builds two matchers for each, and lets them sort the
 * package's mounts into `host` and `sourceChain`; a mount that neither accepts is dropped.
 */
import { effectiveResourceMounts } from '#core/model/bound-resources/effective-mounts.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { structureTypeIndexOf } from '#core/model/project/types/type-index.ts'
import type { TypeResolution } from '#core/model/project/types/type-resolutions.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { collectSourceChainLocalMounts, createHostMountMatcher } from './host-mounts.ts'

/** A resource whose actions the class of a type can offer. */
export type HostMountedResource = {
  /** Whether it is mounted on the type itself or only on an overlay that the type builds on. */
  readonly reach: 'host' | 'sourceChain'
  /**
   * Names the package that holds the resource, which need not be the type's own.
   */
  readonly identity: ExternalResourceRef
  readonly catalogServiceName: KvxServiceName
  readonly modelName: KvxModelName
}

/** From all packages that the package reads, in project order. */
export function collectHostMountedResources(
  { project: { structure }, pkg }: ProjectPackage,
  resolution: TypeResolution,
): readonly HostMountedResource[] {
  const { canonicalType, declaration } = resolution
  // Without a canonical type there is nothing to hold a mount against.
  if (canonicalType === undefined) return []
  const typeIndex = structureTypeIndexOf(structure)
  const sourceChain = collectSourceChainLocalMounts(resolution)
  return structure
    .toArray()
    .filter(({ id }) => structure.dependencies.closureIncludes(pkg.id, id))
    .flatMap((other) => {
      // Built anew for each package, since the same type is written `Item` in `shop` but
      // `shop.Item` elsewhere.
      const mountsHost = createHostMountMatcher(typeIndex, other, { canonicalType, declaration })
      const mountsSource = createHostMountMatcher(typeIndex, other, {
        canonicalType,
        declaration: sourceChain.get(other.id),
      })
      return collectFromPackage(other, (mountPath) => {
        // The host is asked first, so a mount that both matchers accept counts as `host` and is
        // listed once.
        if (mountsHost(mountPath)) return 'host'
        return mountsSource(mountPath) ? 'sourceChain' : undefined
      })
    })
}

const collectFromPackage = (
  pkg: PackageStructure,
  reachOf: (mountPath: MountPath) => HostMountedResource['reach'] | undefined,
): readonly HostMountedResource[] =>
  effectiveResourceMounts(pkg).flatMap((mount) => {
    // A resource without an effective mount path is skipped before any matcher sees it.
    const reach = mount.effectiveMountPath && reachOf(mount.effectiveMountPath)
    if (reach === undefined) return []
    const identity =
      mount.kind === 'masterData'
        ? ExternalResourceRef.masterData(pkg.id, mount.resource.id)
        : ExternalResourceRef.userData(pkg.id, mount.resource.id)
    const { service: catalogServiceName, modelName } = mount.resource.location
    return [{ reach, identity, catalogServiceName, modelName }]
  })
