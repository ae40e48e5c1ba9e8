import type { DeployedPackage } from '#core/deploy/template/template-build-context.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { GradedCellError } from '#core/rows/checks/cell-causes.ts'
import type { Fault } from '#core/validation/packages/findings.ts'
import { masterDataFaults } from '#core/validation/resources/master-data-checks.ts'
import { typeFaults } from '#core/validation/types/type-checks.ts'

/** What keeps every value of a cell's property from being right: missing choices, or fields of another type. */
export function propertyFaultsBehind(
  { rowType, propertyId }: GradedCellError,
  { pkg, project, catalog }: DeployedPackage,
): readonly Fault[] {
  const unfinished = project.typeIndex
    .declarationsOfCanonicalType(rowType)
    .flatMap(({ pkg: declarer, domainType }) =>
      typeFaults({ bound: requirePackage(project, declarer.id), catalog }).filter(
        ({ family, subject, source }) =>
          family === 'typeDefinition' &&
          source.propertyId === propertyId &&
          subject.kind === 'domainType' &&
          subject.domainTypeId === domainType.id,
      ),
    )
  if (unfinished.length > 0) return unfinished
  // Each of them refuses the package, whatever the rows hold.
  return masterDataFaults({ bound: requirePackage(project, pkg.id), catalog }).filter(
    ({ family, source }) =>
      family === 'masterData' && source.kind === 'bindingError' && source.issue.code === 'bindingTypeIncompatible',
  )
}
