/** Errors in what classes are made of: without a word the game would lack what they are about. */
import { withoutConsequences } from '#core/validation/packages/consequences.ts'
import { type CheckedPackage, type Fault, NO_FAULTS, type PackageCheck } from '#core/validation/packages/findings.ts'
import { packageFaults } from '#core/validation/packages/package-checks.ts'
import { resourceTreeFaults } from '#core/validation/resources/resource-tree-checks.ts'
import { userDataFaults } from '#core/validation/resources/user-data-checks.ts'
import { transformFaults } from '#core/validation/transforms/transform-checks.ts'
import { assetTypeFaults } from '#core/validation/types/asset-checks.ts'
import { typeFaults } from '#core/validation/types/type-checks.ts'
import { componentFaults } from '#core/validation/ui-components/component-faults.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'

/** None of them looks at rows. */
const CHECKS: readonly PackageCheck[] = [
  packageFaults,
  typeFaults,
  resourceTreeFaults,
  userDataFaults,
  transformFaults,
  componentFaults,
  assetTypeFaults,
]

const errorsOfPackages = new WeakChainCache<readonly Fault[]>()

/** The same list as long as no definition of the project changes. */
export const definitionErrors = (checked: CheckedPackage): readonly Fault[] => {
  const { bound, catalog } = checked
  return cachedComputeWeakChain(errorsOfPackages, [bound.project.structure, catalog], bound.pkg.id, () => {
    const faults = withoutConsequences(
      CHECKS.flatMap((check) => check(checked)),
      bound,
    )
    const errors = faults.filter((fault) => fault.tier === 'error' && isInClasses(fault))
    return errors.length === 0 ? NO_FAULTS : errors
  })
}

/** Whether classes are made of what the fault is about. Master data only has values for them. */
export function isInClasses({ family, subject, source }: Fault): boolean {
  switch (family) {
    case 'typeIssue':
    case 'typeDefinition':
    case 'userData':
    case 'actionTransform':
    case 'uiComponent':
      return true
    case 'resourceTree':
      return subject.kind === 'userDataResource'
    case 'package':
      if (source.kind === 'typeGone') return source.isInClasses
      return ['dependencyNotInProject', 'dependencyNotDeclared', 'fileNameMissing'].includes(source.kind)
    default:
      return false
  }
}
