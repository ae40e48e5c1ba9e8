/*
 * Judges the transforms of a package against a catalog and tells which of them cannot be
 * generated. For each transform the diagnostics and the gaps are collected separately, then merged
 * into one source that holds only what stands in the way; if nothing does, there is no source. All
 * diagnostics stay available by id, so findings that block nothing are not lost. The result is
 * cached by project structure, catalog and package id.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { VisibleTransform } from '#core/model/project/visible-transforms.ts'
import { collectTransformGaps, type TransformGap } from '#core/transforms/transform-checks/outputs/transform-gaps.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { collectActionTransformDiagnostics } from './transform-diagnostics.ts'
import type { TransformValidationIssue } from './transform-issues.ts'
import type { TransformValidationError } from './transform-validation-error.ts'
import { createTransformValidationContext } from './validation-context.ts'

/** Why nothing is generated or deployed with a transform. There is at least one issue or gap. */
export type ActionTransformCompilationSource = {
  readonly packageId: PackageId
  readonly transformId: ActionTransformId
  /**
   * Only findings that block or that mark the transform as unfinished; the full list is in
   * diagnosticsById.
   */
  readonly issues: readonly TransformValidationIssue[]
  /**
   * Leaves out a gap that one of the issues already tells.
   */
  readonly gaps: readonly TransformGap[]
}

/** Whether the transform is wrong; else it is only unfinished. */
export const isCompilationSourceErrorBlocking = ({ issues }: ActionTransformCompilationSource): boolean =>
  issues.some(({ blocking }) => blocking)

type PackageActionTransforms = {
  /**
   * Has an entry for each transform of the package, with an empty list where nothing was found.
   */
  readonly diagnosticsById: ReadonlyMap<ActionTransformId, readonly TransformValidationIssue[]>
  /**
   * A transform that is absent here has nothing in its way.
   */
  readonly generationBlockers: ReadonlyMap<ActionTransformId, ActionTransformCompilationSource>
}

const compiled = new WeakChainCache<PackageActionTransforms>()

/** Judges all transforms of a package. */
export const compilePackageActionTransforms = ({
  pkg,
  project,
  catalog,
}: {
  /**
   * Only its id goes into the cache key, so it must be the package that the project holds under
   * that id.
   */
  readonly pkg: Package
  readonly project: Project
  readonly catalog: Catalog
}): PackageActionTransforms =>
  cachedComputeWeakChain(compiled, [project.structure, catalog], pkg.id, () => {
    const context = createTransformValidationContext({ catalog, rootPkg: pkg, project })
    const judged = pkg.actionTransforms.toArray().map(({ id }) => {
      // Both collectors need the transform together with its package, which this lookup gives. It
      // cannot fail for a package's own id, so a failure is a broken invariant and not a finding
      // for the person who wrote the transform.
      const resolution = context.resolution.resolveCrossPackageRef(pkg.id, id)
      if (resolution.kind === 'failure') {
        return invariantViolation('Invariant violation: a package sees its own transforms')
      }
      const diagnostics = collectActionTransformDiagnostics(resolution.target, context)
      const gaps = collectTransformGaps(resolution.target, context)
      return { id, diagnostics, source: actionTransformCompilationSourceOf(resolution.target, diagnostics, gaps) }
    })
    return {
      diagnosticsById: new Map(judged.map(({ id, diagnostics }) => [id, diagnostics])),
      generationBlockers: new Map(judged.flatMap(({ id, source }) => (source === undefined ? [] : [[id, source]]))),
    }
  })

/** Nothing for a transform that can be generated, though some of its findings may be worth a look. */
function actionTransformCompilationSourceOf(
  { package: { id: packageId }, transform: { id: transformId } }: VisibleTransform,
  diagnostics: readonly TransformValidationIssue[],
  gaps: readonly TransformGap[],
): ActionTransformCompilationSource | undefined {
  // A fixed user, for example, is neither blocking nor unfinished: it stays in the diagnostics,
  // and the transform still counts as complete.
  const issues = diagnostics.filter(({ blocking, isUnfinished }) => blocking || isUnfinished === true)
  // If count is fixed to null in output 0, there is a staticValueMismatch and a
  // requiredFieldMissing for the same place, and the gap is dropped. The comparison uses the kept
  // issues only, so a gap never gives way to a finding that the source does not show.
  const untold = gaps.filter((gap) => !issues.some(({ error }) => isEmptyValueOf(error, gap)))
  return issues.length === 0 && untold.length === 0 ? undefined : { packageId, transformId, issues, gaps: untold }
}

/** Whether the error already says that the field was left empty. */
const isEmptyValueOf = ({ kind, where }: TransformValidationError, gap: TransformGap): boolean =>
  kind === 'staticValueMismatch' &&
  gap.kind === 'requiredFieldMissing' &&
  where.outputIndex === gap.outputIndex &&
  where.requestParameter === gap.requestParameter
