import { useEffect, useMemo, useReducer } from 'react'
import type { ManagedFile } from '#codegen/emit/run/generation-outcome.ts'
import type { VerificationRequest } from '#core/contract/unity-channels.ts'
import { prepareDeployProject } from '#core/deploy/template/preparation/project-preparation.ts'
import { prepareDeployTemplatePreview } from '#core/deploy/template/preparation/template-preview.ts'
import { deployedRevisions, type JudgedGame, judgeGame } from '#core/editing/simple-mode/simple-game.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ProjectReport } from '#core/project-report/project-report.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { textHash } from '#core/values/names/text-hash.ts'
import { useScheduledComputation } from '#ui/shell/compute-queue/use-scheduled-computation.ts'
import type { FinishedRun } from '#ui/shell/generation/project-generation.ts'
import { generatedFileHash } from '#ui/shell/generation/send-generated-files.ts'
import { useProjectReport } from '#ui/shell/hooks/project-judgement.ts'
import { judgeDeployed } from '#ui/shell/hooks/use-package-validation.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { inSlices } from '#ui/shell/in-slices.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { pageStateOf } from '#ui/shell/workspace/page-state.ts'

type Question = {
  readonly project: Project
  readonly load: readonly Diagnostic[]
  readonly report: ProjectReport
}

/** By what was found in the project, since a project can be judged once more. */
const judgedGames = new WeakMap<ProjectReport, JudgedGame>()

/** Of a package whose check has failed, which the window tells. */
const UNJUDGED = { subjects: [], findingsOf: () => [] } as const

const judge = ({ project, load, report }: Question): JudgedGame =>
  cachedCompute(judgedGames, report, () => {
    const { catalog } = useCatalogStore.getState()
    return judgeGame({
      project,
      catalog,
      load,
      reportOf(pkg) {
        const judgement = judgeDeployed(project, pkg)
        return judgement.kind === 'done' ? judgement.details : UNJUDGED
      },
    })
  })

const peek = ({ report }: Question): JudgedGame | undefined => judgedGames.get(report)

type ShownJudgement = { readonly judged: JudgedGame; readonly isCurrent: boolean }

/**
 * What simple mode reads of the open project: that of the last revision which was judged as a whole, since nobody waits
 * for this while typing. Nothing before the first.
 */
export function useJudgedGame(): ShownJudgement | undefined {
  const { tabId, tab, project } = useProjectPage()
  const { loadProblems: load } = tab.folder
  const last = useProjectReport()
  const report = last?.isCurrent === true ? last.report : undefined
  const question = useMemo(() => report && { project, load, report }, [project, load, report])
  const computation = useScheduledComputation(question, judge, { peek })
  const judged = computation?.status === 'done' ? computation.value : undefined
  const before = pageStateOf<JudgedGame | undefined>(tabId, 'simple.judged', undefined)
  useEffect(() => {
    if (judged !== undefined) before.setState({ value: judged })
  }, [judged, before])
  const shown = judged ?? before.getState().value
  const isCurrent = judged !== undefined
  return useMemo(() => shown && { judged: shown, isCurrent }, [shown, isCurrent])
}

/** Of all packages together, by which Unity tells what it has tried. */
const deploymentRevision = (revisions: ReadonlyMap<PackageId, string>): string =>
  textHash(
    Array.from(revisions, ([id, revision]) => `${id} ${revision}`)
      .toSorted()
      .join('\n'),
  )

const unityRevisions = new WeakMap<readonly ManagedFile[], string>()

/** Of all that is written into a Unity project. */
async function unityRevisionOf(files: readonly ManagedFile[]): Promise<string> {
  const known = unityRevisions.get(files)
  if (known !== undefined) return known
  function* lines(): Generator<undefined, readonly string[], undefined> {
    const found: string[] = []
    for (const { fileName, guid, file } of files) {
      found.push(`${fileName} ${guid} ${generatedFileHash(file)}`)
      yield
    }
    return found
  }
  const revision = textHash((await inSlices(lines())).toSorted().join('\n'))
  unityRevisions.set(files, revision)
  return revision
}

/** What the Unity project is to try: by these it tells later whether that is still what the project has. */
export async function revisionsToVerify(project: Project, files: readonly ManagedFile[]): Promise<VerificationRequest> {
  const { catalog } = useCatalogStore.getState()
  function* prepare(): Generator<undefined, ReadonlyMap<PackageId, string>, undefined> {
    for (const pkg of project) {
      prepareDeployTemplatePreview({ project, catalog, pkg })
      yield
    }
    return deployedRevisions(prepareDeployProject(project, catalog).entries)
  }
  return {
    unityArtifactRevision: await unityRevisionOf(files),
    deploymentArtifactRevision: deploymentRevision(await inSlices(prepare())),
  }
}

type WorkflowRevisions = {
  /** Of what a deployment would send. */
  readonly kvxPublication: string | undefined
  /** Of what would be written into the Unity project, once the generator has made it. */
  readonly unityPublication: string | undefined
}

/** What the project would publish now; nothing as long as it is being worked out. */
export function useWorkflowRevisions(
  judgement: ShownJudgement | undefined,
  run: FinishedRun | undefined,
): WorkflowRevisions {
  const { project } = useProjectPage()
  const [, drawAgain] = useReducer((count: number) => count + 1, 0)
  const files =
    run?.project === project && run.outcome.kind === 'success' ? run.outcome.artifacts.managedFiles : undefined
  useEffect(() => {
    let isWanted = true
    if (files === undefined || unityRevisions.has(files)) return
    void unityRevisionOf(files).then(() => isWanted && drawAgain())
    return () => {
      isWanted = false
    }
  }, [files])
  const revisions = judgement?.isCurrent === true ? judgement.judged.revisions : undefined
  return {
    kvxPublication: useMemo(() => revisions && deploymentRevision(revisions), [revisions]),
    unityPublication: files && unityRevisions.get(files),
  }
}
