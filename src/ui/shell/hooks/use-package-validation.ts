import { useEffect, useMemo } from 'react'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { stillPlaced } from '#core/project-report/generation/failure-places.ts'
import { packageReport } from '#core/project-report/package-report.ts'
import { lastingFaults } from '#core/validation/packages/lasting-faults.ts'
import { type PackageValidationDetails, withMoreFaults } from '#core/validation/packages/package-details.ts'
import { preparePackageReport } from '#core/validation/packages/prepare-details.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { Steps } from '#core/values/steps.ts'
import { runTurn, UNFINISHED } from '#ui/shell/compute-queue/sequential-compute.ts'
import { useScheduledProjectPackageComputed } from '#ui/shell/compute-queue/use-scheduled-computation.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { pageStateOf, usePageState } from '#ui/shell/workspace/page-state.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { useGenerationFindings } from './project-judgement.ts'
import { useProjectPage } from './use-project-page.ts'

type PackageValidation = {
  /** Those of the last revision that was judged, so that no mark blinks while somebody types. */
  readonly details: PackageValidationDetails
  readonly isCurrent: boolean
  /** The same for what only a deployment finds, which takes longer. */
  readonly isDeploymentCurrent: boolean
  /** And for what only the generator of the game's code finds. */
  readonly isGenerationCurrent: boolean
}

type Judgement = { readonly kind: 'done'; readonly details: PackageValidationDetails } | { readonly kind: 'failed' }

const judgements = new WeakMap<Project, Map<PackageId, Judgement>>()
/** With what only a deployment finds. */
const deployedJudgements = new WeakMap<Project, Map<PackageId, Judgement>>()

const QUIET_PERIOD_MS = 150
/** To build all master data takes longer than a frame, so that it waits until nobody types. */
export const QUIET_DEPLOYMENT_MS = 1000

type ValidationOptions = {
  /** For the package that is shown. */
  readonly priority?: boolean
}

/** What is wrong in a package of the open project; nothing before it was judged for the first time. */
export const usePackageValidation = (
  packageId: PackageId,
  options: ValidationOptions = {},
): PackageValidation | undefined => useValidationAttempt(packageId, options).validation

/** The same, for who can also say that a check has failed. A fault in one keeps nobody from the package itself. */
export function useValidationAttempt(packageId: PackageId, { priority = false }: ValidationOptions = {}) {
  const { project } = useProjectPage()
  const [, setAttempt] = usePageState(`validation.attempt.${packageId}`, 0)
  const computation = useScheduledProjectPackageComputed(packageId, judge, {
    peek: judgementOf,
    quietPeriodMs: QUIET_PERIOD_MS,
    priority,
  })
  const deployed = useDeployedJudgement(packageId)
  const [judgement] = [deployed, computation].flatMap((found) => (found?.status === 'done' ? [found.value] : []))
  const { details: found, isCurrent } = useLastDetails(packageId, judgement)
  const isDeploymentCurrent = deployed?.status === 'done'
  const { findings, isCurrent: isGenerationCurrent } = useGenerationFindings()
  const ofCode = findings.get(packageId)
  return {
    validation: useMemo(
      () =>
        found && {
          details: withMoreFaults(found, ofCode && stillPlaced(ofCode, project)),
          isCurrent,
          isDeploymentCurrent,
          isGenerationCurrent,
        },
      [found, ofCode, project, isCurrent, isDeploymentCurrent, isGenerationCurrent],
    ),
    hasFailed: judgement?.kind === 'failed',
    tryAgain() {
      judgements.get(project)?.delete(packageId)
      deployedJudgements.get(project)?.delete(packageId)
      setAttempt((attempt) => attempt + 1)
    },
  }
}

/** For pages that judge their own part after each edit: what a package was told last with what only a build finds. */
export function useDeployedReport(packageId: PackageId) {
  const deployed = useDeployedJudgement(packageId)
  const { details: report, isCurrent } = useLastDetails(
    packageId,
    deployed?.status === 'done' ? deployed.value : undefined,
  )
  return { report, isCurrent }
}

const useDeployedJudgement = (packageId: PackageId) =>
  useScheduledProjectPackageComputed(packageId, judgeDeployedInTurns, {
    peek: deployedJudgementOf,
    quietPeriodMs: QUIET_DEPLOYMENT_MS,
  })

/** What the package was told last stays until a new judgement is done. */
function useLastDetails(packageId: PackageId, judgement: Judgement | undefined) {
  const { tabId } = useProjectPage()
  const details = judgement?.kind === 'done' ? judgement.details : undefined
  const last = lastDetailsOf(tabId, packageId)
  useEffect(() => {
    if (details !== undefined) last.setState({ value: details })
  }, [details, last])
  return { details: details ?? last.getState().value, isCurrent: details !== undefined }
}

const lastDetailsOf = (tabId: string | null, packageId: PackageId) =>
  pageStateOf<PackageValidationDetails | undefined>(tabId, `validation.last.${packageId}`, undefined)

const judgementOf = (project: Project, { id }: Package): Judgement | undefined => judgements.get(project)?.get(id)

const deployedJudgementOf = (project: Project, { id }: Package): Judgement | undefined =>
  deployedJudgements.get(project)?.get(id)

/** In which revision of its package each was found. */
const judgedPackages = new WeakMap<PackageValidationDetails, Package>()

/** What only a deployment finds stays as it was last found, as far as it may still hold. */
const judge = (project: Project, pkg: Package): Judgement =>
  cachedComputeTwoLevel(judgements, project, pkg.id, () => {
    const last = lastDetailsOf(useWorkspaceStore.getState().activeTabId, pkg.id).getState().value
    const before = last && judgedPackages.get(last)
    const ofDeployment = before === undefined ? [] : lastingFaults(last?.ofDeployment ?? [], before, pkg)
    return attemptJudgement(project, pkg, { ofDeployment })
  })

export const judgeDeployed = (project: Project, pkg: Package): Judgement =>
  cachedComputeTwoLevel(deployedJudgements, project, pkg.id, () => attemptJudgement(project, pkg))

/** Continued by whoever asks: the page of a package and the judgement of the whole project ask at the same time. */
const begunJudgements = new WeakMap<Project, Map<PackageId, Steps<Judgement>>>()

/** The same with pauses, in which the window can draw. */
export function* judgeDeployedInSteps(project: Project, pkg: Package): Steps<Judgement> {
  for (;;) {
    const known = deployedJudgementOf(project, pkg)
    if (known !== undefined) return known
    const step = cachedComputeTwoLevel(begunJudgements, project, pkg.id, () => judgingSteps(project, pkg)).next()
    if (step.done) begunJudgements.get(project)?.delete(pkg.id)
    else yield
  }
}

/** The same in a task that is called again until it is done. */
export const judgeDeployedInTurns = (project: Project, pkg: Package): unknown =>
  runTurn(judgeDeployedInSteps(project, pkg)).done ? undefined : UNFINISHED

function* judgingSteps(project: Project, pkg: Package): Steps<Judgement> {
  try {
    yield* preparePackageReport({ pkg, project, catalog: useCatalogStore.getState().catalog })
  } catch {
    // Told below, where it fails once more.
  }
  yield
  return judgeDeployed(project, pkg)
}

/** So that what could not be judged is judged anew. */
export function forgetJudgements(project: Project): void {
  judgements.delete(project)
  deployedJudgements.delete(project)
}

function attemptJudgement(
  project: Project,
  pkg: Package,
  earlier?: Pick<PackageValidationDetails, 'ofDeployment'>,
): Judgement {
  try {
    const { catalog } = useCatalogStore.getState()
    const details = packageReport({ pkg, project, catalog, earlier })
    judgedPackages.set(details, pkg)
    return { kind: 'done', details }
  } catch (error) {
    console.error(`The package ${pkg.id} could not be judged:`, error)
    return { kind: 'failed' }
  }
}
