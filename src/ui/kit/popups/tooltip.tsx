import { Tooltip as Primitive } from 'radix-ui'
import { type ReactElement, type ReactNode, useEffect, useRef, useState } from 'react'

const FOCUS_KEYS: readonly string[] = ['Tab', 'ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End']

/** Whether it is the user who moves the focus, by keyboard, and not the program. */
let isUserMovingFocus = false

function noteInput(event: KeyboardEvent | PointerEvent): void {
  const isShortcut = event.ctrlKey || event.metaKey || event.altKey
  isUserMovingFocus = 'key' in event && FOCUS_KEYS.includes(event.key) && !isShortcut
}

/** Stands once around the application; tooltips open without delay. */
export function TooltipProvider({ children }: { children: ReactNode }) {
  useEffect(() => {
    const listening = new AbortController()
    const options = { capture: true, signal: listening.signal }
    window.addEventListener('keydown', noteInput, options)
    window.addEventListener('pointerdown', noteInput, options)
    return () => listening.abort()
  }, [])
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
  const [isOpen, setIsOpen] = useState(false)
  const isFocusedByProgram = useRef(false)
  return (
    <Primitive.Root open={isOpen} onOpenChange={(open) => setIsOpen(open && !isFocusedByProgram.current)}>
      <Primitive.Trigger
        asChild
        onFocus={() => {
          isFocusedByProgram.current = !isUserMovingFocus
        }}
        onPointerMove={() => {
          isFocusedByProgram.current = false
        }}
      >
        {children}
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          side={side}
          // A long one around a small mark would cover what stands on both sides, and take the next click.
          align="start"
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
