/*
 * Supplies newMasterData with the current project, catalog and language, and computes it anew on
 * each render.
 */
import { useState } from 'react'
import { languageOf } from '#core/messages/language.ts'
import { useLanguage } from '#ui/kit/use-translate.ts'
import type { PackageDialogRequest } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { type NewMasterData, newMasterData } from './new-master-data.ts'

export function useNewMasterData(request: PackageDialogRequest<'masterDataResource'>): NewMasterData {
  const language = languageOf(useLanguage())
  const { project, pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  // State keeps the project of the first render. Later renders pass a newer project beside it, so
  // proposals do not change under the user.
  const [projectThen] = useState(project)
  return newMasterData({ request, project, pkg, catalog, language, projectThen })
}
