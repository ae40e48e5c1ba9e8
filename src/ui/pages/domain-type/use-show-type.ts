import { AppRoutes } from '#core/contract/app-routes.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useShowNew } from '#ui/pages/package/use-show-new.ts'

/** Leads to the page of a type that was just made. */
export function useShowType(): (domainTypeId: DomainTypeId) => void {
  const { pkg } = usePackagePage()
  const show = useShowNew()
  return (domainTypeId) => show(domainTypeId, AppRoutes.domainTypeUrl(pkg.id, domainTypeId))
}
