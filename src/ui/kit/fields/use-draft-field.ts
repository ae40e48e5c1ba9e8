import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { droppedText, showWarning } from '#ui/kit/notices/toasts.tsx'
import { type LateText, useLateText } from '#ui/kit/status/error-wording-context.tsx'

type TextField = HTMLInputElement | HTMLTextAreaElement

type DraftFieldOptions = {
  /** What is stored. */
  readonly value: string
  /** Stores another text; gives the reason when it is refused. */
  readonly commit: (text: string) => LateText | undefined
  /** Gets a text that still stands in the field when that goes, as with a property that others delete. */
  readonly onLeft?: (text: string) => void
}

type Draft = { readonly text: string; readonly refusal?: LateText | undefined }

export type DraftField = {
  /** Why what stands in the field is not stored: such an entry is unsaved work. */
  readonly refusal: string | undefined
  /** Goes back to what is stored. */
  readonly drop: () => void
  /** For the input or text area. */
  readonly fieldProps: {
    readonly value: string
    readonly 'data-draft': true | undefined
    readonly onChange: (event: { readonly target: Pick<TextField, 'value'> }) => void
    readonly onBlur: () => void
    readonly onKeyDown: (event: KeyboardEvent<TextField>) => void
  }
}

/**
 * Keeps what is typed until the field is left or Enter is pressed; Escape drops it. A refused text stays, so that it can
 * be mended. As long as nothing is typed the field follows the stored value.
 */
export function useDraftField({ value, commit, onLeft = giveBack }: DraftFieldOptions): DraftField {
  const sayNow = useLateText()
  const [draft, setDraft] = useState<Draft | null>(null)
  const setLeftText = useLeftText(draft?.text === value ? undefined : draft?.text, onLeft)
  const drop = () => {
    setLeftText(undefined)
    setDraft(null)
  }
  function hand() {
    if (draft === null) return
    // What it changes may take the field away.
    setLeftText(undefined)
    const refusal = draft.text === value ? undefined : commit(draft.text)
    // So may the click by which the field was left, before it is drawn once more.
    if (refusal !== undefined) setLeftText(draft.text)
    setDraft(refusal === undefined ? null : { text: draft.text, refusal })
  }
  return {
    refusal: draft?.refusal && sayNow(draft.refusal),
    drop,
    fieldProps: {
      value: draft?.text ?? value,
      'data-draft': draft === null ? undefined : true,
      onChange: (event) => setDraft({ text: event.target.value }),
      onBlur: hand,
      onKeyDown(event) {
        // These keys end the input of a Japanese or Korean word first.
        if (event.nativeEvent.isComposing || draft === null) return
        if (event.key === 'Enter' && event.currentTarget instanceof HTMLInputElement) {
          // Else the key would press a button of the question that the text may raise.
          event.preventDefault()
          hand()
        }
        if (event.key === 'Escape') {
          event.stopPropagation()
          drop()
        }
      },
    },
  }
}

const giveBack = (text: string): void => showWarning(droppedText(text, (t) => t('common:grid.fieldGone')))

/** Hands over the text that stands in a field when that goes; gives back what tells it at once of another text, or none. */
export function useLeftText(
  text: string | undefined,
  onLeft: (text: string) => void,
): (text: string | undefined) => void {
  const latest = useRef({ text, onLeft })
  useLayoutEffect(() => {
    latest.current = { text, onLeft }
  })
  useEffect(
    () => () => {
      const left = latest.current
      if (left.text !== undefined) left.onLeft(left.text)
    },
    [],
  )
  return (next) => {
    latest.current.text = next
  }
}
