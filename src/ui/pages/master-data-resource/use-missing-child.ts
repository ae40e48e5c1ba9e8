import { useCallback } from 'react'
import { fieldOfFinding } from '#core/messages/findings/finding-fields.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { offeredChildren } from '#core/rows/binding-analysis/offered-children.ts'
import { actionPropertyFieldOf } from '#core/transforms/binding-checks/documents/action-property-infos.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { useAskFor } from '#ui/pages/package/dialog-requests.ts'
import { planArraySections } from '#ui/pages/package/tree/array-sections.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'

/** For a finding about something that is missing below the resource: opens the dialog that adds it. */
export function useMissingChild(resource: MasterDataResource): (finding: Finding) => (() => void) | undefined {
  const ask = useAskFor()
  const { isEditable } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const { id: parentResourceId, location, declaredBindings, resourceLinks } = resource
  return useCallback(
    (finding) => {
      if (!isEditable) return undefined
      const field = fieldOfFinding(finding)
      const model = catalog.getModelFor(location)
      // Actions have rows on the page.
      if (!field || field.scope || !model || actionPropertyFieldOf(model, KvxPropertyName.trusted(field.path)))
        return undefined
      const { entries } = offeredChildren({ location, declaredBindings, resourceLinks }, catalog)
      const plans = planArraySections({ parentResourceId, entries, savedArrayProperties: [] })
      const place = plans.find(({ arrayProperty }) => arrayProperty === field.path)?.addLocation
      return place && (() => ask({ kind: 'masterDataResource', location: place }))
    },
    [ask, isEditable, catalog, parentResourceId, location, declaredBindings, resourceLinks],
  )
}
