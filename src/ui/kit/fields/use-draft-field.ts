import { type KeyboardEvent, useState } from 'react'
import { type LateText, useLateText } from '#ui/kit/status/error-wording-context.tsx'

type TextField = HTMLInputElement | HTMLTextAreaElement

type DraftFieldOptions = {
  /** What is stored. */
  readonly value: string
  /** Stores another text; gives the reason when it is refused. */
  readonly commit: (text: string) => LateText | undefined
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
export function useDraftField({ value, commit }: DraftFieldOptions): DraftField {
  const sayNow = useLateText()
  const [draft, setDraft] = useState<Draft | null>(null)
  const drop = () => setDraft(null)
  function hand() {
    if (draft === null) return
    const refusal = draft.text === value ? undefined : commit(draft.text)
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
