/*
 * Gives a function that turns a finding into a button for its list, or into nothing when no lost
 * reference can be repaired. The label names the replacement, and choosing it runs the `repoint`
 * edit as a package command.
 */
import { useCallback } from 'react'
import { lostReferenceOf, repoint } from '#core/editing/repairs/repoint.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { placeOf } from '#core/validation/packages/place-of.ts'
import type { DiagnosticLine } from '#ui/kit/status/diagnostic-list.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useFindingNames } from '#ui/shell/hooks/use-finding-wording.ts'
import { runPackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { usePackagePage } from './use-package-page.ts'

/** For a finding about a misspelt reference, what corrects it alone. */
export function useReferenceRepair(): (finding: Finding) => DiagnosticLine['action'] {
  const t = useTranslate()
  const { project, isEditable } = usePackagePage()
  const names = useFindingNames(project)
  const catalog = useCatalogStore((state) => state.catalog)
  return useCallback(
    (finding) => {
      // A read-only page offers no repair, so the search is skipped there.
      const reference = isEditable ? lostReferenceOf(finding, { project, catalog }) : undefined
      if (reference === undefined) return undefined
      // Prefers the name that the page shows for that place and falls back to the raw `meant`.
      const name = names?.nearest(placeOf(finding))?.label ?? reference.meant
      return {
        label: t('pages:repair.changeTo', { name }),
        // The edit goes to the package that the reference stands in, taken from the finding and
        // not from the page.
        onSelect: () => runPackageCommand(reference.subject.packageId, repoint(reference)),
      }
    },
    [t, project, isEditable, names, catalog],
  )
}
