import { ownedModelNames } from '#codegen/binders/context/owned-models.ts'
import { deleteUiComponent } from '#core/editing/ui-components/component-commands.ts'
import { componentLabel } from '#core/messages/labels/component-labels.ts'
import { NameList } from '#core/messages/name-list.ts'
import { bindPackage } from '#core/model/project/project-package.ts'
import { uiComponentContextsOf } from '#core/validation/ui-components/component-faults.ts'
import { Result } from '#core/values/result.ts'
import { ConfirmationDialog } from '#ui/kit/dialogs/confirmation-dialog.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useDeletion } from '#ui/pages/deletion/use-deletion.ts'
import type { PackageDialogProps } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'

/** Nothing else in the project needs a component, but scenes do. */
export function DeleteUiComponentDialog({
  request: { definitionId },
  onClose,
}: PackageDialogProps<'deleteUiComponent'>) {
  const t = useTranslate()
  const { project, pkg } = usePackagePage()
  const catalog = useCatalogStore((state) => state.catalog)
  const deleteThings = useDeletion(pkg.id)
  const definition = pkg.uiComponents.get(definitionId)
  const target = { kind: 'uiComponent', packageId: pkg.id, definitionId } as const
  const bound = bindPackage(project, pkg)
  const owner =
    definition && Result.valueOrUndefined(uiComponentContextsOf({ bound, catalog }).ownerOf(definition.target))
  const prefix = owner ? ownedModelNames(owner.hostClassName, owner.steps).modelName : ''
  const classes = Array.from(definition?.items.values() ?? [], ({ componentClassName }) => componentClassName)
    .filter((name) => name !== '')
    .map((name) => prefix + name)
  return (
    <ConfirmationDialog
      open
      onOpenChange={onClose}
      title={t('dialogs:deletion.title', {
        name: definition ? componentLabel(definition.target, pkg.id, project, t) : definitionId,
      })}
      description={t('dialogs:deletion.descriptions.uiComponent')}
      confirmLabel={t('common:button.delete')}
      onConfirm={() => deleteThings(deleteUiComponent(definitionId), [target])}
      targetKey={definitionId}
      testId="delete-ui-component-dialog"
      confirmTestId="confirm-delete-ui-component"
    >
      {classes.length > 0 && <p>{t('pages:uiComponent.loseScenes', { names: NameList.format(t, classes) })}</p>}
    </ConfirmationDialog>
  )
}
