import type { HostEvents } from '#core/contract/host-events.ts'
import { showSuccess } from '#ui/kit/notices/toasts.tsx'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { TranslatedText } from '#ui/shell/i18n/translated-text.tsx'
import { asyncCommandsSettled } from '#ui/shell/workspace/async-project-command.ts'
import { TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'
import {
  noteForeignChanges,
  readOperationTabState,
  updateTab,
  useWorkspaceStore,
} from '#ui/shell/workspace/workspace-store.ts'
import { diskOperationsSettled } from './disk-operations.ts'
import { presentHiddenChanges } from './hidden-changes.ts'
import { checkFolder, type ReloadOutcome, reloadProject } from './reload-project.ts'

let isListening = false

/** From now on the window takes in what others change in the project's folder, or tells of it. False when it cannot. */
export async function watchProject(projectCapabilityId: string): Promise<boolean> {
  listenForChanges()
  try {
    await requireHostBridge().watchProjectChanges({ projectCapabilityId })
    return true
  } catch (reason) {
    // A save still notices such changes.
    console.warn('The project folder is not watched:', reason)
    return false
  }
}

/** Once, for the window's whole life: what nobody listens to would be kept for the next listener. */
function listenForChanges(): void {
  if (isListening) return
  isListening = true
  requireHostBridge().onProjectChanged(respondToForeignChange)
  useWorkspaceStore.subscribe(({ tabs }, { tabs: before }) => {
    if (tabs === before) return
    for (const [tabId, { projectId }] of before) if (tabs.get(tabId)?.projectId !== projectId) unwatchProject(projectId)
  })
}

async function unwatchProject(projectCapabilityId: string): Promise<void> {
  try {
    await requireHostBridge().unwatchProjectChanges({ projectCapabilityId })
  } catch (reason) {
    console.warn('The project folder is still watched:', reason)
  }
}

async function respondToForeignChange({
  projectCapabilityId: projectId,
  isKnown = false,
  isGone = false,
}: HostEvents['projectChanged']): Promise<void> {
  const [tabId] = [...useWorkspaceStore.getState().tabs].find(([, tab]) => tab.projectId === projectId) ?? []
  if (tabId === undefined) return
  await asyncCommandsSettled(tabId)
  await diskOperationsSettled(projectId)
  const tab = readOperationTabState(tabId)
  if (tab === null) return
  updateTab(tabId, ({ folder }) =>
    isGone === (folder.isGone ?? false) ? undefined : { folder: { ...folder, isGone } },
  )
  const isUnsaved = TabSnapshot.isUnsaved(tab)
  const { failedRead, foreignChanges } = tab.folder
  const isNothingNew = isKnown && foreignChanges !== 'unguarded'
  // Nothing should move under the hands of somebody who is at work, unless they have asked for it.
  if ((isUnsaved || isNothingNew) && failedRead === null) noteForeignChanges(tabId, { isKnown })
  else if (isUnsaved && !failedRead?.isAskedFor) await checkFolder(tabId)
  else tellOfReload(tabId, await reloadProject(tabId, { isAskedFor: isUnsaved }))
}

/** What the project's line does not say. */
export function tellOfReload(tabId: string, outcome: ReloadOutcome): void {
  const tab = readOperationTabState(tabId)
  if (tab === null || outcome !== 'updated') return
  const { projectName: name } = tab
  // The project's line names what is hidden; "updated" would tell the opposite.
  if (presentHiddenChanges(tab).length > 0) return
  // A pull may come in several steps.
  showSuccess(<TranslatedText textKey="pages:hooks.project.updatedFromDisk" name={name} />, {
    id: `updated-${tabId}`,
  })
}
