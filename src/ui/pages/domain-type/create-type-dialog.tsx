import { z } from 'zod'
import { createDomainTypeInPackage } from '#core/editing/domain-type/commands/create-domain-type.ts'
import { extendableTypes } from '#core/editing/domain-type/views/extendable-types.ts'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { Button } from '#ui/kit/button.tsx'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import { FormTextField } from '#ui/kit/fields/form-text-field.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { type PackageDialogProps, useAskFor } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { refusedField } from '#ui/pages/packages/refused-field.ts'
import { usePackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { useShowType } from './use-show-type.ts'

/** Asks for the name alone; all else is set on the page of the type. */
export function CreateTypeDialog({ onClose }: PackageDialogProps<'domainType'>) {
  const t = useTranslate()
  const ask = useAskFor()
  const { project, pkg } = usePackagePage()
  const run = usePackageCommand(pkg.id)
  const showType = useShowType()
  return (
    <FormDialog
      open
      onOpenChange={onClose}
      title={t('dialogs:createType.title')}
      testId="create-type-dialog"
      submitTestId="create-type-submit"
      schema={z.object({ name: z.string().trim().min(1, t('dialogs:createType.missing')) })}
      defaultValues={{ name: '' }}
      onSubmit={({ name }, { refuse }) => {
        const created = run(createDomainTypeInPackage({ id: DomainTypeId.generate(), name }), { silent: true })
        if (created.kind === 'success') return created.value
        return refuse(created.error, refusedField(created.error, ['name']))
      }}
      onSuccess={showType}
      fields={(form) => (
        <>
          <FormTextField
            form={form}
            name="name"
            label={t('dialogs:nameField.label')}
            placeholder="QuestReward"
            hint={t('dialogs:createType.hint')}
            testId="create-type-name"
          />
          {extendableTypes(project, pkg).length > 0 && (
            <Button
              variant="quiet"
              size="small"
              onClick={() => ask({ kind: 'extendDomainType' })}
              testId="extend-instead"
              className="-ml-2 self-start"
            >
              {t('pages:packageOverview.extendType')}
            </Button>
          )}
        </>
      )}
    />
  )
}
