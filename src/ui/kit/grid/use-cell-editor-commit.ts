import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { isMac } from '#ui/kit/is-mac.ts'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'

/**
 * The field of a selected cell is there before the first letter, which it takes as any text field does. Opened later, it
 * would come too late for the first letter of a Japanese or Korean word.
 */
type CellEditing =
  /** The field is invisible and waits. */
  | { readonly kind: 'idle' }
  | {
      /** "typing" began with a letter, so that arrows go on to the next cell; "open" began with the cell's text. */
      readonly kind: 'typing' | 'open'
      /** What the cell holds already; absent while the typed text replaces it. */
      readonly written?: string
      readonly refusal?: LateText
    }

type CellEditor = {
  readonly field: RefObject<HTMLTextAreaElement | null>
  /** Whether the field of the next selected cell takes the keyboard over. */
  readonly takesFocus: RefObject<boolean>
  readonly isReadOnly: boolean
  /** The pane takes what is typed. */
  readonly opensForText: boolean
  /** The text is a search, and the first letter begins a new one. */
  readonly isSearch: boolean
  /** What the cell holds, for an editor that opens with it. */
  readonly text: () => string
  /** What the typed text stands for: itself, or the choice that is marked for it. */
  readonly meaningOf: (text: string) => string
  /** Gives back why the text cannot be written. */
  readonly onCommit: (text: string) => LateText | undefined
  /** Told with the way to drop it when a refused text comes to stand in the field, and with nothing when it goes. */
  readonly onRefusal: (discard: (() => void) | undefined) => void
  /** The field goes with a text that is not written yet. */
  readonly onRemoved: (text: string) => void
  /** Keys that the field leaves to the grid. */
  readonly onKey: (event: KeyboardEvent<HTMLTextAreaElement>) => void
  /** The cell cannot be typed into, or has more to show. With `isTyped` a text follows. */
  readonly onOpenPane: (isTyped?: boolean) => void
  /** What Space writes, where it switches the value. */
  readonly toggled?: () => string
}

const IDLE: CellEditing = { kind: 'idle' }
const ARROWS: readonly string[] = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight']

/** Every key that an input method works with belongs to it. */
export const isComposing = ({ nativeEvent: { isComposing: isOpen, keyCode } }: KeyboardEvent): boolean =>
  isOpen || keyCode === 229

const isUndo = ({ ctrlKey, metaKey, altKey, shiftKey, keyCode }: KeyboardEvent): boolean =>
  (isMac() ? metaKey && !ctrlKey : ctrlKey && !metaKey) && !altKey && !shiftKey && String.fromCharCode(keyCode) === 'Z'

/** When the typed text of a cell is written, and when it is dropped. The text itself lives in the field alone. */
export function useCellEditorCommit(editor: CellEditor) {
  const latest = useRef(editor)
  // Events between two drawings must see what those before them did.
  const current = useRef<CellEditing>(IDLE)
  const [editing, draw] = useState<CellEditing>(IDLE)
  /** An input method works on a word. */
  const isInWord = useRef(false)
  const { field, takesFocus } = editor

  const become = (next: CellEditing) => {
    const isRefused = next.kind !== 'idle' && next.refusal !== undefined
    const wasRefused = current.current.kind !== 'idle' && current.current.refusal !== undefined
    current.current = next
    draw(next)
    if (isRefused !== wasRefused) latest.current.onRefusal(isRefused ? drop : undefined)
  }
  const drop = () => {
    if (field.current !== null) field.current.value = ''
    become(IDLE)
  }

  /** Leaves the editor as it is, for who comes back to it. */
  const write = (text = latest.current.meaningOf(field.current?.value ?? '')): LateText | undefined => {
    const before = current.current
    if (before.kind === 'idle' || text === before.written) return undefined
    const refusal = latest.current.onCommit(text)
    become({ kind: before.kind, ...(refusal === undefined ? { written: text } : { ...before, refusal }) })
    return refusal
  }

  const finish = (text?: string): LateText | undefined => {
    const refusal = write(text)
    if (refusal === undefined && current.current.kind !== 'idle') drop()
    return refusal
  }

  const open = () => {
    const { isReadOnly, isSearch, text, onOpenPane } = latest.current
    if (isReadOnly) return onOpenPane()
    if (field.current === null || current.current.kind !== 'idle') return
    const written = text()
    field.current.value = written
    field.current.setSelectionRange(isSearch ? 0 : written.length, written.length)
    become({ kind: 'open', written })
  }

  const begin = () => {
    if (current.current.kind === 'idle') become({ kind: 'typing' })
  }

  /** A refused text stands in the field like a typed one. */
  const toggle = (text: string) => {
    if (field.current === null) return
    field.current.value = text
    begin()
    finish(text)
  }

  /** Gives what was typed to the pane, which is there before the next letter. */
  const handOver = () => {
    const text = field.current?.value ?? ''
    if (text === '' || isInWord.current) return
    drop()
    const isText = text.trim() !== ''
    flushSync(() => latest.current.onOpenPane(isText))
    if (isText && document.activeElement !== field.current) document.execCommand('insertText', false, text)
  }

  const onInput = () => {
    const { toggled, opensForText } = latest.current
    if (opensForText) return handOver()
    // A Japanese input method gives Space as a wide blank, not as a key.
    const isBlank = current.current.kind === 'idle' && field.current?.value.trim() === ''
    if (isBlank && toggled !== undefined) toggle(toggled())
    else begin()
  }

  useLayoutEffect(() => {
    latest.current = editor
  })
  useLayoutEffect(() => {
    const element = field.current
    return () => {
      const last = current.current
      current.current = IDLE
      if (last.kind === 'idle' || element === null) return
      const text = latest.current.meaningOf(element.value)
      if (text === last.written) return
      // The letters that are still to come were meant for this row, not for the one in its place.
      takesFocus.current = false
      // The grid is being drawn, and whoever writes the text draws it again.
      queueMicrotask(() => {
        if (last.refusal !== undefined) latest.current.onRefusal(undefined)
        latest.current.onRemoved(text)
      })
    }
  }, [field, takesFocus])

  const onIdleKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    const { onKey, onOpenPane, toggled } = latest.current
    const isPlain = !(event.ctrlKey || event.metaKey || event.altKey || event.shiftKey)
    const isPaneKey = event.key === 'ArrowDown' && event.altKey && !event.ctrlKey && !event.metaKey
    const act =
      isPlain && (event.key === 'Enter' || event.key === 'F2')
        ? open
        : isPaneKey
          ? onOpenPane
          : isPlain && event.key === ' ' && toggled !== undefined
            ? () => toggle(toggled())
            : undefined
    if (act === undefined) return onKey(event)
    event.preventDefault()
    act()
  }

  return {
    editing,
    open,
    finish,
    /** Writes what was typed or drops it; gives back both text and reason when it cannot be written. */
    leave(): { readonly text: string; readonly refusal: LateText } | undefined {
      const text = field.current?.value ?? ''
      const refusal = finish()
      if (refusal === undefined) return undefined
      drop()
      return { text, refusal }
    },

    onKeyDown(event: KeyboardEvent<HTMLTextAreaElement>) {
      if (isComposing(event)) return
      const { kind } = current.current
      if (kind === 'idle') return onIdleKey(event)
      if (latest.current.opensForText && event.key !== 'Escape') {
        event.preventDefault()
        return handOver()
      }
      if (event.key === 'Escape') {
        event.preventDefault()
        // An open dialog or pane would take it for its own.
        event.stopPropagation()
        return drop()
      }
      if (isUndo(event) && kind === 'open' && field.current?.value === current.current.written) {
        // Nothing was typed that the field could take back, so that the edit before it is meant.
        drop()
        return latest.current.onKey(event)
      }
      if (event.key === 'Enter' && event.altKey) {
        event.preventDefault()
        // The browser's own command, so that its "Undo" knows the line break.
        document.execCommand('insertText', false, '\n')
        return
      }
      const isPlainArrow =
        ARROWS.includes(event.key) && !(event.ctrlKey || event.metaKey || event.altKey || event.shiftKey)
      if (event.key !== 'Enter' && event.key !== 'Tab' && !(isPlainArrow && kind === 'typing')) return
      if (finish() === undefined) latest.current.onKey(event)
      else event.preventDefault()
    },

    onInput,
    onCompositionStart() {
      isInWord.current = true
      begin()
    },
    onCompositionEnd() {
      isInWord.current = false
      // In Korean the next syllable begins within the same event, and belongs to the same word.
      if (latest.current.opensForText) return void setTimeout(handOver)
      // An input method that was called off leaves the cell as it was.
      const { current: state } = current
      if (state.kind === 'typing' && state.written === undefined && field.current?.value === '') drop()
    },

    onBlur() {
      // Another window has the focus, and this field gets it back.
      if (document.activeElement === field.current) return
      if (write() !== undefined) return
      // Whoever saves takes the focus away for a moment, and the next letter must not replace the cell.
      queueMicrotask(() => {
        if (current.current.kind !== 'idle' && document.activeElement !== field.current) drop()
      })
    },
  }
}
