import { ConfirmationDialog } from '#ui/kit/dialogs/confirmation-dialog.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'

/** The names of an inherited property that is about to go: where it comes from, and here. */
export type AliasedPropertyReplacement = { readonly aliasName: string; readonly sourcePropertyName: string }

type ReplaceAliasedPropertyDialogProps = {
  /** Open as long as there is one. */
  replacement: AliasedPropertyReplacement | null
  onCancel: () => void
  onConfirm: () => void
}

/** Asks before a property of the type's own takes the place of an inherited one. */
export function ReplaceAliasedPropertyDialog({ replacement, onCancel, onConfirm }: ReplaceAliasedPropertyDialogProps) {
  const t = useTranslate()
  const { aliasName, sourcePropertyName } = replacement ?? { aliasName: '', sourcePropertyName: '' }
  return (
    <ConfirmationDialog
      open={replacement !== null}
      onOpenChange={onCancel}
      title={t('pages:propertyList.replaceAliasedProperty.title')}
      description={
        aliasName === sourcePropertyName
          ? t('pages:propertyList.replaceAliasedProperty.sameName', { sourcePropertyName })
          : t('pages:propertyList.replaceAliasedProperty.description', { aliasName, sourcePropertyName })
      }
      confirmLabel={t('pages:propertyList.replaceAliasedProperty.confirm')}
      targetKey={replacement === null ? '' : `${sourcePropertyName}:${aliasName}`}
      testId="replace-aliased-property-dialog"
      confirmTestId="replace-aliased-property-confirm"
      onConfirm={onConfirm}
    >
      <p>{t('pages:propertyList.replaceAliasedProperty.storedValues')}</p>
    </ConfirmationDialog>
  )
}
