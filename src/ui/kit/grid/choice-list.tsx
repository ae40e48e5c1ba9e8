import { Check } from 'lucide-react'
import { type RefObject, useEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'
import { popupStyle } from '#ui/kit/popups/popup-position.ts'
import { useTrackedPosition } from '#ui/kit/popups/use-tracked-position.ts'
import { type LateText, useLateText } from '#ui/kit/status/error-wording-context.tsx'

/** The choice that Enter takes after the search was typed: the one that is called so, else the first. */
export function bestChoice(shown: readonly SearchableOption[], search: string): number | undefined {
  const text = search.trim()
  if (text === '' || shown.length === 0) return undefined
  return Math.max(
    0,
    shown.findIndex(({ value }) => value === text),
  )
}

type FieldPopupProps = {
  readonly id: string
  readonly field: RefObject<HTMLTextAreaElement | null>
  readonly label: string
  /** Why the typed text cannot be written. */
  readonly refusal?: LateText | undefined
  readonly shown: readonly SearchableOption[]
  /** What the cell holds. */
  readonly value: string
  readonly marked: number | undefined
  readonly onChoose: (value: string) => void
}

export const choiceId = (listId: string, index: number): string => `${listId}-${index}`

/** Below the field of a cell: what can be chosen, and why the text was refused. The field keeps the focus. */
export function FieldPopup({ id, field, label, refusal, shown, value, marked, onChoose }: FieldPopupProps) {
  const sayNow = useLateText()
  const popup = useRef<HTMLDivElement>(null)
  const position = useTrackedPosition(field, popup)
  // biome-ignore lint/correctness/useExhaustiveDependencies: follows the marked choice
  useEffect(() => {
    popup.current?.querySelector('[data-marked], [aria-selected=true]')?.scrollIntoView({ block: 'nearest' })
  }, [marked])
  return createPortal(
    <div
      ref={popup}
      style={popupStyle(position)}
      // Below the dialog that asks whether the text may go.
      className="pointer-events-auto fixed z-20 flex flex-col rounded-md border border-border bg-raised shadow-raised"
    >
      {refusal !== undefined && (
        <p role="alert" className="max-w-80 px-2 py-1 text-destructive">
          {sayNow(refusal)}
        </p>
      )}
      {shown.length > 0 && (
        <div
          id={id}
          role="listbox"
          aria-label={label}
          tabIndex={-1}
          // The field would lose the focus, and write what was typed.
          onMouseDown={(event) => event.preventDefault()}
          className="max-w-120 overflow-y-auto p-1"
        >
          {shown.map((choice, index) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the field holds the focus and takes the keys
            <div
              key={choice.value}
              id={choiceId(id, index)}
              role="option"
              tabIndex={-1}
              aria-selected={choice.value === value}
              data-marked={index === marked || undefined}
              onClick={() => onChoose(choice.value)}
              className="relative flex select-none gap-3 rounded-sm py-1 pr-2 pl-7 hover:bg-hover data-marked:bg-selected"
            >
              {choice.value === value && (
                <Check aria-hidden="true" className="absolute top-1.5 left-1.5 size-4 text-accent" />
              )}
              <span className="shrink-0">{choice.label}</span>
              {choice.description !== undefined && <span className="truncate text-muted">{choice.description}</span>}
            </div>
          ))}
        </div>
      )}
    </div>,
    document.body,
  )
}
