import { useCallback } from 'react'
import { useNavigate } from 'react-router'
import { placeUrl } from '#core/messages/findings/finding-places.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { offeredChildren } from '#core/rows/binding-analysis/offered-children.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import type { MissingTargets } from '#core/validation/resources/deploy-problems.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useAskFor } from '#ui/pages/package/dialog-requests.ts'
import { planArraySections } from '#ui/pages/package/tree/array-sections.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'

/**
 * For a finding about rows that lack a value, the way to the first of them; for one about names that nothing has, the
 * dialog that adds what they name.
 */
export function useFindingRepair() {
  const t = useTranslate()
  const navigate = useNavigate()
  const ask = useAskFor()
  const { pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  return useCallback(
    ({ source }: Finding) => {
      if (!('code' in source)) return undefined
      if (source.code === 'emptyCells') {
        const [to] = source.rows.map((row) => placeUrl(row))
        return to === undefined
          ? undefined
          : { label: t('pages:masterDataResourceEditor.openRow'), onSelect: () => navigate(to) }
      }
      const place = source.code === 'missingTargets' ? placeToAdd(source) : undefined
      return (
        place && {
          label: t('common:button.add'),
          onSelect: () => ask({ kind: 'masterDataResource', location: place }),
        }
      )

      function placeToAdd({ location, holder }: MissingTargets) {
        const resource = holder.packageId === pkg.id ? pkg.masterDataResources.get(holder.resourceId) : undefined
        if (resource === undefined) return undefined
        const { entries } = offeredChildren(resource, catalog)
        const [plan] = planArraySections({
          parentResourceId: resource.id,
          entries: entries.filter((entry) => KvxResourceLocation.equals(entry, location)),
          savedArrayProperties: [],
        })
        return plan?.addLocation
      }
    },
    [t, navigate, ask, pkg, catalog],
  )
}
