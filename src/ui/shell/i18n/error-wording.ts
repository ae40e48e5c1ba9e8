import { useMemo } from 'react'
import { type ErrorWording, errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { findingNamesOf } from '#core/messages/findings/project-names.ts'
import { languageOf } from '#core/messages/language.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'

/** Errors in the words of the language shown now, which call the things of the shown project as its pages do. */
export function useErrorWording(): ErrorWording {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  // The same names until something other than a row changes.
  const names = useWorkspaceStore(({ activeTabId, tabs }) => {
    const project = activeTabId === null ? undefined : tabs.get(activeTabId)?._project
    if (!project) return undefined
    const { catalog } = useCatalogStore.getState()
    return findingNamesOf({ project, catalog, t, language, reader: 'window' })
  })
  return useMemo(() => errorWordingIn({ translations: t, names }), [t, names])
}
