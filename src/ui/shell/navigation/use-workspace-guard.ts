import { useEffect } from 'react'
import { createPath, useLocation, useNavigate } from 'react-router'
import {
  ADVANCED_HOME_ROUTE,
  decodePackageIdFromRoute,
  packageSegmentOf,
  WELCOME_ROUTE,
} from '#core/contract/app-routes.ts'
import { ADAPTER_ERROR_CODES, DisplayError } from '#core/values/errors/display-error.ts'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { useWorkspaceStore, type Workspace } from '#ui/shell/workspace/workspace-store.ts'

export type RouteCheck = 'fits' | 'packageMissing' | 'noOpenProject'

/** Whether the active project has what the path of a page names. */
export function selectActiveTabRouteCheck({ tabs, activeTabId }: Workspace, path: string): RouteCheck {
  const project = activeTabId === null ? undefined : tabs.get(activeTabId)?._project
  if (project === undefined || project === null) return 'noOpenProject'
  const segment = packageSegmentOf(path)
  if (segment === undefined) return 'fits'
  const packageId = decodePackageIdFromRoute(segment)
  return packageId !== undefined && project.packages.has(packageId) ? 'fits' : 'packageMissing'
}

/**
 * Leads away from a page that the active project cannot fill: to its list of packages or, without a project, home. True
 * while that page must not be drawn.
 */
export function useWorkspaceGuard(): boolean {
  const navigate = useNavigate()
  const location = useLocation()
  const check = useWorkspaceStore((workspace) => selectActiveTabRouteCheck(workspace, location.pathname))
  const transition = useWorkspaceStore(({ routeTransition }) => routeTransition)
  const isMoving = transition.kind === 'pending'
  useEffect(() => {
    if (check === 'fits' || isMoving) return
    if (check === 'packageMissing') showError(PACKAGE_MISSING)
    navigate(check === 'packageMissing' ? ADVANCED_HOME_ROUTE : WELCOME_ROUTE, { replace: true })
  }, [check, isMoving, navigate])
  return check !== 'fits' || (isMoving && transition.target !== createPath(location))
}

const PACKAGE_MISSING = DisplayError.adapter(
  ADAPTER_ERROR_CODES.PACKAGE_NOT_FOUND,
  'The route names a package the open project does not have',
)
