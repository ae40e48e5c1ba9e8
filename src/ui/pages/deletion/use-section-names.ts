import { useMemo } from 'react'
import { subjectUrl } from '#core/messages/findings/finding-places.ts'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { resourceLabelerOf } from '#ui/shell/hooks/use-catalog-display-label.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import type { SectionNames } from './impact-sections.ts'

/** Names things as the tree of their package does, each with the way to its page. */
export function useSectionNames(): SectionNames {
  const t = useTranslate()
  const { project } = useProjectPage()
  const catalog = useCatalogStore((state) => state.catalog)
  const nameOf = usePackageDisplayNameLookup()
  const { placeText, lineIn } = useFindingWording()
  return useMemo(() => {
    /** Nothing for what is no resource. */
    function resourceName(subject: ProblemSubject) {
      if (!('resourceId' in subject)) return undefined
      const bound = requirePackage(project, subject.packageId)
      const resource =
        subject.kind === 'masterDataResource'
          ? bound.pkg.masterDataResources.get(subject.resourceId)
          : bound.pkg.userDataResources.get(subject.resourceId)
      if (resource === undefined) return undefined
      const { label } = resourceLabelerOf(bound, catalog, t)(resource)
      const { modelName } = resource.location
      const suffix = label.startsWith(modelName) ? '' : t('dialogs:deletion.inBrackets', { text: modelName })
      return { label, suffix }
    }
    return {
      t,
      packageName: ({ packageId, packageName }) => nameOf(packageId) ?? packageName,
      itemOf: (subject) => ({
        key: ProblemSubject.toKeyString(subject),
        label: placeText({ subject }, 'package'),
        to: subjectUrl(subject),
        ...resourceName(subject),
      }),
      fieldName: ({ resource: subject, binding }) => {
        const propertyName = 'actionPropertyName' in binding ? binding.actionPropertyName : undefined
        // A whole action is called by the field that it fills.
        const parameterName = 'parameterName' in binding ? binding.parameterName : (propertyName ?? ACTION_PROGRAM_PATH)
        return placeText({ subject, inside: { kind: 'field', parameterName } }, 'row')
      },
      errorItem: (finding) => {
        const { key, message: label, to } = lineIn('package')(finding)
        return { key, label, to }
      },
    }
  }, [t, project, catalog, nameOf, placeText, lineIn])
}
