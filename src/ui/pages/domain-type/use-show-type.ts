import { useNavigate } from 'react-router'
import { AppRoutes, linkTo } from '#core/contract/app-routes.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { revealInTree } from '#ui/pages/package/tree/tree-stores.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'

/** Leads to the page of a type that was just made. */
export function useShowType(): (domainTypeId: DomainTypeId) => void {
  const navigate = useNavigate()
  const { pkg } = usePackagePage()
  return (domainTypeId) => {
    const address = linkTo(AppRoutes.domainTypeUrl(pkg.id, domainTypeId))
    revealInTree(domainTypeId)
    if (address !== undefined) navigate(address)
  }
}
