import { useState } from 'react'
import { NameList } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { ConfirmationDialog } from '#ui/kit/dialogs/confirmation-dialog.tsx'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { DomainTypeEditorModel } from '#ui/pages/domain-type/editor-model.ts'
import { useDomainTypeCommands } from '#ui/pages/domain-type/use-domain-type-commands.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'

type DeclarationNoticesProps = {
  model: DomainTypeEditorModel
  isEditable: boolean
  onAskDeletion: (id: PropertyId) => void
}

/** What is odd about the properties together. Stands below them, so that nothing moves while somebody types. */
export function DeclarationNotices({ model, isEditable, onAskDeletion }: DeclarationNoticesProps) {
  const t = useTranslate()
  const { conflictingPropertyNames, rejectedDeclarations } = model
  return (
    <div className="flex flex-col gap-2 empty:hidden">
      {conflictingPropertyNames.length > 0 && (
        <StatusAlert
          severity="warning"
          title={t('pages:domainTypeEditor.propertyConflictWarning', {
            names: NameList.format(t, conflictingPropertyNames),
          })}
        />
      )}
      {rejectedDeclarations.length > 0 && (
        <StatusAlert
          severity="warning"
          title={t('pages:domainTypeEditor.issues.conflictingDeclarations')}
          lines={conflictingDeclarationRows(t, rejectedDeclarations).map(({ propertyId, text, removal }) => ({
            text,
            action: isEditable
              ? { label: t('common:button.delete'), name: removal, onSelect: () => onAskDeletion(propertyId) }
              : undefined,
          }))}
          testId="conflicting-property-declarations"
        />
      )}
      <OldValues model={model} isEditable={isEditable} />
    </div>
  )
}

type RejectedDeclarations = DomainTypeEditorModel['rejectedDeclarations']

/** Those that share a name are told apart by their places. */
function conflictingDeclarationRows(t: Translate, declarations: RejectedDeclarations) {
  const byName = Map.groupBy(declarations, ({ propertyName }) => propertyName)
  return declarations.map((declaration) => {
    const { propertyId, propertyName: name } = declaration
    const namesakes = byName.get(name) ?? []
    const position = namesakes.indexOf(declaration) + 1
    return namesakes.length === 1
      ? {
          propertyId,
          text: t('pages:domainTypeEditor.issues.conflictingDeclaration', { name }),
          removal: t('pages:domainTypeEditor.issues.removeConflictingDeclaration', { name }),
        }
      : {
          propertyId,
          text: t('pages:domainTypeEditor.issues.conflictingDeclarationAt', { name, position }),
          removal: t('pages:domainTypeEditor.issues.removeConflictingDeclarationAt', { name, position }),
        }
  })
}

/** Values that no declaration reads any more keep the rows from being sent. */
function OldValues({ model, isEditable }: { model: DomainTypeEditorModel; isEditable: boolean }) {
  const t = useTranslate()
  const { findingText } = useFindingWording()
  const { errorLine } = useErrorWording()
  const { packageId, typeId, view, issues } = model
  const { removeOldValues } = useDomainTypeCommands(packageId)
  const [isAsking, setIsAsking] = useState(false)
  const found = issues.byPart.properties.find(
    ({ family, source }) => family === 'typeIssue' && source.kind === 'valuesOfAbsentProperties',
  )
  if (found === undefined) return null
  return (
    <>
      <StatusAlert
        severity={found.tier === 'notice' ? 'info' : found.tier}
        title={findingText(found).fact}
        {...(isEditable && {
          action: {
            label: t('pages:domainTypeEditor.oldValues.remove'),
            onSelect: () => setIsAsking(true),
            testId: 'remove-old-values',
          },
        })}
        testId="old-values"
      />
      <ConfirmationDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title={t('pages:domainTypeEditor.oldValues.title')}
        description={t('pages:domainTypeEditor.oldValues.description', { name: view.name })}
        targetKey={typeId}
        testId="remove-old-values-dialog"
        confirmTestId="remove-old-values-confirm"
        onConfirm={() => Result.mapError(removeOldValues(typeId), errorLine)}
      >
        <p className="text-muted">{t('dialogs:impactList.cannotBeUndone')}</p>
      </ConfirmationDialog>
    </>
  )
}
