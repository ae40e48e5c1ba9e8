import { absentPropertyValuesOf } from '#core/deploy/rows/views/absent-property-values.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { ValidationTier } from '#core/rows/checks/cell-causes.ts'
import { subjectOfRows } from '#core/rows/checks/finding-place.ts'
import { composeProjectRows } from '#core/rows/composition/project-rows.ts'
import { rowIdentityReaderOf } from '#core/rows/identity/findings/identity-readers.ts'
import { type CheckedPackage, type Fault, NO_FAULTS } from '#core/validation/packages/findings.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { absentRecordValues } from './record-values.ts'
import type { TypeIssue, UnhostedRows } from './type-issues.ts'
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

/** The game gets the same with and without changes of rows that are gone or hidden, or that no deployment reads. */
function tierOf(
  { kind }: UnhostedRows['issue'] | TypeIssue,
  type: PackageTypeKey | undefined,
  { pkg, project }: ProjectPackage,
): ValidationTier {
  if (kind === 'overlayRowUnmatched' || kind === 'overlayOnSuppressedRow') return 'warning'
  const isSent = type !== undefined && rowIdentityReaderOf(project, pkg.id, type) === 'deploy'
  return kind === 'overlayOutsideDependencies' && !isSent ? 'warning' : 'error'
}

function unsentRowFaults(bound: ProjectPackage): readonly Fault[] {
  const { id: packageId } = bound.pkg
  const { byDomainTypeId, unhostedRows } = collectUnsentRowIssues(bound)
  return [
    ...Array.from(byDomainTypeId).flatMap(([domainTypeId, issues]) => {
      const type = bound.project.typeIndex.resolvedTypeInPackage(bound.pkg, domainTypeId)?.canonicalType
      return issues.map(
        (source): Fault => ({
          family: 'typeIssue',
          subject: { kind: 'domainType', packageId, domainTypeId },
          tier: tierOf(source, type, bound),
          source,
        }),
      )
    }),
    ...unhostedRows.map((row): Fault => {
      const tier = tierOf(row.issue, row.type, bound)
      // Rows that the package cannot read explain nothing else that is wrong.
      const counted = tier === 'error' && row.issue.kind !== 'rowTypeUnreadable'
      return {
        family: 'package',
        subject: { kind: 'package', packageId },
        tier,
        isCounted: counted,
        source: { kind: 'unhostedRow', counted, row },
      }
    }),
  ]
}

/** Values of properties that no declaration has any more keep a deployment from reading the type. */
const absentValueFaults = (bound: ProjectPackage): readonly Fault[] =>
  storedRowTypes(bound).flatMap((type): readonly Fault[] => {
    const { project, pkg } = bound
    const subject = subjectOfRows(bound, type)
    const inRecords = absentRecordFaults(bound, type, subject)
    const issue = absentPropertyValuesOf(bound, type)
    if (issue.kind !== 'valuesOfAbsentProperties') return inRecords
    // A package without a declaration of its own declares none of the properties.
    const properties = issue.properties.filter(
      ({ propertyId }) => subject.kind === 'domainType' || issue.removableProperties.includes(propertyId),
    )
    if (properties.length === 0) return inRecords
    const isRefused = issue.removableProperties.length > 0 && rowIdentityReaderOf(project, pkg.id, type) === 'deploy'
    const tier = isRefused ? 'error' : 'warning'
    const source = { ...issue, properties, ...rowTypeBeside(subject, type) }
    return [{ family: 'typeIssue', subject, tier, source }, ...inRecords]
  })

/** In records they only lie there: the game gets those that are described. */
function absentRecordFaults(bound: ProjectPackage, type: PackageTypeKey, subject: ProblemSubject): readonly Fault[] {
  const properties = Array.from(absentRecordValues(bound, type), ([propertyId, rowIds]) => ({
    propertyId,
    inRows: [...rowIds],
  }))
  if (properties.length === 0) return []
  const removableProperties = properties.map(({ propertyId }) => propertyId)
  const issue = { kind: 'valuesOfAbsentProperties', properties, removableProperties, deployViewKnown: true } as const
  return [{ family: 'typeIssue', subject, tier: 'warning', source: { ...issue, ...rowTypeBeside(subject, type) } }]
}

const rowTypeBeside = (subject: ProblemSubject, rowType: PackageTypeKey) =>
  subject.kind === 'domainType' ? {} : { rowType }
