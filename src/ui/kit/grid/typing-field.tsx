import { Ellipsis } from 'lucide-react'
import {
  type KeyboardEvent,
  type RefObject,
  useId,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { moveFocus } from '#ui/kit/dialogs/use-focus-return.ts'
import { firstHits, type SearchableOption } from '#ui/kit/fields/option-filter.ts'
import { pasteCellText } from '#ui/kit/fields/paste-cell-text.ts'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { bestChoice, choiceId, FieldPopup } from './choice-list.tsx'
import type { GridRow, TableColumn } from './grid-column.ts'
import { isComposing, useCellEditorCommit } from './use-cell-editor-commit.ts'

/** What the grid asks of the field in the selected cell. */
export type TypingFieldHandle = {
  readonly element: () => HTMLElement | null
  readonly open: () => void
  /** Ends the editor in any case, and gives back what could not be written. */
  readonly leave: () => { readonly text: string; readonly refusal: LateText } | undefined
}

export type TypingFieldEvents<Row extends GridRow> = {
  readonly onCommit: (row: Row, column: TableColumn<Row>, text: string) => LateText | undefined
  readonly onRefusal: (row: Row, column: TableColumn<Row>, discard: (() => void) | undefined) => void
  readonly onRemoved: (row: Row, column: TableColumn<Row>, text: string) => void
  readonly onKey: (event: KeyboardEvent<HTMLTextAreaElement>) => void
  readonly onOpenPane: (row: Row, column: TableColumn<Row>, isTyped?: boolean) => void
}

type TypingFieldProps<Row extends GridRow> = {
  readonly ref: RefObject<TypingFieldHandle | null>
  readonly row: Row
  readonly column: TableColumn<Row>
  /** The grid has the focus, so that the field takes it over from the cell before. */
  readonly takesFocus: RefObject<boolean>
  readonly events: TypingFieldEvents<Row>
  readonly paneLabel: string
}

const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 }
const NO_CHOICES: readonly never[] = []

/** Stands in the selected cell, whether it can be typed into or not: the keyboard of the whole grid is here. */
export function TypingField<Row extends GridRow>(props: TypingFieldProps<Row>) {
  const { ref, row, column, takesFocus, events, paneLabel } = props
  const field = useRef<HTMLTextAreaElement>(null)
  const listId = useId()
  /** What was typed, without the word that an input method still works on: it fits nothing yet. */
  const [search, setSearch] = useState('')
  const [moved, setMoved] = useState<{ readonly search: string; readonly index: number | undefined }>()
  const isLocked = column.isReadOnly?.(row) === true
  const isReadOnly = column.input === 'none' || isLocked
  const { toggled } = column
  /** The marked choice, for events that come between two drawings. */
  const marking = useRef<SearchableOption>(undefined)
  const editor = useCellEditorCommit({
    field,
    takesFocus,
    isReadOnly,
    opensForText: column.input === 'none' && column.hasPane === true && !isLocked,
    isSearch: column.input === 'choice',
    text: () => column.text(row),
    meaningOf: (text) => marking.current?.value ?? text,
    onCommit: (text) => events.onCommit(row, column, text),
    onRefusal: (discard) => events.onRefusal(row, column, discard),
    onRemoved: (text) => events.onRemoved(row, column, text),
    onKey: events.onKey,
    onOpenPane: (isTyped) => events.onOpenPane(row, column, isTyped),
    ...(toggled !== undefined && !isReadOnly && { toggled: () => toggled(row) }),
  })
  const { editing, open, finish, leave } = editor
  const isEditing = editing.kind !== 'idle'
  const refusal = isEditing ? editing.refusal : undefined
  const choices = isEditing ? (column.choices?.(row) ?? NO_CHOICES) : NO_CHOICES
  const shown = useMemo(() => firstHits(choices, search), [choices, search])
  // Nothing is marked before the person moves or types, or Enter would replace a reference that only looks empty.
  const marked = moved?.search === search ? moved.index : bestChoice(shown, search)
  useLayoutEffect(() => {
    marking.current = marked === undefined ? undefined : shown[marked]
  })

  useImperativeHandle(ref, () => ({ element: () => field.current, open, leave }))
  useLayoutEffect(() => {
    if (takesFocus.current && field.current !== null) moveFocus(field.current, { preventScroll: true })
  }, [takesFocus])
  if (!isEditing && (search !== '' || moved !== undefined)) {
    setSearch('')
    setMoved(undefined)
  }

  const readSearch = () => {
    if (column.input === 'choice') setSearch(field.current?.value ?? '')
  }
  const choose = (value: string) => {
    finish(value)
    field.current?.focus({ preventScroll: true })
  }

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    const step = STEPS[event.key]
    const isPlain = !(event.ctrlKey || event.metaKey || event.altKey || event.shiftKey)
    if (step === undefined || !isPlain || shown.length === 0 || isComposing(event)) return editor.onKeyDown(event)
    event.preventDefault()
    const next = (marked ?? (step === 1 ? -1 : shown.length)) + step
    // Above the first one nothing is marked, so that the text can be written as it was typed.
    setMoved({ search, index: next < 0 ? undefined : Math.min(next, shown.length - 1) })
  }

  const notes = column.notes?.(row)
  const name = [column.text(row), notes].filter(Boolean).join('. ') || column.title
  const hasList = shown.length > 0
  return (
    <>
      <textarea
        ref={field}
        rows={1}
        // What is typed into a cell with a pane goes there, and input methods know no field that is read only.
        readOnly={isLocked || (isReadOnly && column.hasPane !== true)}
        aria-label={name}
        aria-invalid={refusal !== undefined || undefined}
        {...(hasList && {
          'aria-autocomplete': 'list',
          'aria-controls': listId,
          'aria-activedescendant': marked === undefined ? undefined : choiceId(listId, marked),
        })}
        autoComplete="off"
        autoCorrect="off"
        spellCheck={false}
        data-editing={isEditing || undefined}
        data-region-entry
        className="grid-field"
        onKeyDown={onKeyDown}
        onInput={(event) => {
          editor.onInput()
          if (!('isComposing' in event.nativeEvent && event.nativeEvent.isComposing)) readSearch()
        }}
        onCompositionStart={editor.onCompositionStart}
        onCompositionEnd={() => {
          editor.onCompositionEnd()
          readSearch()
        }}
        onBlur={editor.onBlur}
        // Else the grid pastes cells.
        onPaste={isEditing ? pasteCellText : undefined}
      />
      {column.hasPane === true && !isEditing && (
        <button
          type="button"
          tabIndex={-1}
          aria-label={paneLabel}
          className="grid-more"
          // The keyboard stays in the field.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => events.onOpenPane(row, column)}
        >
          <Ellipsis aria-hidden="true" size={14} />
        </button>
      )}
      {(hasList || refusal !== undefined) && (
        <FieldPopup
          id={listId}
          field={field}
          label={column.title}
          refusal={refusal}
          shown={shown}
          value={column.text(row)}
          marked={marked}
          onChoose={choose}
        />
      )}
    </>
  )
}
