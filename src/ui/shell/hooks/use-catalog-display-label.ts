import { CatalogResourceDisplayLabeler } from '#core/messages/labels/resource-labels.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { useProjectPage } from './use-project-page.ts'

/** The same labeler until something other than a row changes. */
export function useCatalogDisplayLabel(packageId: PackageId): CatalogResourceDisplayLabeler {
  const t = useTranslate()
  const { project } = useProjectPage()
  const catalog = useCatalogStore((state) => state.catalog)
  return CatalogResourceDisplayLabeler.of(requirePackage(project, packageId), catalog, t)
}
