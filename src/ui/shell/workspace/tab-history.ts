import { type BlockerFunction, type createBrowserRouter, createPath, NavigationType, type To } from 'react-router'
import { isSimpleModeRoute, toSimpleRoute } from '#core/contract/simple-routes.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { forgetProgrammers, tellOfProgrammers } from './needs-programmer.tsx'
import { useWorkspaceStore } from './workspace-store.ts'

type Router = Pick<ReturnType<typeof createBrowserRouter>, 'navigate' | 'state'>

type NavigateOptions = Parameters<Router['navigate']>[1]

const { getState, setState } = useWorkspaceStore

/** For the state of a navigation that leads from one mode to the other, and is meant to. */
export const ACROSS_MODES = { crossesModes: true } as const

/**
 * Notes in each entry of the window's history to which tab it belongs: another project may lack its page. All links pass
 * here, and those of simple pages lead to simple pages.
 */
export function noteTabsInHistory<Routing extends Router>(router: Routing): Routing {
  const { navigate } = router
  function navigateInTab(distance: number): Promise<void>
  function navigateInTab(to: To | null, options?: NavigateOptions): Promise<void>
  async function navigateInTab(to: number | To | null, options?: NavigateOptions): Promise<void> {
    if (typeof to === 'number') return navigate(to)
    const target = to !== null && isLinkOfSimplePage(router.state.location, options) ? simpleTarget(to) : to
    if (to !== null && target === undefined) {
      stayHere()
      const state = { ...Object(options?.state), ...ACROSS_MODES }
      return tellOfProgrammers(() => void navigateInTab(to, { ...options, state }))
    }
    forgetProgrammers()
    if (target) turnTowards(target)
    // Drawn within the event that leads there: keys and clicks behind it in the queue are meant for the next page.
    return navigate(target ?? null, { flushSync: true, ...options, state: withActiveTab(options?.state) })
  }
  router.navigate = navigateInTab
  return router
}

/** To show another tab is no link, so that the page of that one stays as it is. */
const isLinkOfSimplePage = ({ pathname, state }: Router['state']['location'], options?: NavigateOptions): boolean =>
  isSimpleModeRoute(pathname) &&
  tabIdIn(state) === getState().activeTabId &&
  !(isPlainObject(options?.state) && options.state.crossesModes === true)

/** What begins with no slash belongs to the shown page. */
function simpleTarget(to: To): To | undefined {
  const url = typeof to === 'string' ? to : createPath(to)
  const isRelative = !url.startsWith('/') || (typeof to !== 'string' && to.pathname === undefined)
  return isRelative ? to : toSimpleRoute(url)
}

/** An edit may have meant to lead on. */
const stayHere = (): void =>
  setState((workspace) =>
    workspace.routeTransition.kind === 'settled' ? workspace : { routeTransition: { kind: 'settled' } },
  )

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
