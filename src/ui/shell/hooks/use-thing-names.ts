import { useMemo } from 'react'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { KvxModelName } from '#core/values/names/catalog-names.ts'
import { useFindingWording } from './use-finding-wording.ts'
import { useProjectPage } from './use-project-page.ts'

export type ThingName = {
  readonly label: string
  /** Of a resource, unless the label says it already. */
  readonly modelName?: KvxModelName
}

/** Names the things of the open project as the tree of their package does. */
export function useThingNames(): (subject: ProblemSubject) => ThingName {
  const { project } = useProjectPage()
  const { placeText } = useFindingWording()
  // biome-ignore lint/correctness/useExhaustiveDependencies: names follow from the structure alone
  return useMemo(
    () => (subject) => {
      const label = placeText({ subject }, 'package')
      const pkg = project.getPackage(subject.packageId)
      const resource =
        subject.kind === 'masterDataResource'
          ? pkg?.masterDataResources.get(subject.resourceId)
          : subject.kind === 'userDataResource'
            ? pkg?.userDataResources.get(subject.resourceId)
            : undefined
      const modelName = resource?.location.modelName
      return modelName === undefined || label.includes(modelName) ? { label } : { label, modelName }
    },
    [project.structure, placeText],
  )
}
