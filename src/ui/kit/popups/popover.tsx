import { Popover as Primitive } from 'radix-ui'
import type { ReactElement, ReactNode } from 'react'
import { classNames } from '#ui/kit/class-names.ts'
import { keepOpenForDraft } from '#ui/kit/dialogs/dialog-frame.ts'

type PopoverProps = {
  /** The button that opens it. */
  trigger: ReactElement
  /** Accessible name of the opened box. */
  label: string
  children: ReactNode
  open?: boolean
  onOpenChange?: (open: boolean) => void
  /** For when something else than the trigger gets the focus. */
  onCloseAutoFocus?: (event: Event) => void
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
  onCloseAutoFocus,
  align = 'start',
  className,
  testId,
}: PopoverProps) {
  return (
    <Primitive.Root open={open} onOpenChange={onOpenChange}>
      <Primitive.Trigger asChild>{trigger}</Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          aria-label={label}
          align={align}
          onCloseAutoFocus={onCloseAutoFocus}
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
