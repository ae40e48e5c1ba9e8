import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import { languageOf } from '#core/messages/language.ts'
import { classNames } from '#ui/kit/class-names.ts'
import type { DialogForm } from '#ui/kit/dialogs/use-dialog-form.ts'
import { FormField, FormItem, FormMessage } from '#ui/kit/fields/form-field.tsx'
import { FIELD_CLASSES } from '#ui/kit/fields/input.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { keyOfEntry, type ModelEntry, searchModels } from './model-search.ts'

type ModelListProps = {
  readonly form: DialogForm<{ readonly model: string }>
  readonly entries: readonly ModelEntry[]
  /** Namespaces all have one name; what they are for tells them apart, and their service. */
  readonly areRoots: boolean
  /** For the answers that depend on the model. */
  readonly onChoose: () => void
}

/** A search field over its hits. The one that is marked is chosen, so that Enter goes on with it. */
export function ModelList({ form, entries, areRoots, onChoose }: ModelListProps) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const [search, setSearch] = useState('')
  const listId = useId()
  const list = useRef<HTMLDivElement>(null)
  const value = form.values.model
  const hits = searchModels(entries, search, language)
  const activeIndex = hits.findIndex((entry) => keyOfEntry(entry) === value)

  // biome-ignore lint/correctness/useExhaustiveDependencies: follows the chosen entry
  useEffect(() => {
    list.current?.querySelector('[aria-selected=true]')?.scrollIntoView({ block: 'nearest' })
  }, [value])

  function choose(entry: ModelEntry | undefined) {
    form.setValue('model', entry === undefined ? '' : keyOfEntry(entry))
    onChoose()
  }
  function onKeyDown(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return
    const step = { ArrowDown: 1, ArrowUp: -1, PageDown: 5, PageUp: -5 }[event.key]
    if (step === undefined) return
    event.preventDefault()
    choose(hits[Math.min(Math.max(activeIndex + step, 0), hits.length - 1)])
  }

  return (
    <FormField form={form} name="model">
      <FormItem>
        <input
          type="text"
          role="combobox"
          aria-expanded="true"
          aria-autocomplete="list"
          aria-controls={listId}
          aria-activedescendant={activeIndex === -1 ? undefined : `${listId}-${activeIndex}`}
          aria-label={t('dialogs:createResource.searchModel')}
          placeholder={t('dialogs:createResource.searchModel')}
          autoComplete="off"
          spellCheck={false}
          value={search}
          onChange={(event) => {
            setSearch(event.target.value)
            choose(searchModels(entries, event.target.value, language)[0])
          }}
          onKeyDown={onKeyDown}
          data-testid="model-search"
          className={FIELD_CLASSES}
        />
        <div
          ref={list}
          id={listId}
          role="listbox"
          aria-label={t('dialogs:createResource.model')}
          data-testid="model-list"
          // A long list keeps its height while it is searched.
          className={classNames('overflow-y-auto rounded-md border border-border p-1', entries.length > 5 && 'h-64')}
        >
          {hits.map((entry, index) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the search field holds the focus and takes the keys
            <div
              key={keyOfEntry(entry)}
              id={`${listId}-${index}`}
              role="option"
              tabIndex={-1}
              aria-selected={index === activeIndex}
              onClick={() => choose(entry)}
              className="select-none rounded-sm px-2 py-1 hover:bg-hover aria-selected:bg-selected"
            >
              <span className="block break-words">{areRoots ? entry.explanation : entry.name}</span>
              <span className="block break-words text-muted text-sm">
                {areRoots ? entry.service.displayName : entry.explanation}
              </span>
            </div>
          ))}
          {hits.length === 0 && (
            <p role="status" className="px-2 py-1 text-muted">
              {t('dialogs:createResource.noModel')}
            </p>
          )}
        </div>
        <FormMessage />
      </FormItem>
    </FormField>
  )
}
