import { effectiveResourceMounts } from '#core/model/bound-resources/effective-mounts.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { type ProjectTypeIndex, structureTypeIndexOf } from '#core/model/project/types/type-index.ts'
import type { TypeResolution } from '#core/model/project/types/type-resolutions.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { collectSourceChainLocalMounts, createHostMountMatcher, type HostType } from './host-mounts.ts'

/** A resource whose actions the class of a type can offer. */
export type HostMountedResource = {
  /** Whether it is mounted on the type itself or only on an overlay that the type builds on. */
  readonly reach: 'host' | 'sourceChain'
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
  if (canonicalType === undefined) return []
  const typeIndex = structureTypeIndexOf(structure)
  const sourceChain = collectSourceChainLocalMounts(resolution)
  return structure
    .toArray()
    .filter(({ id }) => structure.dependencies.closureIncludes(pkg.id, id))
    .flatMap((other) => collectFromPackage(typeIndex, other, { canonicalType, declaration }, sourceChain.get(other.id)))
}

function collectFromPackage(
  typeIndex: ProjectTypeIndex<PackageStructure>,
  pkg: PackageStructure,
  host: HostType,
  sourceDeclaration: PackageTypeKey | undefined,
): readonly HostMountedResource[] {
  const mountsHost = createHostMountMatcher(typeIndex, pkg, host)
  const mountsSource = createHostMountMatcher(typeIndex, pkg, { ...host, declaration: sourceDeclaration })
  return effectiveResourceMounts(pkg).flatMap((mount) => {
    const { effectiveMountPath, resource } = mount
    if (effectiveMountPath === undefined) return []
    const isMountedOnHost = mountsHost(effectiveMountPath)
    if (!isMountedOnHost && !mountsSource(effectiveMountPath)) return []
    const identity =
      mount.kind === 'masterData'
        ? ExternalResourceRef.masterData(pkg.id, mount.resource.id)
        : ExternalResourceRef.userData(pkg.id, mount.resource.id)
    const { service: catalogServiceName, modelName } = resource.location
    return [{ reach: isMountedOnHost ? 'host' : 'sourceChain', identity, catalogServiceName, modelName }]
  })
}
