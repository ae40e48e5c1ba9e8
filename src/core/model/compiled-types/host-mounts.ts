import type { PackageStructure } from '#core/model/packages/package.ts'
import type { ProjectTypeIndex } from '#core/model/project/types/type-index.ts'
import { type TypeResolution, typeResolutionLineage } from '#core/model/project/types/type-resolutions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

type HostType = {
  readonly canonicalType: PackageTypeKey
  /** A mount on this declaration reaches the host too, since the host shows all that it has. */
  readonly declaration?: PackageTypeKey | undefined
}

/** Tells whether a mount of the package reads the rows of the host. */
export const createHostMountMatcher =
  (typeIndex: ProjectTypeIndex<PackageStructure>, pkg: PackageStructure, { canonicalType, declaration }: HostType) =>
  (mountPath: MountPath): boolean => {
    if (mountPath.kind === 'inlineElement') return false
    if (mountPath.kind === 'local') {
      const mounted = { packageId: pkg.id, domainTypeId: mountPath.typeId }
      const isDeclaration = declaration !== undefined && PackageTypeKey.equals(mounted, declaration)
      return isDeclaration || PackageTypeKey.equals(mounted, canonicalType)
    }
    const found = typeIndex.resolveDependencyMount(pkg, mountPath)
    if (found.kind !== 'resolved') return false
    const { match } = found
    return typeIndex.definitionAppliesTo(match.pkg, match.domainType.id, canonicalType)
  }

/** What the declaration builds on, by package; of two in one package the nearer one. */
export const collectSourceChainLocalMounts = (resolution: TypeResolution): ReadonlyMap<PackageId, PackageTypeKey> =>
  new Map(
    typeResolutionLineage(resolution)
      .map(({ declaration }) => [declaration.packageId, declaration] as const)
      .reverse(),
  )
