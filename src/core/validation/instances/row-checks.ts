import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { type CheckedPackage, type Fault, NO_FAULTS } from '#core/validation/packages/findings.ts'
import { storedRowTypes } from '#core/validation/types/unsent-rows.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { cachedInstanceValidation } from './instance-validation.ts'

/** The declaration of the package that describes the rows; the package itself where it declares none. */
function subjectOfRows({ pkg, project }: ProjectPackage, type: PackageTypeKey): ProblemSubject {
  const [declaration] = project.typeIndex.declarationsOfRoot(pkg, type)
  return declaration === undefined
    ? { kind: 'package', packageId: pkg.id }
    : { kind: 'domainType', packageId: pkg.id, domainTypeId: declaration.id }
}

const faultsOfRows = new WeakChainCache<readonly Fault[]>()

/** What is wrong with the rows of a package, cell by cell. */
export function rowFaults({ bound, catalog }: CheckedPackage): readonly Fault[] {
  const { project, pkg } = bound
  const found = judgedTypes(bound).flatMap((type) => {
    const { errors } = cachedInstanceValidation({ project, catalog, pkg, type })
    return errors.length === 0 ? [] : [{ type, errors }]
  })
  if (found.length === 0) return NO_FAULTS
  const lists = found.map(({ errors }) => errors)
  return cachedComputeWeakChain(faultsOfRows, [project.structure, ...lists], pkg.id, () =>
    found.flatMap(({ type, errors }) => {
      const subject = subjectOfRows(bound, type)
      return errors.map((source): Fault => ({ family: 'cell', subject, tier: source.tier, source }))
    }),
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
