/*
 * Renders one part of an entry as a row: left out, put into a property, or compared with a value.
 * The part belongs to the caller, and the row itself remembers only a source that is picked but
 * not complete. A new source goes through `partFrom` and a new value through `partOfValue`, and
 * `take` splits the result into that memory and a report to the caller. A row that is not editable
 * shows plain text instead of the fields.
 */
import { useState } from 'react'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { PropertyField } from '#ui/pages/resource/property-field.tsx'
import { SourceField } from '#ui/pages/resource/source-field.tsx'
import { PropertyValueEditor } from '#ui/pages/value-editors/property-value-editor.tsx'
import { valueText } from '#ui/pages/value-editors/value-text.ts'
import { type EntryPart, partFrom, partOfValue } from './entry-parts.ts'

type PartRowProps = {
  slot: Parameters<typeof fieldText>[0]
  path: string
  level: number
  isEditable: boolean
  /** Absent for a part that cannot be compared with a value. */
  type: CatalogSchemaType | undefined
  part: EntryPart
  /** The properties that take it. */
  options: readonly SearchableOption[]
  propertyText: (id: PropertyId) => string
  onChange: (part: EntryPart) => void
}

export function PartRow(props: PartRowProps) {
  const { slot, path, level, isEditable, type, part, options, propertyText, onChange } = props
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const text = fieldText(slot, language)
  // Set while a source still lacks its property or value. For example, a part with the value
  // "daily" and two candidate properties stays "daily" after a switch to the property source,
  // while this becomes 'domainProperty' and opens the select. Closing the select clears it, and if
  // no property was chosen the row shows the value again.
  const [choosing, setChoosing] = useState<ReturnType<typeof partFrom>['choosing']>()
  function take(next: ReturnType<typeof partFrom>) {
    setChoosing(next.choosing)
    // Comparing by identity is enough, because `partFrom` hands back the present part itself when
    // nothing is to change. The caller then gets no edit without an effect.
    if (next.part !== part) onChange(next.part)
  }
  const source = choosing ?? part.kind
  // Undefined while a property is still being chosen for a part that holds a value, so the select
  // starts without a selection.
  const propertyId = source === 'domainProperty' && part.kind === 'domainProperty' ? part.propertyId : undefined
  const property = propertyId && propertyText(propertyId)
  const shown =
    property ??
    (part.kind === 'static' && type
      ? valueText(part.value, { type, name: slot.name }, language)
      : t('pages:resource.notSet'))
  return (
    <FieldRow field={{ path }} {...text} level={level}>
      {isEditable ? (
        <SourceField
          source={source}
          sources={() => [
            { source: 'skip' },
            { source: 'domainProperty', isUnavailable: options.length === 0 },
            ...(type === undefined ? [] : [{ source: 'static' as const }]),
          ]}
          onChooseSource={(next) => take(partFrom(next, part, options))}
        >
          {source === 'domainProperty' && (
            <PropertyField
              value={propertyId}
              valueLabel={property}
              optionsOf={() => options}
              onChoose={(id) => onChange({ kind: 'domainProperty', propertyId: PropertyId.trusted(id) })}
              defaultOpen={choosing !== undefined}
              onClose={() => setChoosing(undefined)}
            />
          )}
          {source === 'static' && type !== undefined && (
            <PropertyValueEditor
              label={text.label}
              type={type}
              value={part.kind === 'static' ? part.value : null}
              onChange={(value) => take(partOfValue(value))}
            />
          )}
        </SourceField>
      ) : (
        <span className="select-text break-words py-1">{shown}</span>
      )}
    </FieldRow>
  )
}
