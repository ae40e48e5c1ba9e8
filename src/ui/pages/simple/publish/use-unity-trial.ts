import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { UnityVerification } from '#core/contract/unity-channels.ts'
import type { ShownGame } from '#ui/pages/simple/use-simple-game.ts'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useWorkflowRevisions } from '#ui/shell/simple/workflow-revisions.ts'
import { useCSharpGeneration } from '#ui/shell/start/csharp-generation-context.tsx'

/** What came of it when Unity tried the files. */
export type UnityTrial = { readonly kind: 'notYet' | 'passed' } | { readonly kind: 'failed'; readonly message: string }

type UnityTrials = { readonly built: UnityTrial; readonly played: UnityTrial }

const NOT_YET: UnityTrial = { kind: 'notYet' }
const PASSED: UnityTrial = { kind: 'passed' }
const NOTHING_TRIED: UnityTrials = { built: NOT_YET, played: NOT_YET }

/** What Unity has tried counts as long as neither its files nor the published data would be others now. */
export function useUnityTrial({ judged, isCurrent, updates }: ShownGame): UnityTrials {
  const { tabId, tab } = useProjectPage()
  const { project: generation } = useCSharpGeneration()
  const run = useStore(generation.last(tabId), ({ value }) => value)
  const { kvxPublication, unityPublication } = useWorkflowRevisions(judged && { judged, isCurrent }, run)
  const record = useVerification(tab.projectId, updates.unityProject)
  const isPresent =
    record !== null &&
    record.unityArtifactRevision === unityPublication &&
    record.deploymentArtifactRevision === kvxPublication
  return isPresent ? trialsOf(record) : NOTHING_TRIED
}

function trialsOf(record: UnityVerification): UnityTrials {
  switch (record.phase) {
    case 'completed':
      return { built: PASSED, played: PASSED }
    case 'awaitingPlayMode':
    case 'runningPlayMode':
      return { built: PASSED, played: NOT_YET }
    case 'failed': {
      const failed: UnityTrial = { kind: 'failed', message: record.message }
      return record.failedStage === 'compile' ? { built: failed, played: NOT_YET } : { built: PASSED, played: failed }
    }
    default:
      return NOTHING_TRIED
  }
}

/** Whoever comes back from Unity sees what it has found meanwhile. */
function useVerification(projectCapabilityId: string, unityProject: unknown): UnityVerification | null {
  const [record, setRecord] = useState<UnityVerification | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another Unity project has another record
  useEffect(() => {
    let isWanted = true
    const read = () =>
      void requireHostBridge()
        .getUnityVerificationReceipt({ projectCapabilityId })
        .catch(() => null)
        .then((found) => isWanted && setRecord(found))
    read()
    window.addEventListener('focus', read)
    return () => {
      isWanted = false
      window.removeEventListener('focus', read)
    }
  }, [projectCapabilityId, unityProject])
  return record
}
