import {
  ADVANCED_HOME_ROUTE,
  decodePackageIdFromRoute,
  packageSegmentOf,
  WELCOME_ROUTE,
} from '#core/contract/app-routes.ts'
import type { TabSnapshot } from './tab-snapshot.ts'
import { useWorkspaceStore, withTabChanges } from './workspace-store.ts'

/** The tab with a route that it can show: a page of a package that is gone gives way to the list of packages. */
export function sanitizeSnapshotLastRoute(tab: TabSnapshot): TabSnapshot {
  const [path = ''] = tab.lastRoute.split(/[?#]/)
  const segment = packageSegmentOf(path)
  if (segment === undefined) return tab
  const packageId = decodePackageIdFromRoute(segment)
  if (packageId !== undefined && tab._project?.packages.has(packageId)) return tab
  return { ...tab, lastRoute: ADVANCED_HOME_ROUTE }
}

/**
 * The router shows a route, given with its query and fragment. The active tab will come back to it; on the start page,
 * which the mouse's back button reaches too, no tab is active.
 */
export function routeArrived(route: string): void {
  useWorkspaceStore.setState((workspace) => {
    const { routeTransition, activeTabId, tabs } = workspace
    if (routeTransition.kind === 'pending' && routeTransition.target !== route) return workspace
    const settled = routeTransition.kind === 'settled' ? workspace : { ...workspace, routeTransition: SETTLED }
    const tab = activeTabId === null ? undefined : tabs.get(activeTabId)
    if (tab === undefined || tab.lastRoute === route) return settled
    if (route === WELCOME_ROUTE) return { ...settled, activeTabId: null }
    return withTabChanges(settled, activeTabId, { lastRoute: route })
  })
}

const SETTLED = { kind: 'settled' } as const
