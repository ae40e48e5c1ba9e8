import { Check, ChevronDown } from 'lucide-react'
import { Fragment, type KeyboardEvent, type RefObject, useEffect, useId, useRef, useState } from 'react'
import { createPortal, flushSync } from 'react-dom'
import { classNames } from '#ui/kit/class-names.ts'
import { useDismissal } from '#ui/kit/dialogs/use-dismissal.ts'
import { popupStyle } from '#ui/kit/popups/popup-position.ts'
import { useTrackedPosition } from '#ui/kit/popups/use-tracked-position.ts'
import { FIELD_CLASSES } from './input.tsx'
import { firstHits, type SearchableOption } from './option-filter.ts'

type SearchableSelectProps = {
  id?: string
  value: string | undefined
  onValueChange: (value: string) => void
  /** A function is called when the list opens. */
  options: readonly SearchableOption[] | (() => readonly SearchableOption[])
  /** What the closed button says of the value; left out where the options are at hand. */
  valueLabel?: string | undefined
  placeholder: string
  searchPlaceholder: string
  emptyText: string
  disabled?: boolean
  /** For a select that appears because its list is wanted. */
  defaultOpen?: boolean
  /** Called when the list has closed, whatever was chosen. */
  onClose?: () => void
  /**
   * Attaches the popup to the document, for a trigger in a box with a transform, which would displace or cut it off.
   * Not inside a modal dialog, which keeps the focus to itself.
   */
  portaled?: boolean
  /** Lets others hear Escape too, and leaves the focus where it is; otherwise Escape closes the list alone. */
  sharesEscape?: boolean
  'aria-label'?: string
  'aria-describedby'?: string
  'aria-invalid'?: boolean
  testId?: string
}

export function SearchableSelect(props: SearchableSelectProps) {
  const {
    id,
    value,
    options,
    placeholder,
    disabled,
    defaultOpen = false,
    portaled = false,
    sharesEscape = false,
    testId,
  } = props
  const [open, setOpen] = useState(defaultOpen)
  const trigger = useRef<HTMLButtonElement>(null)
  const popup = useRef<HTMLDivElement>(null)
  const listId = useId()
  const close = () => {
    setOpen(false)
    props.onClose?.()
  }
  const closeAndReturn = () => {
    close()
    trigger.current?.focus()
  }
  // Enabled again, the list does not come back by itself.
  if (open && disabled) setOpen(false)
  const isOpen = open && !disabled
  useDismissal({ isOpen, trigger, popup, sharesEscape, close, closeAndReturn })

  const valueLabel = props.valueLabel ?? (options instanceof Function ? undefined : labelOf(value, options))
  const content = isOpen && (
    <Popup
      {...props}
      popup={popup}
      trigger={trigger}
      listId={listId}
      portaled={portaled}
      onLeave={closeAndReturn}
      onChoose={(next) => {
        closeAndReturn()
        if (next !== value) props.onValueChange(next)
      }}
    />
  )
  return (
    <>
      <button
        ref={trigger}
        id={id}
        type="button"
        role="combobox"
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        aria-controls={isOpen ? listId : undefined}
        aria-label={props['aria-label']}
        aria-describedby={props['aria-describedby']}
        aria-invalid={props['aria-invalid']}
        disabled={disabled}
        data-placeholder={valueLabel === undefined ? '' : undefined}
        data-testid={testId}
        onClick={() => setOpen(!open)}
        onKeyDown={(event) => {
          if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
            event.preventDefault()
            setOpen(true)
          } else if (isTyping(event)) {
            // The search field has the focus before the letter arrives, which then stands in it.
            flushSync(() => setOpen(true))
          }
        }}
        className={classNames(FIELD_CLASSES, 'flex items-center justify-between gap-2 text-left')}
      >
        <span className={classNames('truncate', valueLabel === undefined && 'text-muted')}>
          {valueLabel ?? placeholder}
        </span>
        <ChevronDown aria-hidden="true" className="size-4 shrink-0 text-muted" />
      </button>
      {portaled && content ? createPortal(content, document.body) : content}
    </>
  )
}

/** A letter, or the beginning of a Japanese or Korean word. The space bar only opens the list. */
const isTyping = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean =>
  (key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey) || key === 'Process'

const labelOf = (value: string | undefined, options: readonly SearchableOption[]) =>
  options.find((option) => option.value === value)?.label

type PopupProps = SearchableSelectProps & {
  popup: RefObject<HTMLDivElement | null>
  trigger: RefObject<HTMLButtonElement | null>
  listId: string
  /** Called before the focus moves on from the search field, so that it moves on from the trigger. */
  onLeave: () => void
  onChoose: (value: string) => void
}

function Popup(props: PopupProps) {
  const { value, searchPlaceholder, emptyText, testId, popup, trigger, listId, onLeave, onChoose } = props
  const [search, setSearch] = useState('')
  const [listed] = useState(props.options)
  const options = props.options instanceof Function ? listed : props.options
  const hits = firstHits(options, search)
  const chosen = options.find((option) => option.value === value)
  // What is chosen stands in the list, however many others there are.
  const shown = search !== '' || chosen === undefined || hits.includes(chosen) ? hits : [chosen, ...hits]
  const [activeValue, setActiveValue] = useState(value)
  const activeIndex = Math.max(
    0,
    shown.findIndex((option) => option.value === activeValue),
  )
  const active = shown[activeIndex]
  const input = useRef<HTMLInputElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const position = useTrackedPosition(trigger, popup)
  const isPlaced = position !== null

  useEffect(() => {
    if (isPlaced) input.current?.focus({ preventScroll: true })
  }, [isPlaced])
  // biome-ignore lint/correctness/useExhaustiveDependencies: follows the active option
  useEffect(() => {
    list.current?.querySelector('[data-active]')?.scrollIntoView({ block: 'nearest' })
  }, [active?.value])

  function choose({ value: chosenValue, isDisabled }: SearchableOption) {
    if (!isDisabled) onChoose(chosenValue)
  }
  function onKeyDown(event: KeyboardEvent) {
    // Enter that ends the input of a Japanese or Korean word chooses nothing.
    if (event.nativeEvent.isComposing) return
    const step = { ArrowDown: 1, ArrowUp: -1, PageDown: 8, PageUp: -8 }[event.key]
    if (step !== undefined) {
      event.preventDefault()
      const next = Math.min(Math.max(activeIndex + step, 0), shown.length - 1)
      setActiveValue(shown[next]?.value)
    } else if (event.key === 'Enter') {
      event.preventDefault()
      if (active !== undefined) choose(active)
    } else if (event.key === 'Tab') {
      onLeave()
    }
  }

  const optionId = (index: number) => `${listId}-${index}`
  return (
    <div
      ref={popup}
      data-testid={testId === undefined ? undefined : `${testId}-popup`}
      style={popupStyle(position)}
      className="pointer-events-auto fixed z-50 flex animate-appear flex-col rounded-md border border-border bg-raised shadow-raised"
    >
      <input
        ref={input}
        type="text"
        role="combobox"
        aria-expanded="true"
        aria-autocomplete="list"
        aria-controls={listId}
        aria-activedescendant={active === undefined ? undefined : optionId(activeIndex)}
        aria-label={searchPlaceholder}
        placeholder={searchPlaceholder}
        value={search}
        onChange={(event) => {
          setSearch(event.target.value)
          setActiveValue(undefined)
        }}
        onKeyDown={onKeyDown}
        className="m-1 h-7 shrink-0 rounded-sm bg-hover px-2 outline-offset-0 placeholder:text-muted"
      />
      <div ref={list} id={listId} role="listbox" aria-label={searchPlaceholder} className="overflow-y-auto p-1 pt-0">
        {shown.map((option, index) => (
          <Fragment key={option.value}>
            {option.group !== undefined && option.group !== shown[index - 1]?.group && (
              <div role="presentation" className="px-2 pt-2 pb-0.5 text-muted text-sm">
                {option.group}
              </div>
            )}
            {/* biome-ignore lint/a11y/useKeyWithClickEvents: the search field holds the focus and takes the keys */}
            <div
              id={optionId(index)}
              role="option"
              tabIndex={-1}
              aria-selected={option.value === value}
              aria-disabled={option.isDisabled}
              data-active={option === active || undefined}
              onPointerMove={() => setActiveValue(option.value)}
              onClick={() => choose(option)}
              className="relative select-none rounded-sm py-1 pr-2 pl-7 aria-disabled:text-muted data-active:bg-hover"
            >
              {option.value === value && (
                <Check aria-hidden="true" className="absolute top-1.5 left-1.5 size-4 text-accent" />
              )}
              <span className="block break-words">{option.label}</span>
              {option.description !== undefined && (
                <span className="block break-words text-muted text-sm">{option.description}</span>
              )}
            </div>
          </Fragment>
        ))}
      </div>
      {shown.length === 0 && (
        <p role="status" className="px-3 pt-1 pb-3 text-muted">
          {emptyText}
        </p>
      )}
    </div>
  )
}
