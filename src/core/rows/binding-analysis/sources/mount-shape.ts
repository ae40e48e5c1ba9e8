/*
 * Turns a mounted site into what bindings need from it: the rows it stands for and the properties
 * that can be read there. Sites come in two forms, elements of an inline list and mounted types,
 * and the property view gives both one shape so that callers needn't tell them apart.
 */
import { type EffectiveProperties, InlineElementSchema } from '#core/model/domain-types/properties/property-tree.ts'
import { type MountedSite, mountedSiteRowSourceCoordinate } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'

/** A mounted site whose rows are known. */
export type MountShape = { readonly site: MountedSite; readonly coordinate: RowSourceCoordinate }

/**
 * A site whose row coordinate can't be determined gives undefined rather than a shape with a gap.
 */
export function mountScopeShapeOf(site: MountedSite): MountShape | undefined {
  const coordinate = mountedSiteRowSourceCoordinate(site)
  return coordinate && { site, coordinate }
}

/** Nothing for a mount that does not resolve, and behind a broken source. */
export function mountShapeAt(bound: ProjectPackage, mountPath: MountPath | undefined): MountShape | undefined {
  // An absent path and an unresolved one both end in undefined, so the caller can't tell these
  // cases apart.
  const site = mountPath && bound.resolveMountPathToSite(mountPath)
  return site && mountScopeShapeOf(site)
}

export type MountedProperties = {
  readonly properties: EffectiveProperties
  /** Of the type, or of the elements of the list. */
  readonly sourceTypeName: DomainTypeName
  /**
   * Meant for ids out of `properties`; for a mounted type, the lookup requires that the id has a
   * declaring type.
   */
  readonly declaringPackageIdOf: (propertyId: PropertyId) => PackageId
}

/** What bindings can read at a site. */
export function mountedBindableProperties(site: MountedSite): MountedProperties {
  if (site.kind === 'inlineElement') {
    return {
      properties: InlineElementSchema.effectiveProperties(site.schema),
      sourceTypeName: site.schema.name,
      // The schema of an inline element belongs to its host as a whole, so the answer is the same
      // for any property id.
      declaringPackageIdOf: () => site.declaringHost.packageId,
    }
  }
  const { name, properties, effectiveProperties } = site.resolution.resolved
  return {
    properties: effectiveProperties,
    sourceTypeName: name,
    // Properties of one type can come from different packages, so the package is looked up per
    // property.
    declaringPackageIdOf: (propertyId) => properties.requireDeclaringType(propertyId).packageId,
  }
}
