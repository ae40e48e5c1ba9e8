/*
 * Pairs the id of a type with a label for warnings, going from the name that the row's package
 * resolves to a label from the project when that fails.
 */
import { diagnosticTypeLabel, projectCanonicalTypeLabel } from '#core/model/canonical-types/type-labels.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { InstanceTypeResolution } from '#core/rows/identity/instance-type-resolution.ts'
import type { RowCriteria, TypeReference } from '#core/rows/identity/instance-view.ts'

/** A type by the name under which the package knows it. */
export function warningTypeRefForCriteria(criteria: RowCriteria, pkg: Package, project: Project): TypeReference {
  const { definitionTypeId, canonicalType } = criteria
  // Without a canonical type only the definition is left to name.
  if (canonicalType === undefined) {
    return { typeId: definitionTypeId, label: diagnosticTypeLabel(pkg, definitionTypeId, project) }
  }
  // The id is that of the canonical type, even where the label takes its name from another
  // definition.
  const { domainTypeId: typeId } = canonicalType
  const resolution = InstanceTypeResolution.resolve({ project, rowPackage: pkg, type: canonicalType })
  const label =
    resolution.kind === 'resolved'
      ? ({ kind: 'resolved', name: resolution.context.definitionRef.typeName } as const)
      : projectCanonicalTypeLabel(project, typeId)
  return { typeId, label }
}
