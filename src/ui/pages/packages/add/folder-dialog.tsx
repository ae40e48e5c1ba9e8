import { z } from 'zod'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { AdditionDialog, type AdditionDialogProps } from './addition-dialog.tsx'
import type { TargetPackage } from './target-package.ts'

/** Only for whom the package is added; all else is asked by the system's dialogs. */
export function FolderDialog(props: AdditionDialogProps<TargetPackage>) {
  const t = useTranslate()
  return (
    <AdditionDialog
      {...props}
      title={t('dialogs:addPackage.folder.title')}
      submitLabel={t('dialogs:addPackage.folder.submit')}
      testId="folder"
      schema={z.object({})}
      defaultValues={{}}
      wantedFor={(_, target) => target}
    />
  )
}
