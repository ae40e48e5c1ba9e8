import type { DomainTypeSite, MountedSite } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

/** Type resolutions are shared, so that two mounts of one declaration hold the same object. */
export function isSameMountedTypeSite(first: MountedSite, second: MountedSite): boolean {
  if (first.kind === 'domainType' || second.kind === 'domainType') {
    return first.kind === 'domainType' && second.kind === 'domainType' && isSameDeclaration(first, second)
  }
  return (
    first.schema === second.schema &&
    isSameDeclaration(first.host, second.host) &&
    PackageTypeKey.equals(first.declaringHost, second.declaringHost) &&
    first.propertyPath.length === second.propertyPath.length &&
    first.propertyPath.every((propertyId, index) => propertyId === second.propertyPath[index])
  )
}

const isSameDeclaration = (first: DomainTypeSite, second: DomainTypeSite): boolean =>
  first.resolution === second.resolution && first.mountedPackage === second.mountedPackage

export type MountHostType = {
  /** The declaration that the mount selects. */
  readonly selectedType: PackageTypeKey
  readonly canonicalType: PackageTypeKey
}

/** Only for resources with a mount of their own that reads rows. */
export const collectMasterDataMountHostTypes = (
  bound: Pick<ProjectPackage, 'pkg' | 'resolveMountPathToSite'>,
): ReadonlyMap<MasterDataResourceId, MountHostType> =>
  new Map(
    bound.pkg.masterDataResources.toArray().flatMap(({ id, ownMountPath }): [MasterDataResourceId, MountHostType][] => {
      const site = ownMountPath && bound.resolveMountPathToSite(ownMountPath)
      if (site === undefined) return []
      const { declaration, canonicalType } = (site.kind === 'domainType' ? site : site.host).resolution
      return canonicalType === undefined ? [] : [[id, { selectedType: declaration, canonicalType }]]
    }),
  )
