import { Plus } from 'lucide-react'
import { useState } from 'react'
import { ActionCategory } from '#core/catalog/actions/action-category.ts'
import type { ModelProperty } from '#core/catalog/models/model-catalog.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import type { ProgramScope } from '#core/model/resources/master-data/program-scopes.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { staticallyHiddenModelFields } from '#core/rows/binding-analysis/hidden-fields.ts'
import {
  type ActionPropertyField,
  actionPropertyFieldOf,
} from '#core/transforms/binding-checks/documents/action-property-infos.ts'
import { Button } from '#ui/kit/button.tsx'
import { Section } from '#ui/kit/layout/section.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { ChildLinks } from '#ui/pages/master-data-resource/child-links.tsx'
import type { RowProperties } from '#ui/pages/master-data-resource/fields/binding-editing.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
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
  const { location, declaredBindings, resourceLinks } = draft.resource
  const { zuqMounts } = resourceLinks
  const category = ActionCategory.forTransactionModel(location.service, location.modelName)
  if (category !== undefined) {
    return (
      <Section title={t('pages:masterDataResourceEditor.action')} testId="actions-section">
        <ActionBox draft={draft} rows={rows} category={category} scope={ROOT_PROGRAM} />
      </Section>
    )
  }
  const model = catalog.getModelFor(location)
  const hidden = staticallyHiddenModelFields({ catalog, location, declaredBindings, zuqMounts })
  const fields = (model?.getPropertyEntries() ?? []).flatMap(([name, property]) => {
    const field = model && !hidden.has(name) ? actionPropertyFieldOf(model, name) : undefined
    return field === undefined ? [] : [{ field, property }]
  })
  if (fields.length === 0) return null
  return (
    <Section title={t('pages:masterDataResourceEditor.actions')} count={fields.length} testId="actions-section">
      {fields.map(({ field, property }) => (
        <ActionFieldRows key={field.propertyName} draft={draft} rows={rows} field={field} property={property} />
      ))}
    </Section>
  )
}

const ROOT_PROGRAM: ProgramScope = { kind: 'rootProgram' }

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
