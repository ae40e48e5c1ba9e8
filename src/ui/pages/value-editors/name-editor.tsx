import { useState } from 'react'
import { type SentName, sentNamesOf } from '#core/editing/bindings/sent-names.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { Result } from '#core/values/result.ts'
import { filterOptions } from '#ui/kit/fields/option-filter.ts'
import { SuggestingInput } from '#ui/kit/fields/suggesting-input.tsx'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { useValueField } from './use-value-field.ts'
import type { CommitMode } from './value-editor.ts'

type ListedNameProps = {
  /** Those that exist. Asked when the field gets the focus, because it looks at rows. */
  namesOf: () => readonly SentName[]
  value: string
  /** Null takes the name away. */
  onChange: (value: StaticValue) => void
  commitOn?: CommitMode | undefined
  label: string
  isInvalid: boolean
  describedBy?: string | undefined
  testId?: string
}

const MOST_NAMES = 100

/** The name of something that the project has: a mistyped one would be sent without a word, so that all are listed. */
export function ListedName(props: ListedNameProps) {
  const { namesOf, value, onChange, commitOn = 'change', label, isInvalid, describedBy, testId = 'field-name' } = props
  const [names, setNames] = useState<readonly SentName[]>([])
  const { drop, fieldProps } = useValueField({
    name: label,
    value,
    textOf: (name) => String(name ?? ''),
    read: (typed) => Result.success(typed === '' ? null : typed),
    onChange,
    commitOn,
  })
  const { value: text, onChange: onType, ...field } = fieldProps
  const options = names.map(({ name, texts }) => ({ value: name, label: name, description: texts }))
  const whole = options.find((option) => option.value === text)
  // Enter takes the first one, which must be what was typed.
  const hits = whole === undefined ? filterOptions(options, text) : [whole, ...options.filter((each) => each !== whole)]
  return (
    <SuggestingInput
      {...field}
      value={text}
      onType={(typed) => onType({ target: { value: typed } })}
      suggestions={hits.slice(0, MOST_NAMES).map((option) => option.label)}
      noteOf={(suggestion) => names.find(({ name }) => name === suggestion)?.texts}
      onTake={(name) => {
        drop()
        if (name !== value) onChange(name)
      }}
      opensWhenEmpty
      onFocus={() => setNames(namesOf())}
      aria-label={label}
      aria-invalid={isInvalid}
      aria-describedby={describedBy}
      testId={testId}
    />
  )
}

type NameEditorProps = Omit<ListedNameProps, 'namesOf'> & {
  /** Whose entries the name is one of. */
  location: KvxResourceLocation
  /** Offers what it sends itself, and all that it depends on. */
  pkg: Package
}

/** The name of an entry of master data. */
export function NameEditor({ location, pkg, ...props }: NameEditorProps) {
  const { project } = useProjectPage()
  const catalog = useCatalogStore((state) => state.catalog)
  return <ListedName {...props} namesOf={() => sentNamesOf({ project, pkg, catalog, location })} />
}
