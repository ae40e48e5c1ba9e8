import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { mountedSiteEffectiveProperties, mountedSiteRowSourceCoordinate } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { type PropertyUsageTarget, resolvePropertyUsageTarget, rowSourceUsageTarget } from './usage-targets.ts'

/** A property as a type of a package shows it. */
export type ShownProperty = {
  readonly typeId: DomainTypeId
  /** Down to the list whose elements have the property; absent for a property of the type itself. */
  readonly propertyPath?: readonly [PropertyId, ...PropertyId[]] | undefined
  readonly propertyId: PropertyId
}

/** For `enumeratePropertyUsages` in any package; nothing when the type does not have the property. */
export function shownPropertyTarget(
  bound: ProjectPackage,
  { typeId, propertyPath, propertyId }: ShownProperty,
): { readonly property: DomainTypeProperty; readonly target: PropertyUsageTarget } | undefined {
  const mount = MountPath.local(typeId)
  const site = bound.resolveMountPathToSite(
    propertyPath === undefined ? mount : MountPath.inlineElement(mount, propertyPath),
  )
  const property = site && mountedSiteEffectiveProperties(site).byId.get(propertyId)
  if (site === undefined || property === undefined) return undefined
  const rowSource = mountedSiteRowSourceCoordinate(site)
  if (rowSource !== undefined) return { property, target: rowSourceUsageTarget(bound, rowSource, propertyId) }
  // Behind a broken source only the declaration itself is known.
  const declared = resolvePropertyUsageTarget(bound, typeId, propertyId)
  return propertyPath === undefined && declared.kind === 'success' ? declared.value : undefined
}
