import { type ChangeEvent, type KeyboardEvent, type Ref, useId, useState } from 'react'
import { classNames } from '#ui/kit/class-names.ts'
import { Input } from './input.tsx'
import { TextArea } from './text-area.tsx'

type SuggestingInputProps = {
  /** Only of code. */
  ref?: Ref<HTMLTextAreaElement>
  value: string
  onType: (text: string, caret: number) => void
  /** What can stand where the caret is; any other text can, too. */
  suggestions: readonly string[]
  onTake: (suggestion: string) => void
  /** What people know it by. */
  noteOf?: (suggestion: string) => string | undefined
  /** Shows what there is to choose from as soon as an empty field has the focus. */
  opensWhenEmpty?: boolean
  /** For keys that the list does not take. */
  onKeyDown?: (event: KeyboardEvent<HTMLInputElement | HTMLTextAreaElement>) => void
  onFocus?: () => void
  onBlur?: () => void
  /** Shown whole, on as many lines as it needs. */
  isCode?: boolean
  'data-draft'?: true | undefined
  'aria-label': string
  'aria-invalid'?: boolean
  'aria-describedby'?: string | undefined
  testId?: string
}

/** A field for any text, with a list of what is probably meant. Enter takes the marked one, and Escape closes the list. */
export function SuggestingInput(props: SuggestingInputProps) {
  const { value, onType, suggestions, noteOf, onTake, onFocus, onBlur, testId, ref, ...rest } = props
  const { opensWhenEmpty = false, isCode = false, ...field } = rest
  /** Nothing while the list is closed. */
  const [activeIndex, setActiveIndex] = useState<number>()
  const listId = useId()
  const active = activeIndex === undefined ? undefined : suggestions[Math.min(activeIndex, suggestions.length - 1)]
  function take(suggestion: string) {
    setActiveIndex(undefined)
    onTake(suggestion)
  }
  function onKeyDown(event: KeyboardEvent<HTMLInputElement | HTMLTextAreaElement>) {
    if (event.nativeEvent.isComposing) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step !== undefined && suggestions.length > 0) {
      setActiveIndex(((activeIndex ?? -step) + step + suggestions.length) % suggestions.length)
    } else if (active !== undefined && event.key === 'Enter') take(active)
    else {
      // Also when nothing fits the text: the list would open as soon as that is taken back.
      if (event.key === 'Escape') setActiveIndex(undefined)
      if (event.key !== 'Escape' || active === undefined) return props.onKeyDown?.(event)
    }
    event.preventDefault()
    event.stopPropagation()
  }
  const input = {
    ...field,
    'aria-autocomplete': 'list',
    'aria-controls': active === undefined ? undefined : listId,
    'aria-activedescendant': active === undefined ? undefined : `${listId}-${suggestions.indexOf(active)}`,
    value,
    onChange({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) {
      setActiveIndex(0)
      onType(target.value, target.selectionStart ?? target.value.length)
    },
    onKeyDown,
    onFocus() {
      onFocus?.()
      if (opensWhenEmpty && value === '') setActiveIndex(0)
    },
    onClick: () => setActiveIndex(0),
    onBlur() {
      setActiveIndex(undefined)
      onBlur?.()
    },
    spellCheck: false,
    autoComplete: 'off',
    className: isCode ? 'block font-mono' : undefined,
    ...(testId !== undefined && { testId }),
  } as const
  return (
    <div className="relative min-w-0 flex-1">
      {isCode ? (
        <TextArea {...input} ref={ref} aria-haspopup="listbox" onEnter={() => {}} />
      ) : (
        <Input {...input} role="combobox" aria-expanded={active !== undefined} />
      )}
      {active !== undefined && (
        <div
          id={listId}
          role="listbox"
          aria-label={field['aria-label']}
          className="absolute top-full right-0 z-20 mt-1 max-h-60 min-w-[max(100%,12rem)] overflow-y-auto rounded-md border border-border bg-raised p-1 shadow-raised"
        >
          {suggestions.map((suggestion, index) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the input holds the focus and takes the keys
            <div
              key={suggestion}
              id={`${listId}-${index}`}
              role="option"
              ref={suggestion === active ? showWhole : undefined}
              tabIndex={-1}
              aria-selected={suggestion === active}
              // A press would take the focus from the input.
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => take(suggestion)}
              className={classNames(
                'select-none break-words rounded-sm px-2 py-1 hover:bg-hover aria-selected:bg-hover',
                isCode && 'font-mono',
              )}
            >
              {suggestion}
              {noteOf?.(suggestion) && <span className="text-muted"> {noteOf(suggestion)}</span>}
            </div>
          ))}
        </div>
      )}
    </div>
  )
}

/** The marked one may be far down the list, or below the edge of the page. */
const showWhole = (option: HTMLElement | null): void => option?.scrollIntoView({ block: 'nearest' })
