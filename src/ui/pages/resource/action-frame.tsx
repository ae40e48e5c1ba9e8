/*
 * Draws a bordered box with a head line, an optional remove button at its end, and the given
 * fields below.
 */
import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '#ui/kit/button.tsx'

type ActionFrameProps = {
  /** Says or decides how the action is given. */
  head: ReactNode
  /**
   * Without it the button is left out. The label serves as both tooltip and accessible name, as
   * the button shows only an icon.
   */
  removal?: { readonly label: string; readonly onRemove: () => void } | undefined
  /** `FieldRow`s. */
  children: ReactNode
  /**
   * Names the whole box. The remove button has the same test ID in every box, so look for it
   * inside this one.
   */
  testId: string
}

/** The box of one action in a form. */
export const ActionFrame = ({ head, removal, children, testId }: ActionFrameProps) => (
  <div data-testid={testId} className="mt-1 mb-3 rounded-md border border-border bg-surface py-3 pr-3 pl-7">
    <div className="-ml-4 flex flex-wrap items-center justify-between gap-2 pb-1">
      {head}
      {removal !== undefined && (
        <Button
          variant="quiet"
          size="icon"
          aria-label={removal.label}
          title={removal.label}
          onClick={removal.onRemove}
          testId="remove-action"
        >
          <X aria-hidden="true" />
        </Button>
      )}
    </div>
    {children}
  </div>
)
