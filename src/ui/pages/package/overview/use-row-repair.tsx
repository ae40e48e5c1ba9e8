/*
 * Offers a repair for findings about rows whose type is gone, and holds the dialog that asks
 * before anything is deleted. Both parts share one piece of state, the type asked about: choosing
 * the action sets it, which opens the dialog, and closing sets it back to null. The caller has to
 * render the dialog as well as the action, or choosing the action shows nothing.
 */
import { type ReactNode, useState } from 'react'
import { deleteUnreadableRows, goneTypeOf } from '#core/editing/repairs/unreadable-rows.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { Result } from '#core/values/result.ts'
import { ConfirmationDialog } from '#ui/kit/dialogs/confirmation-dialog.tsx'
import type { DiagnosticLine } from '#ui/kit/status/diagnostic-list.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { runPackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'

type RowRepair = {
  readonly repairOf: (finding: Finding) => DiagnosticLine['action']
  readonly dialog: ReactNode
}

/** For rows whose type is gone: they are deleted once somebody has agreed. */
export function useRowRepair(): RowRepair {
  const t = useTranslate()
  const { project, pkg, isEditable } = usePackagePage()
  const { errorLine } = useErrorWording()
  // Doubles as the open state of the dialog: null means closed, a key means open for that type.
  const [type, setType] = useState<PackageTypeKey | null>(null)
  return {
    repairOf(finding) {
      // In a package that cannot be edited no type is looked up, so the finding gets no action.
      const gone = isEditable ? goneTypeOf(finding, project) : undefined
      return gone && { label: t('pages:repair.deleteRows'), onSelect: () => setType(gone) }
    },
    dialog: (
      <ConfirmationDialog
        open={type !== null}
        onOpenChange={(open) => open || setType(null)}
        title={t('pages:repair.deleteRowsTitle', { type: type?.domainTypeId ?? '' })}
        description={t('pages:repair.deleteRowsDescription')}
        testId="delete-rows-dialog"
        confirmTestId="delete-rows-confirm"
        targetKey={type === null ? '' : PackageTypeKey.toKeyString(type)}
        onConfirm={() =>
          type === null
            ? undefined
            : Result.mapError(runPackageCommand(pkg.id, deleteUnreadableRows(type), { silent: true }), errorLine)
        }
      />
    ),
  }
}
