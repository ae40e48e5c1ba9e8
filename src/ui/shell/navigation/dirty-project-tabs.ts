/*
 * Lists the open tabs whose project is unsaved, read from the workspace store at the time of the
 * call.
 */
import { TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import type { UnsavedProject } from './unsaved-changes-store.ts'

/** In the order of the tabs. */
export function dirtyProjectTabSources(): readonly UnsavedProject[] {
  const { tabs, tabOrder } = useWorkspaceStore.getState()
  return tabOrder.flatMap((tabId) => {
    const tab = tabs.get(tabId)
    // An id without a tab is skipped, like a saved tab.
    return tab === undefined || !TabSnapshot.isUnsaved(tab) ? [] : [{ tabId, name: tab.projectName }]
  })
}
