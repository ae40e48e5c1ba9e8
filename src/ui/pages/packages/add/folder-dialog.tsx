import { z } from 'zod'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import { useTranslate } from '#ui/shell/i18n/use-translate.ts'
import { type AdditionDialogProps, AdditionProgressLine, useAdditionForm } from './addition-form.tsx'
import { firstTargetValues, type TargetPackage, targetOf, targetShape } from './target-package.ts'
import { TargetPackageField } from './target-package-field.tsx'

/** Only for whom the package is added; all else is asked by the system's dialogs. */
export function FolderDialog({ open, onOpenChange, ownPackages, add, onAdded }: AdditionDialogProps<TargetPackage>) {
  const t = useTranslate()
  const { progress, submit } = useAdditionForm()
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title={t('dialogs:addPackage.folder.title')}
      testId="folder-dialog"
      schema={z.object(targetShape(t, ownPackages))}
      defaultValues={firstTargetValues(ownPackages)}
      submitLabel={t('dialogs:addPackage.folder.submit')}
      submittingLabel={t('common:button.adding')}
      submitTestId="folder-submit"
      errorTestId="folder-error"
      canCancelSubmit
      onSubmit={(target, context) => submit(context, (options) => add(targetOf(target), options))}
      onSuccess={onAdded}
      fields={(form) => (
        <>
          <TargetPackageField form={form} ownPackages={ownPackages} />
          <AdditionProgressLine progress={progress} />
        </>
      )}
    />
  )
}
