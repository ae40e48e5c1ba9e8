import type { Catalog } from '#core/catalog/catalog.ts'
import { refusedTransformsOf } from '#core/deploy/template/preparation/run-transforms.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ValidationTier } from '#core/rows/checks/cell-causes.ts'
import { compilePackageActionTransforms } from '#core/transforms/transform-checks/transform-compilation.ts'
import type { TransformValidationIssue } from '#core/transforms/transform-checks/transform-issues.ts'
import { type CheckedPackage, type Fault, NO_FAULTS } from '#core/validation/packages/findings.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'

const faultsOfPackages = new WeakChainCache<readonly Fault[]>()

/** What is wrong with the transforms of a package, and what is still missing in them. */
export function transformFaults({ bound: { pkg, project }, catalog }: CheckedPackage): readonly Fault[] {
  if (pkg.actionTransforms.isEmpty) return NO_FAULTS
  return cachedComputeWeakChain(faultsOfPackages, [project.structure, catalog], pkg.id, () => {
    const { diagnosticsById, generationBlockers } = compilePackageActionTransforms({ pkg, project, catalog })
    const refused = transformsRefusedByMasterData(project, catalog)
    return pkg.actionTransforms.toArray().flatMap(({ id }): readonly Fault[] => {
      const subject = { kind: 'actionTransform', packageId: pkg.id, actionTransformId: id } as const
      // Master data that runs an unfinished transform is not sent.
      const unfinished: ValidationTier = refused.has(`${pkg.id}/${id}`) ? 'error' : 'warning'
      return [
        ...(diagnosticsById.get(id) ?? []).filter(isUntold).map((issue): Fault => {
          const tier = issue.blocking ? 'error' : issue.isUnfinished ? unfinished : 'warning'
          return { family: 'actionTransform', subject, tier, source: { kind: 'issue', issue } }
        }),
        ...(generationBlockers.get(id)?.gaps ?? []).map(
          (gap): Fault => ({ family: 'actionTransform', subject, tier: unfinished, source: { kind: 'gap', gap } }),
        ),
      ]
    })
  })
}

/** A choice that does not exist is told with all other values that lead nowhere. */
const isUntold = ({ error }: TransformValidationIssue): boolean =>
  error.kind !== 'structural' ||
  error.error.code !== 'conditionValueMismatch' ||
  error.error.issue.reason !== 'notEnumValue'

const refusedOfProjects = new WeakChainCache<ReadonlySet<string>>()

/** Of all packages, as `package/transform`. */
const transformsRefusedByMasterData = (project: Project, catalog: Catalog): ReadonlySet<string> =>
  cachedComputeWeakChain(
    refusedOfProjects,
    [project.structure, catalog],
    '',
    () =>
      new Set(
        Array.from(project).flatMap((pkg) =>
          refusedTransformsOf({ project, catalog, pkg }).map(
            ({ packageId, transformId }) => `${packageId}/${transformId}`,
          ),
        ),
      ),
  )
