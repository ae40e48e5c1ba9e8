import { z } from 'zod'
import { AppRoutes } from '#core/contract/app-routes.ts'
import { createUiComponent } from '#core/editing/ui-components/component-commands.ts'
import { freeUiComponentTargets } from '#core/editing/ui-components/target-candidates.ts'
import { bindPackage } from '#core/model/project/project-package.ts'
import { UiComponentTarget } from '#core/model/ui-components/component-target.ts'
import { type DomainTypeId, UiComponentDefinitionId } from '#core/values/names/identifiers.ts'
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
  const { targetOptions, isExtension } = useTypeOptions()
  const targets = freeUiComponentTargets(bindPackage(project, pkg))
  function create(target: UiComponentTarget, isSilent: boolean) {
    const id = UiComponentDefinitionId.generate()
    return run(createUiComponent({ id, target }), { silent: isSilent })
  }
  const showComponent = (id: UiComponentDefinitionId) => show(id, AppRoutes.uiComponentUrl(pkg.id, id))
  function createForExtended(hostTypeId: DomainTypeId): void {
    const created = create({ hostTypeId, propertyPath: [] }, false)
    if (created.kind === 'success') showComponent(created.value)
  }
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
      onSubmit={({ target: chosen }, { refuse, stay }) => {
        const target = targets.find((each) => UiComponentTarget.key(each) === chosen)
        // Others have deleted it meanwhile, or made its component.
        if (target === undefined) return stay()
        const created = create(target, true)
        return created.kind === 'success' ? created.value : refuse(created.error, 'target')
      }}
      onSuccess={showComponent}
      fields={(form) => (
        <FormChoiceField
          form={form}
          name="target"
          label={t('pages:uiComponent.shows')}
          options={targetOptions(targets)}
          onLeave={(value) => isExtension(value, createForExtended)}
          placeholder={t('pages:uiComponent.chooseTarget')}
          searchPlaceholder={t('pages:uiComponent.searchTargets')}
          emptyText={t('pages:uiComponent.noTarget')}
          testId="component-target"
        />
      )}
    />
  )
}
