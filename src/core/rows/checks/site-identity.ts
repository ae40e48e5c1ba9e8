import type { DomainTypeSite, MountedSite } from '#core/model/project/mounted-site.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'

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
