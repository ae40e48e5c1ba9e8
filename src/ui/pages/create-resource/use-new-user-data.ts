/*
 * Supplies newUserData with the current project, package, catalog and language on each render.
 */
import { useState } from 'react'
import { languageOf } from '#core/messages/language.ts'
import { useLanguage } from '#ui/kit/use-translate.ts'
import type { PackageDialogRequest } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { newUserData } from './new-user-data.ts'

export function useNewUserData(request: PackageDialogRequest<'userDataResource'>): ReturnType<typeof newUserData> {
  const language = languageOf(useLanguage())
  const { project, pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  // State keeps the package of the first render and is never set again, so proposals hold while
  // pkg follows the changes of others.
  const [pkgThen] = useState(pkg)
  return newUserData({ request, project, pkg, catalog, language, pkgThen })
}
