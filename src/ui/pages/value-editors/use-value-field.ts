import { useState } from 'react'
import { StaticValue } from '#core/values/json/static-value.ts'
import type { Result } from '#core/values/result.ts'
import { type DraftField, useDraftField, useLeftText } from '#ui/kit/fields/use-draft-field.ts'
import { droppedText, showWarning } from '#ui/kit/notices/toasts.tsx'
import { type LateText, useLateText } from '#ui/kit/status/error-wording-context.tsx'
import { useUnfinishedEntry } from '#ui/shell/navigation/use-unfinished-entry.ts'
import type { CommitMode } from './value-editor.ts'

type ValueFieldOptions = {
  /** Names the field to people who would leave a text in it that is no value. */
  readonly name: string
  readonly value: StaticValue | undefined
  readonly textOf: (value: StaticValue | undefined) => string
  /** The value that a text means, or why it means none. */
  readonly read: (text: string) => Result<StaticValue, LateText>
  readonly onChange: (value: StaticValue) => void
  readonly commitOn: CommitMode
}

type Taken = {
  /** What the field shows for the value from now on. */
  readonly shown: string
  readonly refusal?: LateText
}

/** A field in which a value is typed. Only texts that can be read become values; others stay, as unsaved work. */
export function useValueField({ name, value, textOf, read, onChange, commitOn }: ValueFieldOptions): DraftField {
  const shown = textOf(value)
  const take = (text: string): Taken => {
    const typed = read(text)
    if (typed.kind === 'failure') return { shown, refusal: typed.error }
    if (!StaticValue.equals(typed.value, value ?? null)) onChange(typed.value)
    return { shown: textOf(typed.value) }
  }
  const commit = (text: string) => take(text).refusal
  /** What is typed and not written yet is written when the field goes; what cannot be written is given back. */
  const onLeft = (text: string) => {
    const reason = commit(text)
    if (reason !== undefined) showWarning(droppedText(text, reason))
  }
  const draft = useDraftField({ value: shown, commit, onLeft })
  const immediate = useImmediateField(shown, take, onLeft)
  const field = commitOn === 'confirm' ? draft : immediate
  useUnfinishedEntry({ label: name, isUnfinished: field.refusal !== undefined, discard: field.drop })
  return field
}

/** Hands on each text that can be read. "1." stays as it was typed while the value is 1. */
function useImmediateField(shown: string, take: (text: string) => Taken, onLeft: (text: string) => void): DraftField {
  const sayNow = useLateText()
  const [typed, setTyped] = useState<(Taken & { readonly text: string }) | null>(null)
  const held = typed?.shown === shown ? typed : undefined
  const isRefused = held?.refusal !== undefined
  const setLeftText = useLeftText(isRefused ? held.text : undefined, onLeft)
  const drop = () => {
    setLeftText(undefined)
    setTyped(null)
  }
  return {
    refusal: held?.refusal && sayNow(held.refusal),
    drop,
    fieldProps: {
      value: held?.text ?? shown,
      'data-draft': isRefused || undefined,
      onChange: ({ target: { value: text } }) => setTyped({ text, ...take(text) }),
      onBlur() {},
      onKeyDown(event) {
        if (event.key !== 'Escape' || !isRefused || event.nativeEvent.isComposing) return
        // A row around it also hears the key, and brings back what was taken before; a pane stays open.
        event.preventDefault()
        drop()
      },
    },
  }
}
