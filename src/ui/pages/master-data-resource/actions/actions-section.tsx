import { Plus } from 'lucide-react'
import { useState } from 'react'
import { TransactionActionCategory } from '#core/catalog/actions/action-category.ts'
import type { ModelProperty } from '#core/catalog/models/model-catalog.ts'
import { withoutActions } from '#core/editing/resources/action-keys.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import type { ProgramScope } from '#core/model/resources/master-data/program-scopes.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { staticallyHiddenModelFields } from '#core/rows/binding-analysis/hidden-fields.ts'
import {
  type ActionPropertyField,
  actionPropertyFieldOf,
} from '#core/transforms/binding-checks/documents/action-property-infos.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { Button } from '#ui/kit/button.tsx'
import { Section } from '#ui/kit/layout/section.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { ChildLinks } from '#ui/pages/master-data-resource/child-links.tsx'
import type { RowProperties } from '#ui/pages/master-data-resource/fields/binding-editing.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import type { ResourceDraft } from '#ui/pages/resource/use-resource-draft.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { ActionBox } from './action-box.tsx'
import { useSecondAction } from './use-second-action.ts'

type ActionsSectionProps = {
  draft: ResourceDraft<MasterDataResource, object>
  rows: RowProperties
}

/** The actions of a resource: its own, or a row for each field of the model that takes some. */
export function ActionsSection({ draft, rows }: ActionsSectionProps) {
  const t = useTranslate()
  const catalog = useCatalogStore((state) => state.catalog)
  const { resource, pending } = draft
  const { location } = resource
  const category = TransactionActionCategory.forTransactionModel(location.service, location.modelName)
  if (category !== undefined) {
    return (
      <Section title={t('pages:masterDataResourceEditor.action')} testId="actions-section">
        <ActionBox draft={draft} rows={rows} category={category} scope={ROOT_PROGRAM} />
      </Section>
    )
  }
  const model = catalog.getModelFor(location)
  const hiddenIn = ({ declaredBindings, resourceLinks: { zuqMounts } }: MasterDataResource) =>
    staticallyHiddenModelFields({ catalog, location, declaredBindings, zuqMounts })
  const hidden = hiddenIn(resource)
  const hiddenBefore = hiddenIn(pending?.stored ?? resource)
  const fields = (model?.getPropertyEntries() ?? []).flatMap(([name, property]) => {
    const field = model && actionPropertyFieldOf(model, name)
    const isHidden = hidden.has(name)
    // Those of the draft alone go with it, or come back with the other choice.
    const isLeft =
      hiddenBefore.has(name) && resource.actionPropertyBindings.some((group) => group.propertyName === name)
    return field === undefined || (isHidden && !isLeft) ? [] : [{ field, property, isHidden }]
  })
  if (fields.length === 0) return null
  return (
    <Section title={t('pages:masterDataResourceEditor.actions')} count={fields.length} testId="actions-section">
      {fields.map(({ field, property, isHidden }) =>
        isHidden ? (
          <UnsentActions key={field.propertyName} draft={draft} property={property} name={field.propertyName} />
        ) : (
          <ActionFieldRows key={field.propertyName} draft={draft} rows={rows} field={field} property={property} />
        ),
      )}
    </Section>
  )
}

const ROOT_PROGRAM: ProgramScope = { kind: 'rootProgram' }

type UnsentActionsProps = Pick<ActionsSectionProps, 'draft'> & { name: KvxPropertyName; property: ModelProperty }

/** Actions that are stored for a field which does not apply. They can only be taken away. */
function UnsentActions({ draft: { edit }, name: propertyName, property }: UnsentActionsProps) {
  const t = useTranslate()
  const { isEditable } = usePackagePage()
  const language = languageOf(useLanguage())
  const { label, name, tip } = fieldText({ name: propertyName, description: property.description }, language)
  const remove = () => edit((shown) => withoutActions(shown, (each) => each === propertyName))
  return (
    <FieldRow
      field={{ path: propertyName }}
      label={label}
      name={name}
      tip={tip}
      end={isEditable && <RemoveButton name={label} onRemove={remove} />}
    >
      <span className="py-1 text-muted">{t('pages:masterDataResourceEditor.unsentActions')}</span>
    </FieldRow>
  )
}

type ActionFieldRowsProps = ActionsSectionProps & { field: ActionPropertyField; property: ModelProperty }

function ActionFieldRows({ draft, rows, field, property }: ActionFieldRowsProps) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { pkg, isEditable } = usePackagePage()
  const { propertyName, category, isList } = field
  const { resource, edit } = draft
  const programs = resource.actionPropertyBindings.filter((group) => group.propertyName === propertyName)
  const children = pkg.masterDataResources.getArrayElementChildren(resource.id, propertyName)
  const [isOpen, setIsOpen] = useState(true)
  const addBeside = useSecondAction(draft)
  const text = fieldText({ name: propertyName, description: property.description }, language)
  const canAdd = isEditable && (isList || (programs.length === 0 && children.length === 0))
  function add() {
    setIsOpen(true)
    // A resource holds one action for each field: further ones are resources below it.
    if (programs.length > 0 || children.length > 0) addBeside(propertyName)
    else edit((shown) => ({ ...shown, actionPropertyBindings: [...shown.actionPropertyBindings, { propertyName }] }))
  }
  return (
    <>
      <FieldRow
        field={{ path: propertyName }}
        label={text.label}
        name={text.name}
        tip={text.tip}
        isRequired={property.requirement.kind === 'always'}
        group={programs.length > 0 ? { isOpen, onToggle: setIsOpen } : undefined}
      >
        <div className="flex flex-col items-start">
          <ChildLinks resources={children} />
          {canAdd && (
            <Button variant="quiet" size="small" onClick={add} testId={`add-action-${propertyName}`} className="-ml-2">
              <Plus aria-hidden="true" />
              {t('pages:masterDataResourceEditor.add')}
            </Button>
          )}
          {!canAdd && programs.length + children.length === 0 && (
            <span className="py-1 text-muted">{t('pages:resource.notSet')}</span>
          )}
        </div>
      </FieldRow>
      {isOpen &&
        programs.map((_, programIndex) => (
          <ActionBox
            // biome-ignore lint/suspicious/noArrayIndexKey: a program is known by its position alone
            key={programIndex}
            draft={draft}
            rows={rows}
            category={category}
            scope={{ kind: 'actionProperty', propertyName, programIndex }}
            isList={isList}
          />
        ))}
    </>
  )
}
