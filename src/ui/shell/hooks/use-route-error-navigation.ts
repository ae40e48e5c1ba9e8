import { useCallback } from 'react'
import { useNavigate } from 'react-router'
import { AppRoutes } from '#core/contract/app-routes.ts'
import { ADAPTER_ERROR_CODES, DisplayError } from '#core/values/errors/display-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { showError } from '#ui/kit/notices/toasts.tsx'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'

const { typeNotFound, invalidTypeUrl, resourceNotFound, invalidResourceUrl, transformNotFound, invalidTransformUrl } =
  ADAPTER_ERROR_CODES
const { uiComponentNotFound, invalidUiComponentUrl } = ADAPTER_ERROR_CODES

/** What pages of a package are about, with what is said when the address names none. */
const CODES = {
  domainType: { missing: typeNotFound, invalidUrl: invalidTypeUrl },
  resource: { missing: resourceNotFound, invalidUrl: invalidResourceUrl },
  actionTransform: { missing: transformNotFound, invalidUrl: invalidTransformUrl },
  uiComponent: { missing: uiComponentNotFound, invalidUrl: invalidUiComponentUrl },
} as const

type RouteErrorNavigation = {
  readonly notifyInvalidUrl: (kind: keyof typeof CODES) => void
  readonly notifyMissing: (kind: keyof typeof CODES) => void
}

/** Leads from a page without its subject to that of the package, and says why; not while the page is left anyway. */
export function useRouteErrorNavigation(packageId: PackageId): RouteErrorNavigation {
  const navigate = useNavigate()
  const leave = useCallback(
    (code: string) => {
      if (useWorkspaceStore.getState().routeTransition.kind === 'pending') return
      showError(DisplayError.adapter(code, ''))
      navigate(AppRoutes.resolvePackageBackUrl(packageId), { replace: true })
    },
    [navigate, packageId],
  )
  return {
    notifyInvalidUrl: useCallback((kind) => leave(CODES[kind].invalidUrl), [leave]),
    notifyMissing: useCallback((kind) => leave(CODES[kind].missing), [leave]),
  }
}
