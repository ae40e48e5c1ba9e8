import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { resolveUserDataMountContext } from '#core/model/bound-resources/user-data-mounts.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { MountedSite } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { isAssignable } from '#core/rows/binding-access/writes/field-assignment.ts'
import { mountedBindableProperties } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import { FIELD_DIRECTIONS } from '#core/rows/binding-analysis/type-grade.ts'
import { gradeCatalogBindingType } from '#core/rows/binding-analysis/type-grading.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { PropertyType } from '#core/values/types/property-type.ts'

/** The rows into which the game writes what players have. */
export type PlayerRows = {
  readonly mountPath: MountPath
  readonly site: MountedSite
  /** Of the type, or of the elements of a list. */
  readonly typeName: DomainTypeName
  /** Those that a player's values may change. */
  readonly properties: readonly DomainTypeProperty[]
}

/** Nothing when the resource has no rows, or they are gone. */
export function playerRowsOf(resource: UserDataResource, bound: ProjectPackage): PlayerRows | undefined {
  const { effectiveTypeMount: mountPath } = resolveUserDataMountContext(bound.pkg.structure, resource)
  const site = mountPath && bound.resolveMountPathToSite(mountPath)
  if (mountPath === undefined || site === undefined) return undefined
  const { properties, sourceTypeName: typeName } = mountedBindableProperties(site)
  return { mountPath, site, typeName, properties: changeableProperties(properties.ordered) }
}

/** What is meant for players' values stands first. What master data or assets deliver is never changed by them. */
export function changeableProperties(properties: readonly DomainTypeProperty[]): readonly DomainTypeProperty[] {
  const { userData = [], none = [] } = Object.groupBy(properties.filter(isAssignable), ({ bindingHint }) => bindingHint)
  return [...userData, ...none]
}

/** Those that can hold what a field of a player's record has. */
export const propertiesTaking = (
  type: CatalogSchemaType,
  properties: readonly DomainTypeProperty[],
): readonly DomainTypeProperty[] =>
  properties.filter(
    (property) =>
      gradeCatalogBindingType(type, property.type, { direction: FIELD_DIRECTIONS.userData }).kind === 'usable',
  )

/** The flags that can tell whether a player has the data, but for those that a list sets. */
export function collectExistenceCandidates(
  { projectionBindings }: UserDataResource,
  { mountPath, properties }: PlayerRows,
  bound: ProjectPackage,
): readonly DomainTypeProperty[] {
  const setByLists = new Set(
    projectionBindings
      .ofKind('arrayMembership')
      .map(({ targetMountPath, targetPropertyId }) => bound.mountPropertyKey(targetMountPath, targetPropertyId)),
  )
  return properties.filter(
    ({ id, type }) => PropertyType.isBoolPrimitive(type) && !setByLists.has(bound.mountPropertyKey(mountPath, id)),
  )
}
