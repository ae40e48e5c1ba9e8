import { ConfirmationDialog } from '#ui/kit/dialogs/confirmation-dialog.tsx'
import { Dialog, DialogContent } from '#ui/kit/dialogs/dialog.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageNameList } from '#ui/shell/hooks/package-display-names.ts'
import type { PackageDeletion } from './package-deletion.ts'

type DeletePackageDialogProps = {
  readonly deletion: PackageDeletion
  readonly onOpenChange: (open: boolean) => void
  readonly removePackage: () => unknown
  readonly onDeleted?: () => void
}

/** Open as long as it is mounted. Where the package cannot be deleted, it says what keeps it. */
export function DeletePackageDialog({ deletion, onOpenChange, removePackage, onDeleted }: DeletePackageDialogProps) {
  const t = useTranslate()
  const namesOf = usePackageNameList()
  const { pkg } = deletion
  const name = namesOf([pkg])
  if (deletion.kind === 'needed') {
    const { neededBy, deleteFirst } = deletion
    const names = namesOf(deleteFirst)
    const users = namesOf(neededBy)
    return (
      <Dialog open onOpenChange={onOpenChange}>
        <DialogContent title={t('dialogs:deletePackage.needed.title', { name })} testId="package-needed-dialog">
          <p>
            {users === names
              ? t('dialogs:deletePackage.needed.deleteUsersFirst', { name, names, count: deleteFirst.length })
              : t('dialogs:deletePackage.needed.deleteFirst', { name, users, names, count: neededBy.length })}
          </p>
        </DialogContent>
      </Dialog>
    )
  }
  const { alsoRemoved, usedBy, isOwn, isOnDisk } = deletion
  return (
    <ConfirmationDialog
      open
      onOpenChange={onOpenChange}
      title={t('dialogs:deletePackage.title')}
      description={
        alsoRemoved.length === 0
          ? t('dialogs:deletePackage.description', { name })
          : t('dialogs:deletePackage.descriptionAlsoRemoves', { name, names: namesOf(alsoRemoved) })
      }
      testId="delete-package-dialog"
      confirmTestId="delete-package-confirm"
      targetKey={pkg.packageId}
      onConfirm={async () => {
        await removePackage()
      }}
      onConfirmed={onDeleted}
    >
      <p>{t(`dialogs:deletePackage.${isOwn ? (isOnDisk ? 'ownFiles' : 'neverSaved') : 'addedFiles'}`)}</p>
      {usedBy.length > 0 && (
        <p data-testid="delete-package-users">
          {t(`dialogs:deletePackage.${isOwn ? 'usedByOwn' : 'usedByAdded'}`, {
            names: namesOf(usedBy),
            count: usedBy.length,
          })}
        </p>
      )}
    </ConfirmationDialog>
  )
}
