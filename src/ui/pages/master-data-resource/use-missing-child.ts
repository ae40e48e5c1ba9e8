/*
 * Finds the place where a missing child belongs and returns a function that opens the creation
 * dialog there. It returns undefined when the page is not editable or the finding has no such
 * place, so callers can use the result to decide whether to offer the action.
 */
import { useCallback } from 'react'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { useAskFor } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { placeOfMissing } from './place-below.ts'

/** For a finding about something that is missing below the resource: opens the dialog that adds it. */
export function useMissingChild(resource: MasterDataResource): (finding: Finding) => (() => void) | undefined {
  const ask = useAskFor()
  const { isEditable } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const { id, location, declaredBindings, resourceLinks } = resource
  return useCallback(
    (finding) => {
      // Built from four fields instead of passing the resource, so that the callback changes only
      // with these and not with each edit elsewhere in it.
      const holder = { id, location, declaredBindings, resourceLinks }
      const place = isEditable ? placeOfMissing(finding, holder, catalog) : undefined
      return place && (() => ask({ kind: 'masterDataResource', location: place }))
    },
    [ask, isEditable, catalog, id, location, declaredBindings, resourceLinks],
  )
}
