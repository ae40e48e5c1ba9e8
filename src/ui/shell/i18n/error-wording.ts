import { useEffect, useMemo } from 'react'
import { create } from 'zustand'
import { isSimpleModeRoute } from '#core/contract/simple-routes.ts'
import { type ErrorWording, errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { languageOf } from '#core/messages/language.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { inSimpleMode } from '#ui/shell/hooks/use-mode-translate.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'

type ProjectNaming = Pick<typeof import('#core/messages/findings/project-names.ts'), 'findingNamesOf'>

/** Comes with the first project: the start page has nothing to name. */
const useProjectNaming = create<Partial<ProjectNaming>>()(() => ({}))

async function loadProjectNaming(): Promise<void> {
  const { findingNamesOf } = await import('#core/messages/findings/project-names.ts')
  useProjectNaming.setState({ findingNamesOf })
}

/** Errors in the words of the language shown now, which call the things of the shown project as its pages do. */
export function useErrorWording(): ErrorWording {
  const translate = useTranslate()
  // Also for notices, which stand outside of all pages.
  const isSimple = useWorkspaceStore(
    ({ activeTabId, tabs }) => activeTabId !== null && isSimpleModeRoute(tabs.get(activeTabId)?.lastRoute ?? ''),
  )
  const t = isSimple ? inSimpleMode(translate) : translate
  const language = languageOf(useLanguage())
  const findingNamesOf = useProjectNaming((naming) => naming.findingNamesOf)
  const showsProject = useWorkspaceStore(({ activeTabId }) => activeTabId !== null)
  useEffect(() => {
    if (showsProject) void loadProjectNaming()
  }, [showsProject])
  // The same names until something other than a row changes.
  const names = useWorkspaceStore(({ activeTabId, tabs }) => {
    const project = activeTabId === null ? undefined : tabs.get(activeTabId)?._project
    if (!project) return undefined
    const { catalog } = useCatalogStore.getState()
    return findingNamesOf?.({ project, catalog, t, language, reader: 'window', hasLabels: isSimple })
  })
  return useMemo(() => errorWordingIn({ translations: t, names }), [t, names])
}
