import { handleSwitchTab } from '#ui/shell/workspace/tab-moves.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { requestNavigation } from './unsaved-changes-store.ts'

/** Makes a tab active. Asks first when entries on the page that is shown would be lost. */
export function showTab(tabId: string, navigate: Parameters<typeof handleSwitchTab>[1]): void {
  if (useWorkspaceStore.getState().activeTabId === tabId) return
  requestNavigation(
    'tabs',
    () => handleSwitchTab(tabId, navigate),
    () => {},
  )
}
