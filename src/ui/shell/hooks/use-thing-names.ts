import { useCallback, useMemo } from 'react'
import { modelNameIn } from '#core/messages/labels/resource-labels.ts'
import { languageOf } from '#core/messages/language.ts'
import { resourceOfSubject } from '#core/model/packages/resource-of-subject.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { useLanguage } from '#ui/kit/use-translate.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { useFindingWording } from './use-finding-wording.ts'
import { useProjectPage } from './use-project-page.ts'

export type ThingName = {
  readonly label: string
  /** What the catalog calls a resource's model, unless the label says it already. */
  readonly modelName?: string
}

/** Names the things of the open project as the tree of their package does. */
export function useThingNames(): (subject: ProblemSubject) => ThingName {
  const { project } = useProjectPage()
  const { placeText } = useFindingWording()
  const modelNameOf = useModelNames()
  // biome-ignore lint/correctness/useExhaustiveDependencies: names follow from the structure alone
  return useMemo(
    () => (subject) => {
      const label = placeText({ subject }, 'package')
      const resource = resourceOfSubject(project.getPackage(subject.packageId), subject)
      const modelName = resource && modelNameOf(resource.location)
      return modelName === undefined || label.includes(modelName) ? { label } : { label, modelName }
    },
    [project.structure, placeText, modelNameOf],
  )
}

/** Names models of the backend as its catalog does. */
export function useModelNames(): (location: KvxResourceLocation) => string {
  const language = languageOf(useLanguage())
  const catalog = useCatalogStore((state) => state.catalog)
  return useCallback((location) => modelNameIn(language, location, catalog), [language, catalog])
}
