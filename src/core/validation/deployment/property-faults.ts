import type { DeployedPackage } from '#core/deploy/template/template-build-context.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { GradedCellError } from '#core/rows/checks/cell-causes.ts'
import type { Fault } from '#core/validation/packages/findings.ts'
import { masterDataFaults } from '#core/validation/resources/master-data-checks.ts'
import { typeFaults } from '#core/validation/types/type-checks.ts'

/** What the packages are told that declare the type. */
const faultsOfDeclarations = (type: PackageTypeKey, { project, catalog }: DeployedPackage): readonly Fault[] =>
  project.typeIndex
    .declarationsOfCanonicalType(type)
    .flatMap(({ pkg, domainType }) =>
      typeFaults({ bound: requirePackage(project, pkg.id), catalog }).filter(
        ({ subject }) => subject.kind === 'domainType' && subject.domainTypeId === domainType.id,
      ),
    )

/** What keeps every value of a cell's property from being right: missing choices, or fields of another type. */
export function propertyFaultsBehind(
  { rowType, propertyId }: GradedCellError,
  built: DeployedPackage,
): readonly Fault[] {
  const unfinished = faultsOfDeclarations(rowType, built).filter(
    ({ family, source }) => family === 'typeDefinition' && source.propertyId === propertyId,
  )
  if (unfinished.length > 0) return unfinished
  // Each of them refuses the package, whatever the rows hold.
  return masterDataFaults({ bound: requirePackage(built.project, built.pkg.id), catalog: built.catalog }).filter(
    ({ family, source }) =>
      family === 'masterData' && source.kind === 'bindingError' && source.issue.code === 'bindingTypeIncompatible',
  )
}

/** Keys that give ids to no row, whatever the rows hold: their properties are gone, or cannot stand in one. */
export const unfitKeysOf = (type: PackageTypeKey, built: DeployedPackage): readonly Fault[] =>
  faultsOfDeclarations(type, built).filter(
    ({ family, source }) => family === 'typeIssue' && source.kind === 'compositeKeyUnresolvable',
  )
