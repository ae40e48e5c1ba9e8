import {
  ADVANCED_HOME_ROUTE,
  decodePackageIdFromRoute,
  packageSegmentOf,
  WELCOME_ROUTE,
} from '#core/contract/app-routes.ts'
import { isSimpleModeRoute, SIMPLE_HOME_ROUTE } from '#core/contract/simple-routes.ts'
import { packageIdAfter } from '#core/model/project/edits/project-revisions.ts'
import type { TabSnapshot } from './tab-snapshot.ts'
import { useWorkspaceStore, withTabChanges } from './workspace-store.ts'

/** The tab with a route that it can show: a page of a package that is gone gives way to the first page of its mode. */
export function sanitizeSnapshotLastRoute(tab: TabSnapshot): TabSnapshot {
  const { lastRoute } = tab
  const home = isSimpleModeRoute(lastRoute) ? SIMPLE_HOME_ROUTE : ADVANCED_HOME_ROUTE
  const route = hasPackageOf(tab, lastRoute) ? lastRoute : (routeAfterIdChange(tab, lastRoute) ?? home)
  return route === lastRoute ? tab : { ...tab, lastRoute: route }
}

/** Whether the project has what the path of a page names; a page may also be about the whole project. */
export function hasPackageOf({ _project }: Pick<TabSnapshot, '_project'>, route: string): boolean {
  const segment = packageSegmentOf(pathIn(route))
  const packageId = segment === undefined ? undefined : decodePackageIdFromRoute(segment)
  return segment === undefined || (packageId !== undefined && _project?.packages.has(packageId) === true)
}

const pathIn = (route: string): string => route.split(/[?#]/)[0] ?? ''

/** The same page of a package that has got another id since the route was shown. */
export function routeAfterIdChange(tab: TabSnapshot, route: string): string | undefined {
  const segment = packageSegmentOf(pathIn(route))
  const earlierId = segment === undefined ? undefined : decodePackageIdFromRoute(segment)
  if (segment === undefined || earlierId === undefined) return undefined
  const id = packageIdAfter(tab.packageIdChanges, earlierId)
  const moved = route.replace(`/${segment}`, () => `/${encodeURIComponent(id)}`)
  return id !== earlierId && hasPackageOf(tab, moved) ? moved : undefined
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
