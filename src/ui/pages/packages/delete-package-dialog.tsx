import { NameList } from '#core/messages/name-list.ts'
import { ConfirmationDialog } from '#ui/kit/dialogs/confirmation-dialog.tsx'
import { Dialog, DialogContent } from '#ui/kit/dialogs/dialog.tsx'
import { useTranslate } from '#ui/shell/i18n/use-translate.ts'
import type { PackageDeletion } from './package-deletion.ts'

type DeletePackageDialogProps = {
  readonly deletion: PackageDeletion
  readonly onOpenChange: (open: boolean) => void
  readonly removePackage: () => void
  readonly onDeleted?: () => void
}

/** Open as long as it is mounted. Where the package cannot be deleted, it says what keeps it. */
export function DeletePackageDialog({ deletion, onOpenChange, removePackage, onDeleted }: DeletePackageDialogProps) {
  const t = useTranslate()
  const { packageId, packageName: name } = deletion.pkg
  if (deletion.kind === 'needed') {
    const users = NameList.formatPackages(t, deletion.neededBy)
    const names = NameList.formatPackages(t, deletion.deleteFirst)
    const isSaidAtOnce = users === names
    return (
      <Dialog open onOpenChange={onOpenChange}>
        <DialogContent
          title={t('dialogs:deletePackage.needed.title', { name })}
          description={isSaidAtOnce ? undefined : t('dialogs:deletePackage.needed.reason', { names: users })}
          testId="package-needed-dialog"
        >
          <p>{t(`dialogs:deletePackage.needed.${isSaidAtOnce ? 'deleteUsersFirst' : 'deleteFirst'}`, { names })}</p>
        </DialogContent>
      </Dialog>
    )
  }
  const { alsoRemoved, usedBy, isOwn } = deletion
  const names = NameList.formatPackages(t, usedBy)
  return (
    <ConfirmationDialog
      open
      onOpenChange={onOpenChange}
      title={t('dialogs:deletePackage.title')}
      description={
        alsoRemoved.length === 0
          ? t('dialogs:deletePackage.description', { name })
          : t('dialogs:deletePackage.descriptionAlsoRemoves', {
              name,
              names: NameList.formatPackages(t, alsoRemoved),
            })
      }
      testId="delete-package-dialog"
      confirmTestId="delete-package-confirm"
      targetKey={packageId}
      onConfirm={removePackage}
      onConfirmed={onDeleted}
    >
      <p>{t(`dialogs:deletePackage.${isOwn ? 'ownFiles' : 'addedFiles'}`)}</p>
      {usedBy.length > 0 && (
        <p data-testid="delete-package-users">
          {t(`dialogs:deletePackage.${isOwn ? 'usedByOwn' : 'usedByAdded'}`, { names })}
        </p>
      )}
    </ConfirmationDialog>
  )
}
