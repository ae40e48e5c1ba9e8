/*
 * Lays out the pages of a package with its tree as the list on one side and the routed page in the
 * outlet on the other. The dialogs stand around both, so a request made in the tree or on a page
 * reaches the same holder of the open dialog.
 */
import { Outlet } from 'react-router'
import { ListAndPage } from '#ui/kit/layout/list-and-page.tsx'
import { Badge } from '#ui/kit/status/badge.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { packageOrigin } from '#ui/pages/packages/package-origin.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { PackageDialogs } from './package-dialogs.tsx'
import { PackageResourceTree } from './tree/package-resource-tree.tsx'
import { usePackagePage } from './use-package-page.ts'

/** Around all pages of a package, so that its tree stays as it is while they change. */
export function PackageLayout() {
  const t = useTranslate()
  const { pkg, isEditable } = usePackagePage()
  // The looked-up display name comes first; the name of the package itself stands in only when the
  // lookup gives null or undefined.
  const name = usePackageDisplayNameLookup()(pkg.id) ?? pkg.name
  return (
    <PackageDialogs>
      <ListAndPage
        listLabel={name}
        listHeader={
          <>
            <span title={name} className="min-w-0 truncate font-semibold">
              {name}
            </span>
            {!isEditable && (
              <span title={packageOrigin(t, pkg)} className="flex shrink-0">
                <Badge variant="outline" testId="package-read-only-badge">
                  {t('pages:packageOverview.readOnly')}
                </Badge>
              </span>
            )}
          </>
        }
        list={<PackageResourceTree pkg={pkg} />}
      >
        <Outlet />
      </ListAndPage>
    </PackageDialogs>
  )
}
