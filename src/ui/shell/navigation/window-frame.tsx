/*
 * Draws the frame around the routed page and connects tabs, buttons, keys and menu to the
 * workspace. Tab moves are built once and shared by the frame's buttons and the commands, so both
 * ask the same questions before work is lost. Tab state comes from the workspace store, while
 * drafts come from the unsaved-changes store and count towards the active tab.
 */
import { useEffect, useMemo } from 'react'
import { Outlet, useLocation, useNavigate } from 'react-router'
import { isSimpleModeRoute } from '#core/contract/simple-routes.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useProjectLine } from '#ui/shell/persistence/disk-changes-notice.ts'
import { diskOperationsSettled } from '#ui/shell/persistence/disk-operations.ts'
import { NoticeDialogs } from '#ui/shell/persistence/notice-dialogs.tsx'
import { useLostPlaces } from '#ui/shell/persistence/use-lost-places.ts'
import { useProjectLifecycle } from '#ui/shell/persistence/use-project-lifecycle.ts'
import { handleCloseTab } from '#ui/shell/workspace/tab-moves.ts'
import { TabSnapshot } from '#ui/shell/workspace/tab-snapshot.ts'
import { useRouteArrival } from '#ui/shell/workspace/use-route-arrival.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { dirtyProjectTabSources } from './dirty-project-tabs.ts'
import { focusPage } from './focus-page.ts'
import { offerFrameCommands, runFrameCommand } from './frame-commands.ts'
import { JudgeEntrance } from './judge-entrance.tsx'
import { buildAdvancedNavItems, buildSimpleNavItems } from './nav-items.ts'
import { ProjectFrame } from './project-frame.tsx'
import type { SaveState } from './save-button.tsx'
import { showStartPage, showTab } from './show-tab.ts'
import { useShownVerdict } from './shown-verdict.ts'
import { isDraft, requestTabClose, useUnsavedChangesStore } from './unsaved-changes-store.ts'
import { useNavigationGuard } from './use-leave-guards.ts'

/** Around every page: the open projects, and what is to be told of the active one. */
export function WindowFrame() {
  useRouteArrival()
  useNavigationGuard()
  useLostPlaces()
  const t = useTranslate()
  const { tabs, tabOrder, activeTabId } = useWorkspaceStore()
  const hasDraft = useUnsavedChangesStore(({ registeredSources }) => registeredSources.some(isDraft))
  const moves = useTabMoves()
  useProjectCommands(moves)
  const verdict = useShownVerdict()
  const isSimple = isSimpleModeRoute(useLocation().pathname)
  // A draft belongs to the page shown, so it marks the active tab alone. An id in the order
  // without a snapshot is skipped.
  const shownTabs = tabOrder.flatMap((id) => {
    const tab = tabs.get(id)
    if (tab === undefined) return []
    const isActive = id === activeTabId
    const isUnsaved = TabSnapshot.isUnsaved(tab) || (hasDraft && isActive)
    return [{ id, path: tab.projectPath, isUnsaved, verdict: isActive ? verdict.tab : undefined }]
  })
  return (
    <ProjectFrame
      tabs={shownTabs}
      activeTabId={activeTabId}
      saveState={saveStateOf(activeTabId === null ? undefined : tabs.get(activeTabId), hasDraft)}
      onGoHome={moves.goHome}
      onSelect={moves.select}
      onClose={moves.close}
      onSave={() => runFrameCommand('saveProject')}
      navItems={
        isSimple ? buildSimpleNavItems(t, verdict.tables, verdict) : buildAdvancedNavItems(t, verdict.report, verdict)
      }
      onJudgeAgain={verdict.onJudgeAgain}
      line={useProjectLine()}
    >
      <Outlet />
      <NoticeDialogs />
      <JudgeEntrance />
    </ProjectFrame>
  )
}

/**
 * A busy tab shows as saving even if it also has unsaved changes or a draft.
 */
function saveStateOf(tab: TabSnapshot | undefined, hasDraft: boolean): SaveState {
  if (tab === undefined) return 'saved'
  if (TabSnapshot.isBusy(tab)) return 'saving'
  return hasDraft || TabSnapshot.needsSave(tab) ? 'unsaved' : 'saved'
}

type TabMoves = {
  readonly goHome: () => void
  readonly select: (tabId: string) => void
  readonly close: (tabId: string) => void
}

/** Each asks first when something would be lost. */
function useTabMoves(): TabMoves {
  const navigate = useNavigate()
  // The moves keep their identity while navigate stays the same; the effects that offer commands
  // depend on them and would otherwise register anew on every render.
  return useMemo(
    () => ({
      goHome: () => showStartPage(navigate),
      select: (tabId) => showTab(tabId, navigate),
      async close(tabId) {
        const tab = useWorkspaceStore.getState().tabs.get(tabId)
        if (tab === undefined) return
        // A save still running could change what counts as unsaved, so it has to settle before the
        // question is decided.
        await diskOperationsSettled(tab.projectId)
        // Read after the wait, because the user may have switched tabs meanwhile.
        const isActive = useWorkspaceStore.getState().activeTabId === tabId
        requestTabClose({
          tabId,
          isActive,
          // Passed as a function, so the project's state is looked up when it is called, not when
          // this object is built.
          unsavedProject: () => dirtyProjectTabSources().find((project) => project.tabId === tabId) ?? null,
          close() {
            handleCloseTab(tabId, navigate)
            // What had the focus goes with its page.
            if (isActive) focusPage()
          },
        })
      },
    }),
    [navigate],
  )
}

/** For keys and menu, while there are projects that they can act on. */
function useProjectCommands({ select, close }: TabMoves): void {
  const { saveToFilesystem } = useProjectLifecycle()
  const hasTabs = useWorkspaceStore(({ tabOrder }) => tabOrder.length > 0)
  const hasActiveTab = useWorkspaceStore(({ activeTabId }) => activeTabId !== null)
  // Stepping needs only an open tab, so it also works from the start page, whereas saving and
  // closing need an active one. Hence two effects, each returning what offerFrameCommands gives
  // back as its cleanup.
  useEffect(() => {
    if (!hasTabs) return
    const step = (distance: 1 | -1) => () => {
      const next = neighbourTab(distance)
      if (next === undefined) return
      select(next)
      // The move may have opened a question instead of switching. Focus moves only if the tab
      // really became active.
      if (useWorkspaceStore.getState().activeTabId === next) focusPage()
    }
    return offerFrameCommands({ nextProject: step(1), previousProject: step(-1) })
  }, [hasTabs, select])
  useEffect(() => {
    if (!hasActiveTab) return
    return offerFrameCommands({
      saveProject: saveToFilesystem,
      closeProject() {
        // Read when the command runs, so the tab closed is the one active then, not the one active
        // at registration.
        const { activeTabId } = useWorkspaceStore.getState()
        if (activeTabId !== null) close(activeTabId)
      },
    })
  }, [hasActiveTab, close, saveToFilesystem])
}

/** After the last tab comes the first; from the start page the way leads to one of these two. */
function neighbourTab(distance: 1 | -1): string | undefined {
  // With three tabs, a step of 1 from index 2 gives 3 % 3 = 0, the first. A step of -1 from index
  // 0 gives -1 % 3 = -1, which at() takes as the last. With no tabs the result is undefined.
  const { tabOrder, activeTabId } = useWorkspaceStore.getState()
  if (activeTabId === null) return tabOrder.at(distance === 1 ? 0 : -1)
  return tabOrder.at((tabOrder.indexOf(activeTabId) + distance) % tabOrder.length)
}
