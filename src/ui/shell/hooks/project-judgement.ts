import { useEffect } from 'react'
import { prepareDeployTemplatePreview } from '#core/deploy/template/preparation/template-preview.ts'
import type { Project } from '#core/model/project/project.ts'
import { type Forecast, forecastOf, type Operation } from '#core/project-report/forecast.ts'
import type { ReportedProject } from '#core/project-report/project-faults.ts'
import { type ProjectReport, reportOfCounts } from '#core/project-report/project-report.ts'
import { deployFaults } from '#core/validation/deployment/deploy-faults.ts'
import type { PackageValidationCounts } from '#core/validation/packages/validation-counts.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { scheduleSequentialCompute } from '#ui/shell/compute-queue/sequential-compute.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { pageStateOf, usePageState } from '#ui/shell/workspace/page-state.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { forgetJudgements, judgeDeployed } from './use-package-validation.ts'

/** What was found in a whole project. */
export type ProjectJudgement =
  | { readonly kind: 'done'; readonly report: ProjectReport; readonly deployment: Forecast | undefined }
  | { readonly kind: 'failed' }

type Judged = { readonly load: readonly Diagnostic[]; readonly judgement: ProjectJudgement }

const judgements = new WeakMap<Project, Judged>()

/** So long nobody may have typed. */
const QUIET_PERIOD_MS = 1000

const FAILED: ProjectJudgement = { kind: 'failed' }

/**
 * Judges the project of the active tab whenever it has changed, one package a task. Stands once in the window: what the
 * hooks below give is found here.
 */
export function useProjectJudging(): void {
  const tabId = useWorkspaceStore(({ activeTabId }) => activeTabId)
  const project = useWorkspaceStore(({ tabs, activeTabId }) => tabs.get(activeTabId ?? '')?._project ?? undefined)
  const load = useWorkspaceStore(({ tabs, activeTabId }) => tabs.get(activeTabId ?? '')?.folder.loadProblems)
  const [attempt] = usePageState(ATTEMPT, 0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever tries again wants the same to be judged anew
  useEffect(() => {
    if (tabId === null || project === undefined || load === undefined) return
    const tell = (judgement: ProjectJudgement): void => {
      judgements.set(project, { load, judgement })
      pageStateOf<ProjectJudgement | undefined>(tabId, LAST, undefined).setState({ value: judgement })
    }
    const known = judgementOf(project, load)
    if (known !== undefined) return tell(known)
    const { catalog } = useCatalogStore.getState()
    const steps = judgingSteps({ project, catalog, load })
    let scheduled: ReturnType<typeof scheduleSequentialCompute> | undefined
    const goOn = (): void => {
      try {
        const step = steps.next()
        if (step.done) tell(step.value)
        else scheduled = scheduleSequentialCompute(goOn)
      } catch (error) {
        console.error('The project could not be judged:', error)
        tell(FAILED)
      }
    }
    const timer = setTimeout(() => {
      scheduled = scheduleSequentialCompute(goOn)
    }, QUIET_PERIOD_MS)
    return () => {
      clearTimeout(timer)
      scheduled?.cancel()
    }
  }, [tabId, project, load, attempt])
}

const LAST = 'project.judgement'
const ATTEMPT = 'project.judgement.attempt'

/** The pages ask for the same judgements of packages, and templates are there when somebody deploys. */
function* judgingSteps(reported: ReportedProject): Generator<undefined, ProjectJudgement> {
  const { project, catalog } = reported
  const counts = new Map<PackageId, PackageValidationCounts>()
  for (const pkg of project) {
    const judgement = judgeDeployed(project, pkg)
    if (judgement.kind === 'failed') return FAILED
    counts.set(pkg.id, judgement.details.counts)
    yield
    const built = { project, catalog, pkg }
    deployFaults(prepareDeployTemplatePreview(built).sendPreparation, built)
    yield
  }
  return {
    kind: 'done',
    report: reportOfCounts(counts, reported),
    deployment: forecastOf({ ...reported, operation: 'deploy' }),
  }
}

/** Saving makes a new list of the same problems. */
function judgementOf(project: Project, load: readonly Diagnostic[]): ProjectJudgement | undefined {
  const judged = judgements.get(project)
  const isSame = judged?.load.length === load.length && load.every((problem, index) => problem === judged.load[index])
  return isSame ? judged?.judgement : undefined
}

type LastJudgement = { readonly judgement: ProjectJudgement; readonly isCurrent: boolean }

/** Of the active tab. */
function useProjectJudgement(): LastJudgement | undefined {
  const [last] = usePageState<ProjectJudgement | undefined>(LAST, undefined)
  const isCurrent = useWorkspaceStore(({ tabs, activeTabId }) => {
    const tab = tabs.get(activeTabId ?? '')
    return tab !== undefined && tab._project !== null && judgementOf(tab._project, tab.folder.loadProblems) === last
  })
  return last && { judgement: last, isCurrent }
}

export type LastForecast = { readonly forecast: Forecast; readonly isCurrent: boolean }

/** What the button of the operation would say; nothing before that was found out for the first time. */
export function useForecast(operation: Operation): LastForecast | undefined {
  const last = useProjectJudgement()
  if (operation !== 'deploy' || last?.judgement.kind !== 'done') return undefined
  const { deployment: forecast } = last.judgement
  return forecast && { forecast, isCurrent: last.isCurrent }
}

export type LastReport = { readonly report: ProjectReport; readonly isCurrent: boolean }

/** How many errors the project has; nothing before they were counted for the first time. */
export function useProjectReport(): LastReport | undefined {
  const last = useProjectJudgement()
  return last?.judgement.kind === 'done' ? { report: last.judgement.report, isCurrent: last.isCurrent } : undefined
}

/** Whether the last check came to no end. */
export const useHasJudgingFailed = (): boolean => useProjectJudgement()?.judgement.kind === 'failed'

/** Checks the project of the active tab once more. */
export function judgeAgain(): void {
  const { tabs, activeTabId } = useWorkspaceStore.getState()
  const project = tabs.get(activeTabId ?? '')?._project
  if (!project) return
  judgements.delete(project)
  forgetJudgements(project)
  pageStateOf(activeTabId, ATTEMPT, 0).setState(({ value }) => ({ value: value + 1 }))
}
