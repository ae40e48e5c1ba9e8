import { NameList } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { DomainTypeEditorModel } from '#ui/pages/domain-type/editor-model.ts'
import { isOfOldValues, OldValues } from './old-values.tsx'

type DeclarationNoticesProps = {
  model: DomainTypeEditorModel
  isEditable: boolean
  onAskDeletion: (id: PropertyId) => void
}

/** What is odd about the properties together. Stands below them, so that nothing moves while somebody types. */
export function DeclarationNotices({ model, isEditable, onAskDeletion }: DeclarationNoticesProps) {
  const t = useTranslate()
  const { packageId, typeId, view, issues, conflictingPropertyNames, rejectedDeclarations } = model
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
      <OldValues
        finding={issues.byPart.properties.find(isOfOldValues)}
        packageId={packageId}
        type={{ packageId, domainTypeId: typeId }}
        typeName={view.name}
        isEditable={isEditable}
      />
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
