/*
 * Finds, for each key field of a model, the properties of the mounted rows that can fill it. The
 * mount path gives the properties and the catalog gives the type of the field; a property stays
 * when its type is graded `usable` for that field.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelKey } from '#core/catalog/models/model-key-chain.ts'
import { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { FIELD_DIRECTIONS } from '#core/rows/binding-analysis/type-grade.ts'
import { gradeCatalogBindingType } from '#core/rows/binding-analysis/type-grading.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'

/** By the field of each key: the properties of the rows that can fill it, in their order. */
export type KeyProperties = ReadonlyMap<KvxPropertyName, readonly DomainTypeProperty[]>

/** Nothing when the rows are gone. */
export function getUICompatibleMountPropertiesPerKey({
  bound,
  mountPath,
  catalog,
  location,
  keys,
}: {
  readonly bound: ProjectPackage
  readonly mountPath: MountPath
  readonly catalog: Catalog
  readonly location: KvxResourceLocation
  readonly keys: readonly ModelKey[]
}): KeyProperties | undefined {
  const site = bound.resolveMountPathToSite(mountPath)
  if (site === undefined) return undefined
  const { ordered } = mountedSiteEffectiveProperties(site)
  const model = catalog.getModelFor(location)
  return new Map(
    keys.map((key) => {
      // Without a model, or when the model lacks the field, the key itself serves as the field
      // whose type is resolved.
      const field = model?.getProperty(key.fieldName) ?? key
      const type = Result.valueOrUndefined(catalog.resolveFieldType(field, location.service))
      const fitting = ordered.filter((property) => {
        // Grading is told whether the property is an id, as the type alone does not show it.
        const isReservedId = DomainTypeProperty.isIdProperty(property)
        const flow = { direction: FIELD_DIRECTIONS.userDataKey, isReservedId }
        // A field whose type cannot be resolved fits nothing: its key stays in the map with an
        // empty list, unlike missing rows, which give no map.
        return type !== undefined && gradeCatalogBindingType(type, property.type, flow).kind === 'usable'
      })
      return [key.fieldName, fitting]
    }),
  )
}
