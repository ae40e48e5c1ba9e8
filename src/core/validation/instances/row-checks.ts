import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { GradedCellError } from '#core/rows/checks/cell-causes.ts'
import { subjectOfRows } from '#core/rows/checks/finding-place.ts'
import { type CheckedPackage, type Fault, NO_FAULTS } from '#core/validation/packages/findings.ts'
import { storedRowTypes } from '#core/validation/types/unsent-rows.ts'
import {
  cachedComputeWeakChain,
  cachedComputeWeakPair,
  WeakChainCache,
} from '#core/values/collections/identity-cache.ts'
import { cachedInstanceValidation } from './instance-validation.ts'

/** What is wrong with a cell, with the package that can end it. */
export type CellFault = Extract<Fault, { readonly family: 'cell' }>

const faultsOfErrors = new WeakMap<ProblemSubject, WeakMap<GradedCellError, CellFault>>()

export const cellFaultOf = (subject: ProblemSubject, error: GradedCellError): CellFault =>
  cachedComputeWeakPair(faultsOfErrors, subject, error, () => ({
    family: 'cell',
    subject,
    tier: error.tier,
    source: error,
  }))

const faultsOfRows = new WeakChainCache<readonly Fault[]>()

/** What is wrong with the rows of a package, cell by cell. */
export function rowFaults({ bound, catalog }: CheckedPackage): readonly Fault[] {
  const { project, pkg } = bound
  const found = judgedTypes(bound).flatMap((type) => {
    const { errors } = cachedInstanceValidation({ project, catalog, pkg, type })
    return errors.length === 0 ? [] : [{ subject: subjectOfRows(bound, type), errors }]
  })
  if (found.length === 0) return NO_FAULTS
  const inputs = found.flatMap(({ subject, errors }) => [subject, errors])
  return cachedComputeWeakChain(faultsOfRows, inputs, '', () =>
    found.flatMap(({ subject, errors }) => errors.map((error) => cellFaultOf(subject, error))),
  )
}

/** Types of which the package stores rows or changes, or to which it adds properties that every row needs. */
function judgedTypes(bound: ProjectPackage): readonly PackageTypeKey[] {
  const extended = Array.from(bound.project.typeIndex.resolvedTypesInPackage(bound.pkg).values()).flatMap(
    ({ canonicalType, domainType }) =>
      canonicalType !== undefined && domainType.declared.some(({ requirement }) => requirement.kind !== 'never')
        ? [canonicalType]
        : [],
  )
  return PackageTypeKey.distinct([...storedRowTypes(bound), ...extended])
}
