import { useEffect } from 'react'
import { deleteUiComponent } from '#core/editing/ui-components/component-commands.ts'
import { componentLabel } from '#core/messages/labels/component-labels.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { UiComponentDefinition } from '#core/model/ui-components/component-definition.ts'
import { ConfirmationDialog } from '#ui/kit/dialogs/confirmation-dialog.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useDeletion } from '#ui/pages/deletion/use-deletion.ts'
import type { PackageDialogProps } from '#ui/pages/package/dialog-requests.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { useShownComponent } from './component-editing.ts'
import { classPrefixOf, lostClassesOf } from './lost-classes.ts'

/** Nothing else in the project needs a component, but scenes do. */
export function DeleteUiComponentDialog({
  request: { definitionId },
  onClose,
}: PackageDialogProps<'deleteUiComponent'>) {
  const t = useTranslate()
  const { project, pkg, isEditable } = usePackagePage()
  const deleteThings = useDeletion(pkg.id)
  const definition = pkg.uiComponents.get(definitionId)
  const target = { kind: 'uiComponent', packageId: pkg.id, definitionId } as const
  const canBeDeleted = definition !== undefined && isEditable
  // Others can have done it meanwhile.
  useEffect(() => {
    if (!canBeDeleted) onClose()
  }, [canBeDeleted, onClose])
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
      {definition && <LostClasses definition={definition} />}
    </ConfirmationDialog>
  )
}

function LostClasses({ definition }: { definition: UiComponentDefinition }) {
  const t = useTranslate()
  const { reads, otherClasses } = useShownComponent(definition)
  const classes = lostClassesOf(definition.items.values(), { classPrefix: classPrefixOf(reads), otherClasses })
  return classes.length > 0 && <p>{t('pages:uiComponent.loseScenes', { names: NameList.format(t, classes) })}</p>
}
