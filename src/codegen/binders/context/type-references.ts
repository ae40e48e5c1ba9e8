import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import { declaringPackageOf, type TypeToPlan } from './type-to-plan.ts'

/** The properties by which rows of the type refer to those rows. */
export const referencesTo = (type: TypeToPlan, rows: RowSourceCoordinate): readonly DomainTypeProperty[] => {
  const { registry } = type.planning
  const identity = rows.kind === 'ordinary' ? registry.identityForType(rows.type) : undefined
  if (identity === undefined) return []
  return type.properties.ordered.filter((property) => {
    if (property.type.kind !== 'ref' || property.type.targetTypeId === undefined) return false
    const target = registry.canonicalTypeForReference(property.type.targetTypeId, declaringPackageOf(type, property))
    return target !== undefined && registry.identityForType(target) === identity
  })
}
