/*
 * Turns child resources into links to their pages, labelled as the catalog displays them.
 * `ChildLink` draws a single link and also serves callers that already have a target and a label.
 */
import { ChevronRight } from 'lucide-react'
import { Link } from 'react-router'
import { AppRoutes, linkTo } from '#core/contract/app-routes.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useCatalogDisplayLabel } from '#ui/shell/hooks/use-catalog-display-label.ts'

/** The resources that fill a field of the one above them, each with the way to its page. */
export function ChildLinks({ resources }: { readonly resources: readonly MasterDataResource[] }) {
  const { pkg } = usePackagePage()
  const labelOf = useCatalogDisplayLabel(pkg.id)
  return resources.map((child) => {
    const to = linkTo(AppRoutes.masterResourceUrl(pkg.id, child.id))
    // A child for which no link can be made yields false, which React draws as nothing, so the
    // others still appear.
    return to !== undefined && <ChildLink key={child.id} to={to} label={labelOf(child).label} />
  })
}

export const ChildLink = ({ to, label }: { to: string; label: string }) => (
  <Link to={to} className="flex min-h-7 w-fit items-center gap-1 rounded-sm text-accent-hover hover:underline">
    {label}
    <ChevronRight aria-hidden="true" className="size-4" />
  </Link>
)
