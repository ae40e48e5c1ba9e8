import { WELCOME_ROUTE } from '#core/contract/app-routes.ts'
import { commitOpenEditor } from '#ui/shell/navigation/frame-commands.ts'
import { sanitizeSnapshotLastRoute } from './last-route.ts'
import { type RouteTransition, useWorkspaceStore } from './workspace-store.ts'

/** The router's navigation. A tab is not a step in the history, so that "back" stays inside the project. */
type Navigate = (route: string, options: { readonly replace: true }) => unknown

const { getState, setState } = useWorkspaceStore

const towards = (target: string): RouteTransition => ({ kind: 'pending', target })

/** Closes a tab with all that is in it; whoever may lose work is asked before. */
export function handleCloseTab(tabId: string, navigate: Navigate): void {
  commitOpenEditor()
  const { tabs, tabOrder, activeTabId } = getState()
  const position = tabOrder.indexOf(tabId)
  if (position < 0) return
  const remainingOrder = tabOrder.filter((id) => id !== tabId)
  const remaining = new Map([...tabs].filter(([id]) => id !== tabId))
  const nextId = remainingOrder[position] ?? remainingOrder.at(-1)
  const next = nextId === undefined ? undefined : remaining.get(nextId)
  if (nextId === undefined || next === undefined) {
    setState({ activeTabId: null, tabs: new Map(), tabOrder: [], routeTransition: towards(WELCOME_ROUTE) })
    navigate(WELCOME_ROUTE, { replace: true })
  } else if (activeTabId === tabId) {
    const { lastRoute } = next
    setState({ activeTabId: nextId, tabs: remaining, tabOrder: remainingOrder, routeTransition: towards(lastRoute) })
    navigate(lastRoute, { replace: true })
  } else {
    setState({ tabs: remaining, tabOrder: remainingOrder })
  }
}

export function handleSwitchTab(tabId: string, navigate: Navigate): void {
  commitOpenEditor()
  const { tabs, activeTabId } = getState()
  const tab = tabs.get(tabId)
  if (tab === undefined || activeTabId === tabId) return
  setState({ activeTabId: tabId, routeTransition: towards(tab.lastRoute) })
  navigate(tab.lastRoute, { replace: true })
}

/** The tabs stay open. */
export function handleSwitchToHome(
  navigate: Navigate,
  { sanitizeLastRoute = false }: { readonly sanitizeLastRoute?: boolean } = {},
): void {
  commitOpenEditor()
  const { tabs, activeTabId } = getState()
  if (activeTabId !== null) {
    const left = tabs.get(activeTabId)
    setState({
      activeTabId: null,
      routeTransition: towards(WELCOME_ROUTE),
      ...(sanitizeLastRoute && left && { tabs: new Map(tabs).set(activeTabId, sanitizeSnapshotLastRoute(left)) }),
    })
  }
  navigate(WELCOME_ROUTE, { replace: true })
}
