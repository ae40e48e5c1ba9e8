import { useMemo } from 'react'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { KvxModelName } from '#core/values/names/catalog-names.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { resourceLabelerOf } from './use-catalog-display-label.ts'
import { useFindingWording } from './use-finding-wording.ts'
import { useProjectPage } from './use-project-page.ts'

export type ThingName = {
  readonly label: string
  /** Of a resource, unless the label says it already. */
  readonly modelName?: KvxModelName
}

/** Names the things of the open project as the tree of their package does. */
export function useThingNames(): (subject: ProblemSubject) => ThingName {
  const t = useTranslate()
  const { project } = useProjectPage()
  const catalog = useCatalogStore((state) => state.catalog)
  const { placeText } = useFindingWording()
  // biome-ignore lint/correctness/useExhaustiveDependencies: names follow from the structure alone
  return useMemo(
    () => (subject) => {
      const pkg = 'resourceId' in subject ? project.getPackage(subject.packageId) : undefined
      const resource =
        subject.kind === 'masterDataResource'
          ? pkg?.masterDataResources.get(subject.resourceId)
          : subject.kind === 'userDataResource'
            ? pkg?.userDataResources.get(subject.resourceId)
            : undefined
      if (resource === undefined) return { label: placeText({ subject }, 'package') }
      const { label } = resourceLabelerOf(requirePackage(project, subject.packageId), catalog, t)(resource)
      const { modelName } = resource.location
      return label.startsWith(modelName) ? { label } : { label, modelName }
    },
    [t, project.structure, catalog, placeText],
  )
}
