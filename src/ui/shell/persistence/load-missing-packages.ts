import { ProjectLock } from '#core/model/project/installation/project-lock.ts'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { hostFailure } from '#ui/shell/host-reply.ts'
import { readOperationTabState, updateTab } from '#ui/shell/workspace/workspace-store.ts'
import { readFetchMissingReply } from './load-reply.ts'
import { dependencyLoadFailuresOf, type ReloadOutcome, reloadProject } from './reload-project.ts'

/**
 * Asks the user for the folders of packages that the project lacks, and fetches those from the network. Edits and saves
 * go on meanwhile: the project is only read again when all is at hand.
 */
export async function loadMissingPackages(tabId: string): Promise<ReloadOutcome> {
  const tab = readOperationTabState(tabId)
  if (tab === null) return 'closed'
  const fetched = await fetchMissingPackages(tab.projectId)
  if (fetched === null) return 'failed'
  updateTab(tabId, ({ lockEntries }) => {
    const unknown = fetched.lockEntries.filter(({ packageId }) => !ProjectLock.entryOf(lockEntries, packageId))
    return unknown.length === 0 ? undefined : { lockEntries: [...lockEntries, ...unknown] }
  })
  const outcome = await reloadProject(tabId, { isAskedFor: true })
  const reasons = new Map(dependencyLoadFailuresOf(fetched.problems).map((failure) => [failure.packageId, failure]))
  updateTab(tabId, ({ dependencyLoadFailures }) => ({
    dependencyLoadFailures: dependencyLoadFailures.map((failure) => reasons.get(failure.packageId) ?? failure),
  }))
  return outcome
}

async function fetchMissingPackages(projectCapabilityId: string) {
  try {
    const fetched = readFetchMissingReply(await requireHostBridge().fetchMissingPackages({ projectCapabilityId }))
    if (fetched.kind === 'success') return fetched.value
    showError(fetched.error)
  } catch (thrown) {
    showError(hostFailure(thrown, 'project'))
  }
  return null
}
