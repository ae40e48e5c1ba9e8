/*
 * Installs a feature together with the features it needs, as one change to the project. A plan
 * lists what to install; each step takes the `Installed` value of the step before and returns a
 * new one, and a last step fetches dependencies for the result. `runAddition` receives only the
 * finished change or a failure, so a step that fails discards what earlier steps had gathered.
 * Being unable to fetch a dependency in that last step is the exception and becomes a warning.
 */
import { dependencyChangeOf } from '#core/editing/packages/dependency-change.ts'
import { fetchDependencyClosure } from '#core/editing/packages/dependency-closure.ts'
import type { Feature, FeatureIndex } from '#core/editing/packages/feature-catalog.ts'
import { planFeatureInstall } from '#core/editing/packages/feature-install-plan.ts'
import { toInstallPlanApplicationError } from '#core/editing/packages/install-refusals.ts'
import { installBundled } from '#core/editing/packages/local-install.ts'
import { changeRemotePackage } from '#core/editing/packages/remote-change.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { Project } from '#core/model/project/project.ts'
import { type Diagnostic, DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { shownFailure } from '#ui/shell/registry/dependency-change-result.ts'
import { loadPackages } from '#ui/shell/registry/package-load-reply.ts'
import type { Cancelled } from '#ui/shell/registry/registry-reply.ts'
import { type AdditionContext, type AdditionOptions, type AdditionOutcome, runAddition } from './run-addition.ts'
import type { TargetPackage } from './target-package.ts'

type FeatureAddition = {
  readonly features: FeatureIndex
  readonly featureId: PackageId
  readonly target: TargetPackage
}

type FeatureOptions = AdditionOptions & {
  /** Hears of each feature before it is installed. */
  readonly onFeature?: (featureId: PackageId) => void
}

/** Adds a feature behind those that it needs: all of them or none. */
export const addFeature = (
  { features, featureId, target }: FeatureAddition,
  { onFeature = () => {}, ...options }: FeatureOptions,
): Promise<AdditionOutcome> =>
  runAddition(target, options, async (context) => {
    const plan = planFeatureInstall(features.values(), [featureId])
    if (plan.kind === 'failure') return Result.failure(toInstallPlanApplicationError(plan.error))
    // Work starts from `context.project`, but the change returned at the end is measured against
    // `context.before`.
    let installed: Installed = { project: context.project, lockEntries: [], diagnostics: [] }
    for (const feature of plan.value) {
      // Looks at the project as it stands now, so a needed feature that an earlier step brought
      // along is skipped too. The requested feature is not skipped even if it is present; its
      // installer decides what happens then.
      if (feature.id !== featureId && installed.project.packages.has(feature.id)) continue
      onFeature(feature.id)
      // Awaited one by one, since each installation builds on the project that the last one
      // returned. Run side by side, they would lose each other's edits.
      const next = await installFeature(context, installed, feature)
      if (next.kind === 'failure') return next
      installed = next.value
    }
    // Runs once after the loop, so it covers the dependencies of all features just installed.
    const completed = await withFetchedDependencies(context, installed)
    if (completed.kind === 'failure') return completed
    const { project: after, lockEntries: recordedLockEntries, diagnostics } = completed.value
    const { before, lockEntries } = context
    return Result.success({
      installedPackageId: featureId,
      ...dependencyChangeOf({ before, after, lockEntries, recordedLockEntries, diagnostics }),
    })
  })

/**
 * What the steps so far have produced. `lockEntries` holds new pins only; those in the context are
 * known already and must not be reported as recorded by this addition.
 */
type Installed = {
  readonly project: Project
  /** Pins of what was fetched. */
  readonly lockEntries: readonly ProjectLockEntry[]
  readonly diagnostics: readonly Diagnostic[]
}

type Step = Promise<Result<Installed, DisplayError | Cancelled>>

async function installFeature(context: AdditionContext, before: Installed, { id, installSource }: Feature): Step {
  const { project } = before
  // The installers get the old pins and the new ones together, while the results below extend
  // `before.lockEntries` alone.
  const lockEntries = [...context.lockEntries, ...before.lockEntries]
  if (installSource.kind === 'remote') {
    const { source, versionRange } = installSource
    // `project` and `lockEntries` have to come after the spread, or the values of the context
    // would win and undo earlier steps.
    const changed = await changeRemotePackage({
      ...context,
      kind: 'add',
      project,
      lockEntries,
      packageId: id,
      source,
      versionRange,
    })
    if (changed.kind === 'failure') return shownFailure(changed.error)
    const { data, diagnostics } = changed.value
    return Result.success({
      project: data.project,
      lockEntries: [...before.lockEntries, data.lockEntry, ...data.dependencyLockEntries],
      diagnostics: [...before.diagnostics, ...diagnostics],
    })
  }
  const bundled = await installBundled({
    project,
    lockEntries,
    targetPackageId: context.targetPackageId,
    packageId: id,
    load: (featureId) =>
      loadPackages('loadBundledFeaturePackage', (bridge) => bridge.loadBundledFeaturePackage({ featureId })),
  })
  if (bundled.kind === 'success') {
    const { project: edited, loaded } = bundled.value
    // A bundled feature adds no pins, so those in `before` pass through unchanged.
    return Result.success({
      ...before,
      project: edited,
      diagnostics: [...before.diagnostics, ...loaded.warnings],
    })
  }
  // A refusal carries its cause in `error`, other reasons carry it in `failure`; callers see one
  // kind of failure for both.
  const { reason } = bundled.error
  return Result.failure(reason.kind === 'refused' ? reason.error : reason.failure)
}

/** A feature is of use without what cannot be fetched now; the project then lists that as missing. */
async function withFetchedDependencies({ before, registry, ...context }: AdditionContext, installed: Installed): Step {
  const { project } = installed
  const lockEntries = [...context.lockEntries, ...installed.lockEntries]
  const completed = await fetchDependencyClosure({ before, project, registry, lockEntries })
  if (completed.kind === 'success') {
    const { data, diagnostics } = completed.value
    return Result.success({
      project: data.project,
      lockEntries: [...installed.lockEntries, ...data.lockEntries],
      diagnostics: [...installed.diagnostics, ...diagnostics],
    })
  }
  const { error } = completed.error
  // Only this one code is tolerated. Any other failure, a cancelled request included, ends the
  // whole addition.
  if (error.kind !== 'validationError' || error.code !== NOT_FETCHED) return shownFailure(completed.error)
  const { dependencyPackageId, dependedBy } = { ...error.context }
  const warning: Diagnostic = {
    ...DiagnosticResult.warning(NOT_FETCHED, `The dependency "${dependencyPackageId}" could not be fetched`),
    messageKey: `validation:${NOT_FETCHED}`,
    metadata: { dependencyPackageId: `${dependencyPackageId}`, dependedBy: `${dependedBy}` },
  }
  // Returns `installed` as it was before the attempt, with the warning added, so no part of the
  // failed fetch gets into the project.
  return Result.success({ ...installed, diagnostics: [...installed.diagnostics, warning] })
}

/**
 * Serves as the code to recognise, the code of the warning and the end of its message key, so all
 * three change together.
 */
const NOT_FETCHED = 'packageInstall.dependencyNotFetched'
