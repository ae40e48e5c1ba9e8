import { type EffectiveProperties, InlineElementSchema } from '#core/model/domain-types/properties/property-tree.ts'
import type { InlineElementPath, InlineElementSchemaSite } from '#core/model/instances/inline-element-slot.ts'
import type { Package } from '#core/model/packages/package.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { TypeResolution } from './types/type-resolutions.ts'

/** The declaration under which a mount reads a domain type. */
export type MountResolution = {
  readonly resolution: TypeResolution
  /** The package that declares it. */
  readonly mountedPackage: Package
}

export type DomainTypeSite = MountResolution & { readonly kind: 'domainType' }

/** An inline list as a mount reads its elements. */
export type InlineElementSite = InlineElementSchemaSite & {
  readonly kind: 'inlineElement'
  readonly propertyPath: InlineElementPath
  /** The rows in which the list stands. */
  readonly host: DomainTypeSite
}

/** What a mount path leads to. */
export type MountedSite = DomainTypeSite | InlineElementSite

/** The properties that bindings can read there. */
export const mountedSiteEffectiveProperties = (site: MountedSite): EffectiveProperties =>
  site.kind === 'domainType'
    ? site.resolution.resolved.effectiveProperties
    : InlineElementSchema.effectiveProperties(site.schema)

/** Nothing behind a broken source, where no rows are known. */
export function mountedSiteRowSourceCoordinate(site: MountedSite): RowSourceCoordinate | undefined {
  if (site.kind === 'domainType') {
    const { canonicalType } = site.resolution
    return canonicalType && { kind: 'ordinary', type: canonicalType }
  }
  const { declaringHost, propertyPath, host } = site
  const hostType = host.resolution.canonicalType
  return hostType && { kind: 'inlineElement', hostType, declaringHost, propertyPath }
}

export function mountedSiteRowSourceKey(site: MountedSite): string | undefined {
  const coordinate = mountedSiteRowSourceCoordinate(site)
  return coordinate && RowSourceCoordinate.key(coordinate)
}
