/*
 * Edits an element projection entry by entry and words the same entries as text. No state is kept
 * here: a change to one part builds a new entry, `withEntry` puts it into the binding by position,
 * and the result goes out through `onChange`, to come back as a prop. The wording serves twice,
 * for the numbered headers drawn here and for the closed sentence of the records field.
 */
import type { PlayerField } from '#core/editing/resources/user-data/player-fields.ts'
import { propertiesTaking } from '#core/editing/resources/user-data/player-rows.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import { NameList } from '#core/messages/name-list.ts'
import type {
  ElementProjectionBinding,
  ElementProjectionEntry,
} from '#core/model/bindings/user-data/element-projection-binding.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import { partOfRecord, withEntry, withRecordPart } from '#ui/pages/user-data-resource/entry-parts.ts'
import { PartRow } from '#ui/pages/user-data-resource/part-row.tsx'
import type { PlayerEditing } from '#ui/pages/user-data-resource/player-editing.ts'
import { AddButton, destinationsText } from '#ui/pages/user-data-resource/sentence-row.tsx'
import { valueText } from '#ui/pages/value-editors/value-text.ts'

type PickedEntriesProps = {
  editing: PlayerEditing
  field: PlayerField<'records'>
  binding: ElementProjectionBinding
  onChange: (binding: ElementProjectionBinding) => void
}

/**
 * Has neither conditions nor destinations yet. The one object is shared by every place that adds
 * an entry, so it must not be changed in place.
 */
export const NEW_ENTRY: ElementProjectionEntry = { selectors: [], projections: [] }

/** Single entries of a list: which ones are meant, and where their values go. */
export function PickedEntries({ editing, field, binding, onChange }: PickedEntriesProps) {
  const t = useTranslate()
  const { isEditable, optionsOf, propertyText } = editing
  const { elements, targets, path } = field
  const { entries } = binding
  const entryText = usePickedText(editing, field)
  // A lone entry has no header, so its fields sit at level 1 and it has no remove button of its
  // own. From two entries on, each gets a header at level 1 and its fields move to level 2. Paths
  // count from 0 but the shown positions from 1: the entry at `[1]` is headed as 2.
  const isSingle = entries.length === 1
  // Callers pass `undefined` to take an entry out, and `entries.length` as the index to add one
  // behind the last: with entries at 0 and 1, the new one goes to 2.
  const change = (index: number, entry: ElementProjectionEntry | undefined) =>
    onChange(withEntry(binding, index, entry))
  return (
    <>
      {entries.map((entry, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: entries have no name, and those behind a removed one take its place
        <div key={index}>
          {!isSingle && (
            <FieldRow
              field={{ path: `${path}[${index}]` }}
              label={t('pages:userDataResourceEditor.entry', { position: index + 1 })}
              level={1}
              end={isEditable && <RemoveButton name={`${index + 1}`} onRemove={() => change(index, undefined)} />}
            >
              <span className="py-1 text-muted">{entryText(entry)}</span>
            </FieldRow>
          )}
          {elements.map((slot) => (
            <PartRow
              key={slot.name}
              slot={slot}
              path={`${path}[${index}].${slot.name}`}
              level={isSingle ? 1 : 2}
              isEditable={isEditable}
              type={slot.type.kind === 'innerModel' || slot.type.kind === 'array' ? undefined : slot.type}
              part={partOfRecord(entry, slot.name)}
              options={optionsOf(propertiesTaking(slot.type, targets))}
              propertyText={propertyText}
              onChange={(part) => change(index, withRecordPart(entry, slot.name, part))}
            />
          ))}
        </div>
      ))}
      {isEditable && (
        <div className="pl-4">
          <AddButton
            label={t('pages:userDataResourceEditor.pickMore')}
            onAdd={() => change(entries.length, NEW_ENTRY)}
          />
        </div>
      )}
    </>
  )
}

/**
 * Shown in a condition whose value is still null, or whose field is not among the elements of the
 * record.
 */
const NOT_CHOSEN = '…'

/** "Of the entries where the reset is daily: value → Counter.today". */
export function usePickedText(
  { propertyText }: PlayerEditing,
  { elements }: PlayerField<'records'>,
): (entry: ElementProjectionEntry) => string {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  // Falls back to the raw name, so an entry that names a field the record does not have can still
  // be read.
  const labelOf = (name: KvxPropertyName): string => {
    const slot = elements.find((element) => element.name === name)
    return slot === undefined ? name : fieldText(slot, language).label
  }
  // The hooks have run by now and this is a plain function, so callers may pass it to `map` for
  // any number of entries.
  return ({ selectors, projections }) => {
    const conditions = selectors.map(({ fieldName, value }) => {
      const slot = elements.find(({ name }) => name === fieldName)
      const text = slot === undefined || value === null ? NOT_CHOSEN : valueText(value, slot, language)
      return t('pages:userDataResourceEditor.condition', { field: labelOf(fieldName), value: text })
    })
    const destinations = projections.map(({ fieldName, targetPropertyId }) => ({
      value: labelOf(fieldName),
      property: propertyText(targetPropertyId),
    }))
    // Without selectors the context stays undefined, so the text does not speak of conditions; one
    // selector is enough for the "where" form.
    return t('pages:userDataResourceEditor.picked', {
      context: conditions.length === 0 ? undefined : 'where',
      conditions: NameList.format(t, conditions),
      values: destinationsText(t, destinations),
    })
  }
}
