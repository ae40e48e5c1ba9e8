import type { Project } from '#core/model/project/project.ts'
import type { Forecast, Operation } from '#core/project-report/forecast.ts'
import type { GenerationFindings } from '#core/project-report/generation/generation-findings.ts'
import type { ProjectReport } from '#core/project-report/project-report.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { pageStateOf, usePageState } from '#ui/shell/workspace/page-state.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'

export type Failed = { readonly kind: 'failed' }

/** What was found in the packages of a project. */
export type DoneJudgement = { readonly kind: 'done'; readonly report: ProjectReport; readonly deployment: Forecast }

export type ProjectJudgement = DoneJudgement | Failed

/** What a run of the generator adds to that. */
export type CodeJudgement = { readonly of: ProjectJudgement } & (
  | {
      readonly kind: 'done'
      /** The same as without the run, unless something more is wrong. */
      readonly report: ProjectReport
      readonly generation: Forecast
      readonly findings: GenerationFindings
    }
  | Failed
)

/** All that was found in one revision. */
type Judged = {
  readonly load: readonly Diagnostic[]
  readonly judgement: ProjectJudgement
  readonly code: CodeJudgement | undefined
}

export const judgements = new WeakMap<Project, Judged>()

const LAST = 'project.judgement'
const LAST_CODE = 'project.judgement.code'

export const lastOf = (tabId: string) => pageStateOf<ProjectJudgement | undefined>(tabId, LAST, undefined)
export const lastCodeOf = (tabId: string) => pageStateOf<CodeJudgement | undefined>(tabId, LAST_CODE, undefined)

/** Saving makes a new list of the same problems. */
export function judgedBefore(project: Project, load: readonly Diagnostic[]): Judged | undefined {
  const judged = judgements.get(project)
  const isSame = judged?.load.length === load.length && load.every((problem, index) => problem === judged.load[index])
  return isSame ? judged : undefined
}

type LastJudgement = { readonly judgement: ProjectJudgement; readonly isCurrent: boolean }

/** Of the active tab. */
function useProjectJudgement(): LastJudgement | undefined {
  const [last] = usePageState<ProjectJudgement | undefined>(LAST, undefined)
  const isCurrent = useWorkspaceStore(({ tabs, activeTabId }) => {
    const tab = tabs.get(activeTabId ?? '')
    return (
      tab !== undefined &&
      tab._project !== null &&
      judgedBefore(tab._project, tab.folder.loadProblems)?.judgement === last
    )
  })
  return last && { judgement: last, isCurrent }
}

/** What the last run of the generator has shown; that of an earlier revision until a new one has ended. */
function useCodeJudgement(): { readonly code: CodeJudgement; readonly isCurrent: boolean } | undefined {
  const last = useProjectJudgement()
  const [code] = usePageState<CodeJudgement | undefined>(LAST_CODE, undefined)
  return code && { code, isCurrent: last?.isCurrent === true && code.of === last.judgement }
}

export type LastForecast = { readonly forecast: Forecast; readonly isCurrent: boolean }

/** What the button of the operation would say; nothing before that was found out for the first time. */
export function useForecast(operation: Operation): LastForecast | undefined {
  const last = useProjectJudgement()
  const ofCode = useCodeJudgement()
  if (operation === 'deploy') {
    return last?.judgement.kind === 'done'
      ? { forecast: last.judgement.deployment, isCurrent: last.isCurrent }
      : undefined
  }
  return ofCode?.code.kind === 'done' ? { forecast: ofCode.code.generation, isCurrent: ofCode.isCurrent } : undefined
}

export type LastReport = { readonly report: ProjectReport; readonly isCurrent: boolean }

/** How many errors the project has; nothing before they were counted for the first time. */
export function useProjectReport(): LastReport | undefined {
  const last = useProjectJudgement()
  const { code, isCurrent = false } = useCodeJudgement() ?? {}
  if (last?.judgement.kind !== 'done') return undefined
  if (code?.kind !== 'done') return { report: last.judgement.report, isCurrent: last.isCurrent }
  // What the generator has refused may still hold: the number waits for its next run.
  const hasMore = code.of.kind === 'done' && code.report !== code.of.report
  return isCurrent || hasMore
    ? { report: code.report, isCurrent }
    : { report: last.judgement.report, isCurrent: last.isCurrent }
}

/** What only the generator has found in the project. */
export function useGenerationFindings() {
  const { code, isCurrent = false } = useCodeJudgement() ?? {}
  return {
    findings: code?.kind === 'done' ? code.findings : NO_FINDINGS,
    isCurrent,
    hasFailed: code?.kind === 'failed',
  }
}

const NO_FINDINGS: GenerationFindings = new Map()

/** Whether the last check came to no end. */
export function useHasJudgingFailed(): boolean {
  const last = useProjectJudgement()
  const ofCode = useCodeJudgement()
  return last?.judgement.kind === 'failed' || ofCode?.code.kind === 'failed'
}
