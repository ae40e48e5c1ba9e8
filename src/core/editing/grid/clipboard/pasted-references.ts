import type { GridColumn } from '#core/editing/grid/grid-payload.ts'
import type { ResolvedGridContext } from '#core/editing/grid/planning/editing-context.ts'
import { typedInstanceId } from '#core/editing/grid/planning/instance-ids.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { visibleReferenceTargets } from '#core/rows/identity/references/visible-targets.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'

/**
 * The id that a pasted reference means, as typed ids are read: full-width letters name a row only where a stored id has
 * them.
 */
export function pastedReferenceReader(
  { definition: { project, packageId }, view }: ResolvedGridContext,
  columns: readonly GridColumn[],
): (propertyId: string, value: StaticValue) => StaticValue {
  const typeByProperty = new Map<string, PropertyType>(columns.map(({ key, propertyType }) => [key, propertyType]))
  return (propertyId, value) => {
    const type = typeByProperty.get(propertyId)
    if (type?.kind !== 'ref' || typeof value !== 'string') return value
    const plain = typedInstanceId(value)
    const declaration = view.heldProperties.find(({ property }) => property.id === propertyId)?.declaration
    if (plain === value || type.targetTypeId === undefined || declaration === undefined) return plain
    const targets = visibleReferenceTargets({
      pkg: requirePackage(project, packageId).pkg,
      project,
      view: 'package',
      targetTypeId: type.targetTypeId,
      declaringPackageId: declaration.packageId,
    })
    return targets.candidateIds().some((id) => id === value) ? value : plain
  }
}
