/*
 * Offers two ways to store a list of records and edits whichever binding the field has. While
 * nothing is bound, the row gets up to two ready-made bindings to add: an element projection with
 * one blank entry, or an array decode with its fields already matched by name. Once one is stored,
 * its `kind` decides both the sentence and the parts under it. The parts pass a whole new binding
 * to `onChange`, which `SentenceRow` stores under the field's path, so sentence and parts read the
 * same data.
 */
import type { ComponentProps } from 'react'
import type { DecodedList } from '#core/editing/resources/user-data/decode-targets.ts'
import type { PlayerField } from '#core/editing/resources/user-data/player-fields.ts'
import { propertiesTaking } from '#core/editing/resources/user-data/player-rows.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import { joinSentences } from '#core/messages/name-list.ts'
import type { FieldMapping } from '#core/model/bindings/user-data/field-mapping.ts'
import type { ModelArrayDecodeBinding } from '#core/model/bindings/user-data/model-array-decode-binding.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '#ui/kit/fields/select.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import type { PlayerEditing } from '#ui/pages/user-data-resource/player-editing.ts'
import { destinationsText, SentenceRow } from '#ui/pages/user-data-resource/sentence-row.tsx'
import { TargetRow } from '#ui/pages/user-data-resource/target-row.tsx'
import { DecodedListRow, elementPropertyText } from './decoded-list-row.tsx'
import { NEW_ENTRY, PickedEntries, usePickedText } from './picked-entries.tsx'
import type { PlayerFieldProps } from './plain-fields.tsx'

/** A list of records: single entries go into the row, or each one becomes an element of a list there. */
export function RecordsField({ editing, field }: PlayerFieldProps<'records'>) {
  const t = useTranslate()
  const { rows } = editing
  const { slot, targets, lists } = field
  const pickedText = usePickedText(editing, field)
  const decodedText = useDecodedText(editing, field)
  // Filling a list starts with the first one on offer; another can be chosen afterwards in the
  // opened parts.
  const [list] = lists
  const additions = (): ComponentProps<typeof SentenceRow>['additions'] => {
    // Both bindings carry a target mount path and are made only for a local one, so without rows,
    // or with rows mounted otherwise, nothing can be added.
    if (rows?.mountPath.kind !== 'local') return []
    const into = { parameterName: slot.name, targetMountPath: rows.mountPath }
    const picked = { ...into, kind: 'elementProjection', entries: [NEW_ENTRY] } as const
    // Each way is offered only if it can lead somewhere: picking needs at least one property in
    // `targets`, filling needs a list. With no targets and one list, the fill button stands alone.
    return [
      ...(targets.length === 0 ? [] : [{ label: t('pages:userDataResourceEditor.pick'), binding: picked }]),
      ...(list === undefined
        ? []
        : [
            {
              label: t('pages:userDataResourceEditor.fillList'),
              binding: {
                ...into,
                kind: 'modelArrayDecode',
                targetPropertyId: list.property.id,
                fieldMappings: sameNamed(field, list),
              } as const,
            },
          ]),
    ]
  }
  return (
    <SentenceRow
      editing={editing}
      field={field}
      sentenceOf={(binding) => {
        // For any other kind the result is `undefined`, which makes `SentenceRow` use its general
        // binding text. `partsOf` below draws nothing for such a binding, so it can be read and
        // removed but not edited here.
        if (binding.kind === 'elementProjection') return joinSentences(t, binding.entries.map(pickedText))
        return binding.kind === 'modelArrayDecode' ? decodedText(binding) : undefined
      }}
      additions={additions()}
      partsOf={(binding, put) => {
        const props = { editing, field, onChange: put }
        if (binding.kind === 'elementProjection') return <PickedEntries {...props} binding={binding} />
        return binding.kind === 'modelArrayDecode' && <DecodedRecords {...props} binding={binding} />
      }}
    />
  )
}

/** What has the same name on both sides is meant by it. */
const sameNamed = ({ elements }: PlayerField<'records'>, { elementProperties }: DecodedList): readonly FieldMapping[] =>
  elements.flatMap(({ name: fieldName, type }) => {
    // The type is checked before the name, and case is ignored: a field `count` is mapped to a
    // property `Count` only if that property can take the field's type. The first match wins, and
    // a field without one gets no mapping at all, so the user has to choose for it.
    const property = propertiesTaking(type, elementProperties).find(
      ({ name }) => name.toLowerCase() === fieldName.toLowerCase(),
    )
    return property === undefined ? [] : [{ fieldName, targetPropertyId: property.id }]
  })

type DecodedRecordsProps = {
  editing: PlayerEditing
  field: PlayerField<'records'>
  binding: ModelArrayDecodeBinding
  onChange: (binding: ModelArrayDecodeBinding) => void
}

/**
 * Everything here hangs on `targetPropertyId`: it selects the list whose element properties are
 * offered, and by which the stored mappings are named.
 */
function DecodedRecords({ editing, field, binding, onChange }: DecodedRecordsProps) {
  const t = useTranslate()
  const { elements, lists, path } = field
  const { targetPropertyId, fieldMappings } = binding
  // Undefined when the stored property is not among the lists on offer. The field rows then have
  // no options, yet their stored mappings are still shown and can be removed.
  const list = lists.find(({ property }) => property.id === targetPropertyId)
  // Choosing another list matches the fields by name anew, because the old mappings hold property
  // ids from the elements of the former list. `idSourceField` is kept, since it names a field of
  // the record and not a property of the list.
  return (
    <>
      <DecodedListRow
        editing={editing}
        path={path}
        lists={lists}
        chosen={targetPropertyId}
        onChoose={(next) =>
          onChange({ ...binding, targetPropertyId: next.property.id, fieldMappings: sameNamed(field, next) })
        }
      />
      <ElementIdRow editing={editing} field={field} binding={binding} onChange={onChange} />
      {elements.map((slot) => {
        const key = fieldMappings.find(({ fieldName }) => fieldName === slot.name)?.targetPropertyId
        // The mappings of all other fields. A choice puts the new mapping behind them, so a field
        // ends up with exactly one and moves to the end: from `[a, b]`, a new choice for `a` gives
        // `[b, a]`.
        const others = fieldMappings.filter(({ fieldName }) => fieldName !== slot.name)
        return (
          <TargetRow
            key={slot.name}
            slot={slot}
            path={`${path}.${slot.name}`}
            level={1}
            isEditable={editing.isEditable}
            target={key && { key, text: elementPropertyText(list, key, t) }}
            options={propertiesTaking(slot.type, list?.elementProperties ?? []).map(({ id, name }) => ({
              value: id,
              label: name,
            }))}
            onChoose={(id) =>
              onChange({
                ...binding,
                fieldMappings: [...others, { fieldName: slot.name, targetPropertyId: PropertyId.trusted(id) }],
              })
            }
            onRemove={() => onChange({ ...binding, fieldMappings: others })}
          />
        )
      })}
    </>
  )
}

/**
 * The option value that the select shows while `idSourceField` is undefined. It serves the select
 * alone.
 */
const NOT_SET = 'notSet'

/** By what the game knows an element again. */
function ElementIdRow({ editing, field: { elements, path }, binding, onChange }: DecodedRecordsProps) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  // `others` is the binding without its id field. Clearing the choice passes on just this, so the
  // member is left out altogether instead of being present as undefined.
  const { idSourceField, ...others } = binding
  // Offers the string fields, plus the stored field whatever its type, so that the select can
  // still show it. If `idSourceField` names a number field `level`, that one is listed beside the
  // strings until another is chosen.
  const texts = elements.filter(
    ({ name, type }) => name === idSourceField || (type.kind === 'primitive' && type.primitiveType === 'string'),
  )
  const options = [
    { value: NOT_SET, label: t('pages:resource.notSet') },
    ...texts.map((slot) => ({ value: `${slot.name}`, label: fieldText(slot, language).label })),
  ]
  const value = idSourceField ?? NOT_SET
  const label = t('pages:userDataResourceEditor.elementId')
  // If the stored name belongs to no element of the record, no option matches it, and the
  // read-only view shows the bare name.
  return (
    <FieldRow field={{ path: `${path}.idSourceField` }} label={label} level={1}>
      {editing.isEditable ? (
        <Select
          value={value}
          onValueChange={(chosen) => {
            // Looking the chosen text up among the elements gives back a typed field name. When
            // none matches, as for the "not set" option, the id field is dropped.
            const source = texts.find(({ name }) => name === chosen)?.name
            onChange(source === undefined ? others : { ...others, idSourceField: source })
          }}
        >
          <SelectTrigger aria-label={label} testId="element-id" className="h-7!">
            <SelectValue />
          </SelectTrigger>
          <SelectContent>
            {options.map((option) => (
              <SelectItem key={option.value} value={option.value}>
                {option.label}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
      ) : (
        <span className="py-1">{options.find((option) => option.value === value)?.label ?? value}</span>
      )}
    </FieldRow>
  )
}

function useDecodedText(
  { propertyText }: PlayerEditing,
  { elements, lists }: PlayerField<'records'>,
): (binding: ModelArrayDecodeBinding) => string {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  return ({ targetPropertyId, fieldMappings }) => {
    // The mapped ids belong to the elements of the list, not to the row, so they are named with
    // the help of the chosen list. `propertyText` is asked only for the list property itself.
    const list = lists.find(({ property }) => property.id === targetPropertyId)
    const destinations = fieldMappings.map(({ fieldName, targetPropertyId: id }) => {
      const slot = elements.find(({ name }) => name === fieldName)
      return {
        value: slot === undefined ? fieldName : fieldText(slot, language).label,
        property: elementPropertyText(list, id, t),
      }
    })
    return t('pages:userDataResourceEditor.decoded', {
      list: propertyText(targetPropertyId),
      values: destinationsText(t, destinations),
    })
  }
}
