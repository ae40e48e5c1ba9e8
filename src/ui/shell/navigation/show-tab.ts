import { handleSwitchTab, handleSwitchToHome } from '#ui/shell/workspace/tab-moves.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { requestNavigation } from './unsaved-changes-store.ts'

type Navigate = Parameters<typeof handleSwitchTab>[1]

/** Makes a tab active. Asks first when entries on the page that is shown would be lost. */
export function showTab(tabId: string, navigate: Navigate): void {
  if (useWorkspaceStore.getState().activeTabId !== tabId) leavePage(() => handleSwitchTab(tabId, navigate))
}

/** Asks as `showTab` does. */
export const showStartPage = (navigate: Navigate): void => leavePage(() => handleSwitchToHome(navigate))

const leavePage = (proceed: () => void): void => requestNavigation('tabs', proceed, () => {})
