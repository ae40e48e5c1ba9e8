/*
 * Shows a page's name as a field that can be edited in place. The draft field passes what is typed
 * to the rename callback and keeps its refusal; a refused name is also announced as an unfinished
 * entry, with the means to drop it.
 */
import { useEffect, useRef } from 'react'
import { QuietInput } from '#ui/kit/fields/quiet-field.tsx'
import { useDraftField } from '#ui/kit/fields/use-draft-field.ts'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { isDialogOpen } from '#ui/shell/navigation/shortcuts.ts'
import { useUnfinishedEntry } from '#ui/shell/navigation/use-unfinished-entry.ts'

type PageNameProps = {
  label: string
  name: string
  hint?: string | undefined
  /** Stores another name; gives the reason when it is refused. */
  rename: (typed: string) => LateText | undefined
  testId: string
}

/** The name in the header of a page, where it is changed; F2 goes there. */
export function PageName({ label, name, hint, rename, testId }: PageNameProps) {
  const input = useRef<HTMLInputElement>(null)
  const { refusal, drop, fieldProps } = useDraftField({ value: name, commit: rename })
  useUnfinishedEntry({ label: `${name}: ${fieldProps.value}`, isUnfinished: refusal !== undefined, discard: drop })
  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      // F2 is left alone when something else has handled it or a dialog is open, so the focus is
      // not pulled out of the dialog.
      if (event.key !== 'F2' || event.defaultPrevented || isDialogOpen()) return
      event.preventDefault()
      input.current?.select()
    }
    // Listens on the window, so the key works wherever the focus is on the page.
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [])
  return (
    <QuietInput
      {...fieldProps}
      ref={input}
      aria-label={label}
      {...(hint !== undefined && { title: hint })}
      refusal={refusal}
      fitsText
      testId={testId}
    />
  )
}
