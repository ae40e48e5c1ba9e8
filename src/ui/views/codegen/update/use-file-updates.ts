import { useCallback, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { FOLDER_REFUSALS, type LinkedUnityProject } from '#core/contract/unity-channels.ts'
import { showError, showWarning } from '#ui/kit/notices/toasts.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import type { FinishedRun, ProjectGeneration } from '#ui/shell/generation/project-generation.ts'
import { sendGeneratedFiles, type WrittenFilesReply } from '#ui/shell/generation/send-generated-files.ts'
import { useExclusiveAsync } from '#ui/shell/hooks/use-exclusive-async.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { hostFailure } from '#ui/shell/host-reply.ts'
import { markUnityUpdateCompleted } from '#ui/shell/simple/publication-store.ts'
import { revisionsToVerify } from '#ui/shell/simple/workflow-revisions.ts'
import { useCSharpGeneration } from '#ui/shell/start/csharp-generation-context.tsx'
import { usePageState } from '#ui/shell/workspace/page-state.ts'
import { readProjectToDeploy } from '#ui/views/deploy/flow/window-services.ts'

/** Where generated files go. */
type Destination =
  | { readonly kind: 'unityProject'; readonly choose: boolean }
  /** A folder that the user picks. */
  | { readonly kind: 'folder' }

/** What the last update or export has done. It stands until the next one. */
export type UpdateOutcome =
  /** The project lacks something, and whoever wrote its files would delete those of what is missing. */
  | { readonly kind: 'incomplete' }
  | { readonly kind: 'refused'; readonly run: FinishedRun }
  | {
      readonly kind: 'written'
      readonly destination: Destination
      readonly run: FinishedRun
      readonly reply: Exclude<WrittenFilesReply, { readonly kind: 'cancelled' }>
    }

export type FileUpdates = {
  /** What is being done; nothing while nothing runs. */
  readonly busy: string | null
  readonly outcome: UpdateOutcome | undefined
  /** Of the project; nothing until the host has told it. */
  readonly unityProject: LinkedUnityProject | undefined
  /** Into the Unity project, which is asked for where there is none. */
  readonly update: () => void
  /** Into another Unity project, which becomes that of the project. */
  readonly changeDestination: () => void
  readonly exportAll: () => void
  /** Writes once more to where it has failed. */
  readonly retry: () => void
}

type UpdateOptions = {
  /** Goes on in the Unity project once all files are there. */
  readonly onUpdated?: () => Promise<void>
}

export function useFileUpdates({ onUpdated }: UpdateOptions = {}): FileUpdates {
  const t = useTranslate()
  const { project: generation } = useCSharpGeneration()
  const { tabId, tab } = useProjectPage()
  const [outcome, setOutcome] = usePageState<UpdateOutcome | undefined>('codegen.update', undefined)
  const { unityProject, load } = useLinkedUnityProject(tab.projectId)
  const { busy, run } = useExclusiveAsync()
  const progress = useStore(generation.running, ({ value }) => value?.progress)
  const write = (destination: Destination) =>
    run('write', async (show) => {
      setOutcome(undefined)
      const { projectId, projectPath } = tab
      const done = await writeProject({ tabId, projectId, projectPath, generation, destination }, () => show('writing'))
      const isUpdated = destination.kind === 'unityProject' && done?.kind === 'written' && done.reply.kind === 'success'
      if (isUpdated) await onUpdated?.()
      setOutcome(done)
      await load()
    })
  const generating = progress === undefined ? t('pages:codegen.preparing') : t('pages:codegen.generating', progress)
  return {
    busy: busy === null ? null : busy === 'writing' ? t('pages:codegen.writing') : generating,
    outcome,
    unityProject,
    update: () => write({ kind: 'unityProject', choose: false }),
    changeDestination: () => write({ kind: 'unityProject', choose: true }),
    exportAll: () => write({ kind: 'folder' }),
    retry: () => write(retriedDestination(outcome)),
  }
}

/** A Unity project that was chosen and has refused all files is not that of the project yet. One that has moved is asked for. */
function retriedDestination(outcome: UpdateOutcome | undefined): Destination {
  if (outcome?.kind !== 'written') return { kind: 'unityProject', choose: false }
  const { destination, reply } = outcome
  if (destination.kind === 'unityProject' && reply.kind === 'refused' && FOLDER_REFUSALS.has(reply.refusal.kind)) {
    return { kind: 'unityProject', choose: true }
  }
  const isLinked = destination.kind === 'unityProject' && reply.kind !== 'refused'
  return isLinked ? { kind: 'unityProject', choose: false } : destination
}

type WriteRequest = {
  readonly tabId: string
  readonly projectId: string
  readonly projectPath: string
  readonly generation: ProjectGeneration
  readonly destination: Destination
}

/** Nothing when the user has turned back, or was told already what went wrong. */
async function writeProject(
  { tabId, projectId, projectPath, generation, destination }: WriteRequest,
  onWriting: () => void,
): Promise<UpdateOutcome | undefined> {
  try {
    const read = await readProjectToDeploy({ tabId })
    if (read === undefined) return undefined
    if (read.gaps.length > 0) return { kind: 'incomplete' }
    const run = await generation.start({ priority: true })
    if (run?.project !== read.project) {
      showWarning((t) => t('pages:codegen.edited'))
      return undefined
    }
    if (run.outcome.kind === 'failure') return { kind: 'refused', run }
    onWriting()
    const bridge = requireHostBridge()
    const { managedFiles } = run.outcome.artifacts
    const verificationRequest = await revisionsToVerify(run.project, managedFiles)
    const reply = await sendGeneratedFiles(managedFiles, {
      offer: (texts) => bridge.offerGeneratedTexts({ texts }),
      write: (files) =>
        destination.kind === 'folder'
          ? bridge.exportGeneratedFiles({ files })
          : bridge.updateUnityProjectWithGeneratedFiles({
              projectCapabilityId: projectId,
              files,
              options: { chooseDestination: destination.choose, verificationRequest },
            }),
    })
    if (destination.kind === 'unityProject' && reply.kind === 'success') {
      const revision = verificationRequest.unityArtifactRevision
      markUnityUpdateCompleted(projectPath, { revision, at: new Date().toISOString() })
    }
    return reply.kind === 'cancelled' ? undefined : { kind: 'written', destination, run, reply }
  } catch (thrown) {
    showError(hostFailure(thrown, 'export'))
    return undefined
  }
}

/** The answer to the last question counts. */
function useLinkedUnityProject(projectCapabilityId: string) {
  const [unityProject, setUnityProject] = useState<LinkedUnityProject>()
  const lastLoad = useRef(0)
  const load = useCallback(async () => {
    lastLoad.current += 1
    const own = lastLoad.current
    const linked = await requireHostBridge()
      .getLinkedUnityProject({ projectCapabilityId })
      .catch(() => undefined)
    if (own === lastLoad.current) setUnityProject(linked)
  }, [projectCapabilityId])
  useEffect(() => {
    void load()
    return () => {
      lastLoad.current += 1
    }
  }, [load])
  return { unityProject, load }
}
