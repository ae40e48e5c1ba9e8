/*
 * Draws an object field as a row of its own and, while it is open, a row for each visible member
 * below it. Members are drawn through the Field that is passed in; BindingField passes itself, so
 * an object within an object comes back here one level deeper. The object can be left out, filled
 * part by part or filled as a whole, and the bindings at and below its path tell which. Changes go
 * through edit of the context, and the new bindings come back as props.
 */
import { useContext, useState } from 'react'
import { TransactionActionCategory } from '#core/catalog/actions/action-category.ts'
import { getInnerModelFormFields } from '#core/catalog/schema/form-schema.ts'
import { acceptsNull } from '#core/catalog/schema/schema-slot-values.ts'
import type { InnerModelSchemaType } from '#core/catalog/schema/schema-type.ts'
import { createBindingDraftReader } from '#core/editing/bindings/draft-reader.ts'
import { isFieldLeftOut } from '#core/editing/bindings/field-presence.ts'
import { putBindingsAt } from '#core/editing/bindings/put-binding.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Switch } from '#ui/kit/fields/check-box.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { isWithinField, useHiddenFields } from '#ui/pages/resource/field-guide.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { SourceField } from '#ui/pages/resource/source-field.tsx'
import { useKeptParts } from '#ui/pages/resource/use-kept-modes.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { ActionNameField } from './action-name-field.tsx'
import { BindingEditingContext } from './binding-editing.ts'
import type { HolderFieldProps } from './binding-field-props.ts'
import { BindingText } from './binding-text.tsx'
import { BindingValue } from './binding-value.tsx'
import { filledField, fillFrom, switchObject } from './field-changes.ts'
import { sourcesOfWhole } from './offered-sources.ts'
import { visibleFields } from './visible-fields.ts'

/** An object inside the model, filled field by field. */
export function InnerModelField({
  field: slot,
  path,
  bindings,
  level = 0,
  label,
  end,
  type,
  Field,
}: HolderFieldProps<InnerModelSchemaType>) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const catalog = useCatalogStore((state) => state.catalog)
  const { scope, isEditable, edit } = useContext(BindingEditingContext)
  // What the holder passes as end takes the place of the switch, so the object cannot be switched
  // off here.
  const isOptional = acceptsNull(slot) && end === undefined
  const reader = createBindingDraftReader(bindings)
  const whole = reader.at(path)
  // A static value is no whole in this sense: it is the object itself, such as { scope: 'day' },
  // and its members are still edited one by one. A placeholder, for example, replaces all of them.
  const isWhole = whole !== undefined && whole.kind !== 'static' && whole.kind !== 'skip'
  const isPresent = !isOptional || !isFieldLeftOut(bindings, path)
  // This is only the start: a present object at level 0 or 1 is open, one at level 2 is closed.
  const [isExpanded, setIsExpanded] = useState(isPresent && level < OPEN_LEVELS)
  // The wish to have it open outlasts a time as a whole, so the members are in view again once
  // they fill it.
  const isOpen = isExpanded && isPresent && !isWhole
  const place = { scope, path }
  useHiddenFields(!isOpen && isPresent && !isWhole, {
    // The row of the object itself is in view even when closed, so only fields below it count as
    // hidden.
    holds: (field) => field.path !== path && isWithinField(field, place),
    open: () => setIsExpanded(true),
  })
  const text = fieldText(slot, language)
  const { keep, kept } = useKeptParts<RuntimeValueBinding>(path)
  const field = filledField(scope, path, type)
  const { fillsModelRow } = field
  const source = isWhole ? whole.kind : 'fields'
  // A closed object asks for no members. As deep ones start closed, this also ends the drawing of
  // a model that holds itself.
  const members = isOpen ? visibleFields(getInnerModelFormFields(catalog, type), { bindings, path }) : []
  const category = TransactionActionCategory.forTransactionModel(type.service, type.modelName)
  return (
    <>
      <FieldRow
        field={place}
        label={label ?? text.label}
        name={label === undefined ? text.name : undefined}
        tip={text.tip}
        isRequired={!isOptional && label === undefined}
        level={level}
        group={isPresent && !isWhole ? { isOpen, onToggle: setIsExpanded } : undefined}
        end={
          end ??
          (isEditable && isOptional && (
            <Switch
              aria-label={text.label}
              checked={isPresent}
              onCheckedChange={(isOn) => {
                // Switched on it also opens, so that the values with which its members begin are
                // in view.
                setIsExpanded(isOn)
                edit((all) => switchObject(all, path, type, isOn))
              }}
            />
          ))
        }
      >
        {!isPresent && <span className="py-1 text-muted">{t('pages:resource.notSet')}</span>}
        {isWhole && !isEditable && <BindingText binding={whole} type={type} name={slot.name} />}
        {isPresent && isEditable && (isWhole || !fillsModelRow) && (
          <SourceField
            source={source}
            sources={() => sourcesOfWhole('fields', source, { fillsModelRow })}
            onChooseSource={(next) => {
              // The parts have to be kept before the edit below replaces them: after a change from
              // limit.scope = 'week' to a placeholder, choosing 'fields' brings 'week' back. While
              // the object is filled as a whole nothing is kept, or the placeholder would take the
              // place of those parts.
              if (!isWhole) keep(bindings)
              if (next === 'fields') setIsExpanded(true)
              if (next === 'fields' || next === 'placeholder') edit((all) => fillFrom(all, path, next, kept()))
            }}
          >
            {isWhole && (
              <BindingValue
                field={field}
                name={slot.name}
                binding={whole}
                isChoosing={false}
                onChange={(binding) => edit((all) => putBindingsAt(all, path, [binding]))}
                onChosen={() => {}}
              />
            )}
          </SourceField>
        )}
      </FieldRow>
      {members.map((member) => {
        // The members get the whole list of the object and find their own part by path.
        const inside = {
          field: member,
          path: BindingParameterPath.child(path, member.name),
          bindings,
          level: level + 1,
        }
        // A member without a binding counts as fixed, so an action that is not yet named gets the
        // field for action names too. Filled by a placeholder or a property it is drawn by the
        // general field.
        const isFixed = (reader.at(inside.path)?.kind ?? 'static') === 'static'
        return isEditable && isFixed && category !== undefined && member.name === ACTION_NAME_FIELD ? (
          <ActionNameField key={member.name} {...inside} category={category} />
        ) : (
          <Field key={member.name} {...inside} />
        )
      })}
    </>
  )
}

/** Of the objects that stand for an action. */
const ACTION_NAME_FIELD = 'action'

/** So deep an object is open from the start. */
const OPEN_LEVELS = 2
