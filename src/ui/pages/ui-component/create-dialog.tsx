import { z } from 'zod'
import { AppRoutes } from '#core/contract/app-routes.ts'
import { createUiComponent } from '#core/editing/ui-components/component-commands.ts'
import { freeUiComponentTargets } from '#core/editing/ui-components/target-candidates.ts'
import { bindPackage } from '#core/model/project/project-package.ts'
import { UiComponentTarget } from '#core/model/ui-components/component-target.ts'
import { UiComponentDefinitionId } from '#core/values/names/identifiers.ts'
import { FormDialog } from '#ui/kit/dialogs/form-dialog.tsx'
import { FormChoiceField } from '#ui/kit/fields/form-choice-field.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { PackageDialogProps } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useShowNew } from '#ui/pages/package/use-show-new.ts'
import { usePackageCommand } from '#ui/shell/hooks/use-package-command.ts'
import { useTypeOptions } from './type-options.ts'

/** Asks what the component shows: a type of the package, or a list inside one, that has none yet. */
export function CreateUiComponentDialog({ onClose }: PackageDialogProps<'uiComponent'>) {
  const t = useTranslate()
  const { project, pkg } = usePackagePage()
  const run = usePackageCommand(pkg.id)
  const show = useShowNew()
  const { targetOptions, extend } = useTypeOptions()
  const targets = freeUiComponentTargets(bindPackage(project, pkg))
  return (
    <FormDialog
      open
      onOpenChange={onClose}
      title={t('dialogs:createUiComponent.title')}
      {...(targets.length === 0 && { description: t('dialogs:createUiComponent.none') })}
      testId="create-ui-component-dialog"
      submitTestId="create-ui-component-submit"
      submitLabel={t('common:button.create')}
      schema={z.object({ target: z.string().min(1, t('dialogs:createUiComponent.missing')) })}
      defaultValues={{ target: '' }}
      onSubmit={({ target: chosen }, { refuse }) => {
        const target = targets.find((each) => UiComponentTarget.key(each) === chosen)
        // The last choice is none of them.
        if (target === undefined) return undefined
        const id = UiComponentDefinitionId.generate()
        const created = run(createUiComponent({ id, target }), { silent: true })
        return created.kind === 'success' ? created.value : refuse(created.error, 'target')
      }}
      onSuccess={(id) => (id === undefined ? extend() : show(id, AppRoutes.uiComponentUrl(pkg.id, id)))}
      fields={(form) => (
        <FormChoiceField
          form={form}
          name="target"
          label={t('pages:uiComponent.shows')}
          options={targetOptions(targets)}
          placeholder={t('pages:uiComponent.chooseTarget')}
          searchPlaceholder={t('pages:uiComponent.searchTargets')}
          emptyText={t('pages:uiComponent.noTarget')}
          testId="component-target"
        />
      )}
    />
  )
}
