import { Tooltip as Primitive } from 'radix-ui'
import type { ReactElement, ReactNode } from 'react'

/** Stands once around the application; tooltips open without delay. */
export function TooltipProvider({ children }: { children: ReactNode }) {
  return (
    <Primitive.Provider delayDuration={0} skipDelayDuration={0}>
      {children}
    </Primitive.Provider>
  )
}

type TooltipProps = {
  content: ReactNode
  /** One element that can take the focus. */
  children: ReactElement
  side?: 'top' | 'right' | 'bottom' | 'left'
  testId?: string
}

export function Tooltip({ content, children, side = 'top', testId }: TooltipProps) {
  return (
    <Primitive.Root>
      <Primitive.Trigger asChild>{children}</Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          side={side}
          sideOffset={4}
          collisionPadding={8}
          data-testid={testId}
          className="z-60 max-w-80 animate-appear whitespace-pre-line break-words rounded-md border border-border bg-raised px-2 py-1 text-foreground text-sm shadow-raised"
        >
          {content}
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}
