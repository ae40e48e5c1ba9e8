/*
 * Lists the actions of resources that a domain type can delegate to and adds display texts to
 * each. The candidates come from the project and the catalog; the labels also depend on the
 * language, so a change in any of these computes the list anew.
 */
import { useMemo } from 'react'
import {
  type DelegatedActionTarget,
  listDelegatedActionTargetsInProject,
} from '#core/editing/domain-type/views/action-targets.ts'
import { firstLine } from '#core/messages/labels/catalog-names.ts'
import { CatalogResourceDisplayLabeler } from '#core/messages/labels/resource-labels.ts'
import { languageOf } from '#core/messages/language.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { KvxActionName } from '#core/values/names/catalog-names.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'

export type TargetActionCandidate = DelegatedActionTarget & {
  /** As the method is called to begin with. */
  readonly actionLabel: string
  /** What the action does, in the language of the window. */
  readonly actionText: string
  /** Of the resource. */
  readonly resourceLabel: string
}

/** The actions that a type can offer, with the words of the window. */
export function useDelegatedActionTargetCandidates(
  packageId: PackageId,
  typeId: DomainTypeId,
): readonly TargetActionCandidate[] {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { project } = useProjectPage()
  const catalog = useCatalogStore((state) => state.catalog)
  return useMemo(() => {
    const { pkg } = requirePackage(project, packageId)
    // The resource is looked up in the package that the reference names, which need not be the one
    // that holds the type, and its label is made in the context of that same package.
    const resourceLabel = ({ sourcePackageId, resourceKind, resourceId }: ExternalResourceRef): string => {
      const bound = requirePackage(project, sourcePackageId)
      const { masterDataResources, userDataResources } = bound.pkg
      const resources = resourceKind === 'masterData' ? masterDataResources : userDataResources
      const resource = [...resources].find(({ id }) => id === resourceId)
      // A reference whose resource is not found is shown by its bare id, so the candidate stays in
      // the list.
      return resource === undefined ? resourceId : CatalogResourceDisplayLabeler.of(bound, catalog, t)(resource).label
    }
    return listDelegatedActionTargetsInProject({ project, pkg, typeId, catalog }).candidates.map((candidate) => {
      const actionLabel = KvxActionName.localName(candidate.actionName)
      // The entry or its description can be missing. `||` instead of `??` below also catches an
      // empty first line, so `actionText` falls back to the action's label in each of these cases.
      const description = catalog.getOperationActionEntry(candidate.actionName)?.action.description
      return {
        ...candidate,
        actionLabel,
        actionText: (description && firstLine(description, language)) || actionLabel,
        resourceLabel: resourceLabel(candidate.identity),
      }
    })
  }, [project, packageId, typeId, catalog, t, language])
}
