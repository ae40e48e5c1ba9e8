import { collectDeclaredAbsentPropertyValues } from '#core/deploy/rows/views/absent-property-values.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import { rowIdentityReaderOf } from '#core/rows/identity/findings/identity-readers.ts'
import { type CheckedPackage, type Fault, NO_FAULTS } from '#core/validation/packages/findings.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { collectUnsentRowIssues, storedRowTypes } from './unsent-rows.ts'

const faultsOfPackages = new WeakChainCache<readonly Fault[]>()

/** What is wrong with the rows of a package as a whole: told at their types, or at the package that declares none. */
export function rowTypeFaults({ bound }: CheckedPackage): readonly Fault[] {
  const { pkg, project } = bound
  const types = storedRowTypes(bound)
  if (types.length === 0) return NO_FAULTS
  const rows = types.flatMap((type) => [
    composeProjectRows(project, type),
    // Rows that the package cannot read are part of no composition.
    pkg.authoredInstances.getByType(type),
    pkg.overlayInstances.getByType(type),
  ])
  return cachedComputeWeakChain(faultsOfPackages, [project.structure, ...rows], pkg.id, () => {
    const faults = [...unsentRowFaults(bound), ...absentValueFaults(bound)]
    return faults.length === 0 ? NO_FAULTS : faults
  })
}

function unsentRowFaults(bound: ProjectPackage): readonly Fault[] {
  const { id: packageId } = bound.pkg
  const { byDomainTypeId, unhostedRows } = collectUnsentRowIssues(bound)
  return [
    ...Array.from(byDomainTypeId).flatMap(([domainTypeId, issues]) =>
      issues.map(
        (source): Fault => ({
          family: 'typeIssue',
          subject: { kind: 'domainType', packageId, domainTypeId },
          tier: 'error',
          source,
        }),
      ),
    ),
    ...unhostedRows.map((row): Fault => {
      // Rows that the package cannot read count one by one.
      const counted = row.issue.kind !== 'rowTypeUnreadable'
      return {
        family: 'package',
        subject: { kind: 'package', packageId },
        tier: 'error',
        isCounted: counted,
        source: { kind: 'unhostedRow', counted, row },
      }
    }),
  ]
}

/** Values of properties that no declaration has any more keep a deployment from reading the type. */
const absentValueFaults = ({ pkg, project }: ProjectPackage): readonly Fault[] =>
  collectDeclaredAbsentPropertyValues({ pkg, project }).flatMap(({ declarationIds, issue }) =>
    declarationIds.slice(0, 1).map((domainTypeId): Fault => {
      const type = project.typeIndex.canonicalType(pkg, domainTypeId)
      const isRefused =
        issue.properties.some(({ declaredBy }) => declaredBy === undefined) &&
        type !== undefined &&
        rowIdentityReaderOf(project, pkg.id, type) === 'deploy'
      return {
        family: 'typeIssue',
        subject: { kind: 'domainType', packageId: pkg.id, domainTypeId },
        tier: isRefused ? 'error' : 'warning',
        source: issue,
      }
    }),
  )
