import { sortedCompositeKeyOrder } from '#core/model/domain-types/identity/composite-id-order.ts'
import type { DomainTypeSite, MountedSite } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { TypeResolution } from '#core/model/project/types/type-resolutions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { DomainTypeId, MasterDataResourceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'

/** The type that a type id names in the package which declares a reference to it. */
type CanonicalTypeOf = (declaringPackageId: PackageId, typeId: DomainTypeId) => PackageTypeKey | undefined

/** Whether equal values give rows of both declarations equal ids. */
export function hasSameIdentityRule(
  first: TypeResolution,
  second: TypeResolution,
  canonicalTypeOf: CanonicalTypeOf,
): boolean {
  const [firstKey, secondKey] = [first, second].map(
    ({ resolved: { identity } }) => identity.compositeKey && sortedCompositeKeyOrder(identity.compositeKey),
  )
  if (firstKey === undefined || secondKey === undefined) return firstKey === secondKey
  return (
    firstKey.length === secondKey.length &&
    firstKey.every(
      (member, index) => member === secondKey[index] && namesSameType(member, first, second, canonicalTypeOf),
    )
  )
}

function namesSameType(
  member: PropertyId,
  first: TypeResolution,
  second: TypeResolution,
  canonicalTypeOf: CanonicalTypeOf,
): boolean {
  const [target, other] = [first, second].map(({ resolved }) => {
    const type = resolved.effectiveProperties.byId.get(member)?.type
    const typeId = type && PropertyType.referencedTypeId(type, { includeInline: false })
    return typeId && { typeId, declaringPackageId: resolved.properties.requireDeclaringType(member).packageId }
  })
  if (target === undefined || other === undefined) return target === other
  const targetType = canonicalTypeOf(target.declaringPackageId, target.typeId)
  const otherType = canonicalTypeOf(other.declaringPackageId, other.typeId)
  return targetType !== undefined && otherType !== undefined && PackageTypeKey.equals(targetType, otherType)
}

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
