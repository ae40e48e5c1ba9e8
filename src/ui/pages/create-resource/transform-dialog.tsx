/*
 * Shows a form with a single name field and creates an action transform from it. The name is
 * trimmed before its length is checked, so a name of spaces alone is refused. The category comes
 * from the request and is not asked for. On success the new id goes from the submit handler to the
 * success handler, which leads to the transform's page.
 */
import { z } from 'zod'
import { AppRoutes } from '#core/contract/app-routes.ts'
import { createActionTransform } from '#core/editing/action-transforms/transform-commands.ts'
import { ActionTransformId } from '#core/values/names/identifiers.ts'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import { FormTextField } from '#ui/kit/fields/form-text-field.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { PackageDialogProps } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useShowNew } from '#ui/pages/package/use-show-new.ts'
import { usePackageCommand } from '#ui/shell/hooks/use-package-command.ts'

/** Asks for the name alone. */
export function CreateTransformDialog({ request: { category }, onClose }: PackageDialogProps<'actionTransform'>) {
  const t = useTranslate()
  const { pkg } = usePackagePage()
  const run = usePackageCommand(pkg.id)
  const show = useShowNew()
  return (
    <FormDialog
      open
      onOpenChange={onClose}
      title={t('dialogs:createTransform.title')}
      testId="create-transform-dialog"
      submitTestId="create-transform-submit"
      submitLabel={t('common:button.create')}
      schema={z.object({ name: z.string().trim().min(1, t('dialogs:createTransform.missing')) })}
      defaultValues={{ name: '' }}
      onSubmit={({ name }, { refuse }) => {
        // The id is made before the command runs, since the command takes it as input.
        const id = ActionTransformId.generate()
        const created = run(createActionTransform({ id, name, category }), { silent: true })
        // An error of the command is attached to the name field, so the dialog stays open with the
        // entered name. Otherwise the returned value becomes the id that onSuccess receives.
        return created.kind === 'success' ? created.value : refuse(created.error, 'name')
      }}
      onSuccess={(id) => show(id, AppRoutes.transformUrl(pkg.id, id))}
      fields={(form) => (
        <FormTextField form={form} name="name" label={t('dialogs:nameField.label')} testId="create-transform-name" />
      )}
    />
  )
}
