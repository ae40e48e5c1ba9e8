import { useEffect } from 'react'
import { createPath, useLocation, useNavigate } from 'react-router'
import { ADVANCED_HOME_ROUTE, linkTo, packageSegmentOf, WELCOME_ROUTE } from '#core/contract/app-routes.ts'
import { ADAPTER_ERROR_CODES, DisplayError } from '#core/values/errors/display-error.ts'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { hasPackageOf, routeAfterIdChange } from '#ui/shell/workspace/last-route.ts'
import { activeTab, useWorkspaceStore, type Workspace } from '#ui/shell/workspace/workspace-store.ts'

type RouteCheck = 'fits' | 'packageMissing' | 'noOpenProject'

/** Whether the active project has what the path of a page names. */
export function selectActiveTabRouteCheck({ tabs, activeTabId }: Workspace, path: string): RouteCheck {
  const tab = activeTabId === null ? undefined : tabs.get(activeTabId)
  if (!tab?._project) return 'noOpenProject'
  return hasPackageOf(tab, path) ? 'fits' : 'packageMissing'
}

/**
 * Leads away from a page that the active project cannot fill: to that of the package under its new id, to the list from
 * which it was opened or, without a project, home. True while that page must not be drawn.
 */
export function useWorkspaceGuard(): boolean {
  const navigate = useNavigate()
  const location = useLocation()
  const check = useWorkspaceStore((workspace) => selectActiveTabRouteCheck(workspace, location.pathname))
  const transition = useWorkspaceStore(({ routeTransition }) => routeTransition)
  const isMoving = transition.kind === 'pending'
  useEffect(() => {
    if (check === 'fits' || isMoving) return
    const tab = activeTab()
    const moved = tab && routeAfterIdChange(tab, createPath(location))
    if (check === 'packageMissing' && moved === undefined) showError(PACKAGE_MISSING)
    navigate(check === 'packageMissing' ? (moved ?? listAround(location.pathname)) : WELCOME_ROUTE, { replace: true })
  }, [check, isMoving, navigate, location])
  return check !== 'fits' || (isMoving && transition.target !== createPath(location))
}

/** All that is deployed for a package there, all tables for one of its tables. */
function listAround(path: string): string {
  const segment = packageSegmentOf(path)
  return linkTo(segment === undefined ? path : path.slice(0, path.indexOf(`/${segment}`))) ?? ADVANCED_HOME_ROUTE
}

const PACKAGE_MISSING = DisplayError.adapter(
  ADAPTER_ERROR_CODES.PACKAGE_NOT_FOUND,
  'The route names a package the open project does not have',
)
