/*
 * Opens a box of any content beside a trigger button, built on the Radix popover. Radix runs the
 * opening and closing, and a caller that passes `open` and `onOpenChange` holds the state itself.
 * Radix's own return of the focus is cancelled on close; the hook whose ref sits on the content is
 * given `takeFreeFocus` on the trigger for that instead.
 */
import { Popover as Primitive } from 'radix-ui'
import { type ReactElement, type ReactNode, useRef } from 'react'
import { classNames } from '#ui/kit/class-names.ts'
import { keepOpenForDraft } from '#ui/kit/dialogs/dialog-frame.ts'
import { takeFreeFocus, useOnceGone } from '#ui/kit/dialogs/use-focus-return.ts'

type PopoverProps = {
  /** The button that opens it. */
  trigger: ReactElement
  /** Accessible name of the opened box. */
  label: string
  children: ReactNode
  /**
   * Left out, Radix keeps the state. Once passed, the box follows this value alone, so
   * `onOpenChange` has to write it back.
   */
  open?: boolean
  onOpenChange?: (open: boolean) => void
  align?: 'start' | 'center' | 'end'
  className?: string
  testId?: string
}

export function Popover({
  trigger,
  label,
  children,
  open,
  onOpenChange,
  align = 'start',
  className,
  testId,
}: PopoverProps) {
  // Through `asChild` the ref lands on the caller's own element, which therefore has to accept a
  // ref and props.
  const button = useRef<HTMLButtonElement>(null)
  const onceGone = useOnceGone(() => takeFreeFocus(button.current))
  return (
    <Primitive.Root open={open} onOpenChange={onOpenChange}>
      <Primitive.Trigger asChild ref={button}>
        {trigger}
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          ref={onceGone}
          aria-label={label}
          align={align}
          // It is back already, or where the user has gone on to type.
          onCloseAutoFocus={(event) => event.preventDefault()}
          onEscapeKeyDown={keepOpenForDraft}
          sideOffset={4}
          collisionPadding={8}
          data-testid={testId}
          className={classNames(
            'z-50 max-h-(--radix-popover-content-available-height) animate-appear overflow-auto rounded-lg border border-border bg-raised p-3 shadow-raised',
            className,
          )}
        >
          {children}
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}
