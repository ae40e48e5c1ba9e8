import { type BlockerFunction, type createBrowserRouter, createPath, NavigationType, type To } from 'react-router'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { useWorkspaceStore } from './workspace-store.ts'

type Router = Pick<ReturnType<typeof createBrowserRouter>, 'navigate'>

type NavigateOptions = Parameters<Router['navigate']>[1]

const { getState, setState } = useWorkspaceStore

/** Notes in each entry of the window's history to which tab it belongs: another project may lack its page. */
export function noteTabsInHistory<Routing extends Router>(router: Routing): Routing {
  const { navigate } = router
  function navigateInTab(distance: number): Promise<void>
  function navigateInTab(to: To | null, options?: NavigateOptions): Promise<void>
  function navigateInTab(to: number | To | null, options?: NavigateOptions): Promise<void> {
    if (typeof to === 'number') return navigate(to)
    if (to !== null) turnTowards(to)
    // Drawn within the event that leads there: keys and clicks behind it in the queue are meant for the next page.
    return navigate(to, { flushSync: true, ...options, state: withActiveTab(options?.state) })
  }
  router.navigate = navigateInTab
  return router
}

/** Who chooses another page on the way to a tab ends that way, and would wait for ever for its page. */
function turnTowards(to: To): void {
  const target = typeof to === 'string' ? to : createPath(to)
  const { routeTransition } = getState()
  if (routeTransition.kind === 'pending' && routeTransition.target !== target) {
    setState({ routeTransition: { kind: 'pending', target } })
  }
}

const withActiveTab = (state: unknown) => ({ ...(isPlainObject(state) && state), tabId: getState().activeTabId })

/**
 * "Back" and "Forward" end where entries of another tab begin; the start page belongs to none. While the window is on its
 * way to a tab they lead nowhere, because that way would never end.
 */
export const leadsToOtherTab: BlockerFunction = ({ historyAction, nextLocation }) => {
  const { activeTabId, routeTransition } = getState()
  const isOther = routeTransition.kind === 'pending' || tabIdIn(nextLocation.state) !== activeTabId
  return historyAction === NavigationType.Pop && isOther
}

const tabIdIn = (state: unknown): unknown => (isPlainObject(state) ? (state.tabId ?? null) : null)
