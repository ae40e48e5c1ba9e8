import { Plus, X } from 'lucide-react'
import type { ListElement } from '#core/editing/domain-type/views/action-targets.ts'
import type { PropertyView } from '#core/editing/domain-type/views/read-view.ts'
import { Button } from '#ui/kit/button.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { Choice } from './choice.tsx'
import { emptyEntry, type ListEntryDraft, NO_VALUE } from './override-drafts.ts'
import { SourceField } from './value-fields.tsx'

type ListEntriesProps = {
  entries: readonly ListEntryDraft[]
  element: ListElement | undefined
  properties: readonly Pick<PropertyView, 'id' | 'name' | 'type'>[]
  disabled: boolean
  onChange: (entries: readonly ListEntryDraft[]) => void
}

type FieldDraft = Extract<ListEntryDraft, { readonly kind: 'fields' }>['fields'][number]

/** The entries of a list that is handed to a parameter: single values, or records of a few fields. */
export function ListEntries({ entries, element, properties, disabled, onChange }: ListEntriesProps) {
  const t = useTranslate()
  const label = t('pages:domainTypeEditor.valueSource.value')
  const replace = (index: number, entry: ListEntryDraft) => onChange(entries.with(index, entry))
  return (
    <ul className="flex flex-col gap-1">
      {entries.map((entry, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: entries have nothing but their places
        <li key={index} className="flex items-start gap-1">
          {entry.kind === 'value' ? (
            <SourceField
              label={label}
              source={entry.source}
              type={element?.kind === 'scalar' ? element.primitiveType : undefined}
              properties={properties}
              disabled={disabled}
              onChange={(source) => replace(index, { kind: 'value', source })}
            />
          ) : (
            <EntryFields
              fields={entry.fields}
              element={element}
              properties={properties}
              disabled={disabled}
              onChange={(fields) => replace(index, { kind: 'fields', fields })}
            />
          )}
          <RemoveButton disabled={disabled} onRemove={() => onChange(entries.toSpliced(index, 1))} />
        </li>
      ))}
      {!disabled && (
        <li>
          <Button variant="quiet" size="small" onClick={() => onChange([...entries, emptyEntry(element)])}>
            <Plus aria-hidden="true" />
            {t('pages:domainTypeEditor.delegatedActions.overrides.addEntry')}
          </Button>
        </li>
      )}
    </ul>
  )
}

type EntryFieldsProps = Omit<ListEntriesProps, 'entries' | 'onChange'> & {
  fields: readonly FieldDraft[]
  onChange: (fields: readonly FieldDraft[]) => void
}

function EntryFields({ fields, element, properties, disabled, onChange }: EntryFieldsProps) {
  const t = useTranslate()
  const known = element?.kind === 'fields' ? element.fields : []
  const free = known.filter(({ name }) => !fields.some((field) => field.name === name))
  return (
    <div className="flex min-w-0 flex-1 flex-col gap-1 border-border border-l pl-2">
      {fields.map((field, index) => {
        const names = [...new Set([field.name, ...free.map(({ name }) => name)])].filter((name) => name !== '')
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a field may have no name yet
          <div key={index} className="flex items-start gap-1">
            <span className="w-32 shrink-0">
              <Choice
                label={t('pages:domainTypeEditor.delegatedActions.overrides.field')}
                value={field.name}
                options={names.map((name) => ({ value: name, label: name }))}
                disabled={disabled}
                onChoose={(name) => onChange(fields.with(index, { ...field, name }))}
              />
            </span>
            <SourceField
              label={field.name}
              source={field.source}
              type={known.find(({ name }) => name === field.name)?.primitiveType}
              properties={properties}
              disabled={disabled}
              onChange={(source) => onChange(fields.with(index, { ...field, source }))}
            />
            <RemoveButton disabled={disabled} onRemove={() => onChange(fields.toSpliced(index, 1))} />
          </div>
        )
      })}
      {!disabled && free.length > 0 && (
        <Button
          variant="quiet"
          size="small"
          onClick={() => onChange([...fields, { name: free[0]?.name ?? '', source: NO_VALUE }])}
          className="self-start"
        >
          <Plus aria-hidden="true" />
          {t('pages:domainTypeEditor.delegatedActions.overrides.addField')}
        </Button>
      )}
    </div>
  )
}

type RemoveButtonProps = { disabled: boolean; onRemove: () => void; testId?: string }

export function RemoveButton({ disabled, onRemove, testId }: RemoveButtonProps) {
  const t = useTranslate()
  return (
    <Button
      variant="quiet"
      size="icon"
      aria-label={t('pages:domainTypeEditor.delegatedActions.remove')}
      disabled={disabled}
      onClick={onRemove}
      testId={testId}
      className="mt-1"
    >
      <X aria-hidden="true" />
    </Button>
  )
}
