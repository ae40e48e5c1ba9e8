/*
 * Turns a finding into the label and action of the button that repairs it, or into undefined when
 * there is no repair. `findingRepairOf` picks the repair from the resource, its rows and the
 * package; the switch then routes it to the row-reading hook, the draft's `edit` or a dialog
 * request.
 */
import { useCallback, useLayoutEffect, useRef } from 'react'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useAskFor } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import type { ResourceDraft } from '#ui/pages/resource/use-resource-draft.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import type { RowProperties } from './fields/binding-editing.ts'
import { findingRepairOf } from './finding-repair.ts'
import { useReadRows } from './use-read-rows.ts'

type RepairedResource = {
  readonly draft: Pick<ResourceDraft<MasterDataResource, object>, 'resource' | 'edit'>
  readonly rows: RowProperties
}

/** The button beside a finding. */
export function useFindingRepair({ draft: { resource, edit }, rows }: RepairedResource) {
  const t = useTranslate()
  const ask = useAskFor()
  const { pkg, isEditable } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const readRows = useReadRows({ edit })
  // `useReadRows` returns a new function on each render. The ref keeps it out of the dependencies
  // below, so the callback stays the same while its other inputs do.
  const latest = useRef(readRows)
  // A layout effect runs before the browser paints, so a click on the new screen reaches the
  // newest function.
  useLayoutEffect(() => {
    latest.current = readRows
  })
  return useCallback(
    (finding: Finding) => {
      const repair = findingRepairOf(finding, { resource, rows, pkg, isEditable, catalog })
      switch (repair?.kind) {
        case undefined:
          return undefined
        case 'extendType':
          // Reads the ref at the click, not when the button is made.
          return { label: t('dialogs:extendType.submit'), onSelect: () => latest.current(repair.rows) }
        case 'useProperty': {
          const property = rows.labelOf(repair.source)
          return {
            label: t('pages:masterDataResourceEditor.useProperty', { property }),
            onSelect: () => edit(repair.change),
          }
        }
        case 'add':
          return { label: t('common:button.add'), onSelect: () => ask(repair.request) }
      }
    },
    [t, ask, pkg, isEditable, catalog, resource, edit, rows],
  )
}
