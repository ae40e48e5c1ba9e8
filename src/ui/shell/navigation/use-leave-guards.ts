import { useEffect, useRef } from 'react'
import { useBlocker } from 'react-router'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { leadsToOtherTab } from '#ui/shell/workspace/tab-history.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { answerCloseRequest } from './app-close.ts'
import { dirtyProjectTabSources } from './dirty-project-tabs.ts'
import { flushEntriesOfPage, requestNavigation, useUnsavedChangesStore } from './unsaved-changes-store.ts'

/** Asks before the router leaves a page with unfinished entries, and keeps it in the active tab. Mounted once, inside it. */
export function useNavigationGuard(): void {
  const isOtherTab = useRef(false)
  const blocker = useBlocker((navigation) => {
    isOtherTab.current = leadsToOtherTab(navigation)
    const { currentLocation, nextLocation } = navigation
    const leavesPage = currentLocation.pathname !== nextLocation.pathname
    return isOtherTab.current || (leavesPage && flushEntriesOfPage().length > 0)
  })
  useEffect(() => {
    if (blocker.state !== 'blocked') return
    if (isOtherTab.current) {
      blocker.reset()
      return
    }
    // Open editors commit at once, which React cannot draw during an effect.
    queueMicrotask(() => requestNavigation('router', blocker.proceed, blocker.reset))
  }, [blocker])
}

/** Keeps the window open until its user has decided about what is unsaved; mounted once. */
export function useCloseGuard(): void {
  useEffect(
    () =>
      requireHostBridge().onAppCloseRequested(({ requestId }) => {
        answerCloseRequest(requestId)
      }),
    [],
  )
  const hasUnsavedProjects = useWorkspaceStore(() => dirtyProjectTabSources().length > 0)
  const hasUnsavedEntries = useUnsavedChangesStore((state) => state.registeredSources.length > 0)
  const isUnsaved = hasUnsavedProjects || hasUnsavedEntries
  useEffect(() => {
    if (!isUnsaved) return
    const onBeforeUnload = (event: BeforeUnloadEvent) => {
      if (useUnsavedChangesStore.getState().appCloseUnloadPermit === null) event.preventDefault()
    }
    window.addEventListener('beforeunload', onBeforeUnload)
    return () => window.removeEventListener('beforeunload', onBeforeUnload)
  }, [isUnsaved])
}
