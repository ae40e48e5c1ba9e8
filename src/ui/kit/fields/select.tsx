import { Check, ChevronDown } from 'lucide-react'
import { Select as Primitive, Slot } from 'radix-ui'
import {
  type ComponentProps,
  createContext,
  type ReactNode,
  type RefCallback,
  useContext,
  useEffect,
  useMemo,
  useState,
} from 'react'
import { classNames } from '#ui/kit/class-names.ts'
import { takeFreeFocus, useOnceGone } from '#ui/kit/dialogs/use-focus-return.ts'
import { moveInList } from '#ui/kit/popups/list-keys.ts'
import { FIELD_CLASSES } from './input.tsx'

type Parts = { readonly trigger: RefCallback<HTMLElement>; readonly list: RefCallback<HTMLElement> }

const PartsContext = createContext<Parts>({ trigger() {}, list() {} })

type SelectProps = ComponentProps<typeof Primitive.Root>

/** Open state and value may be left to the select or kept by the caller. */
export function Select({ open, defaultOpen = false, onOpenChange, ...props }: SelectProps) {
  const [storedOpen, setStoredOpen] = useState(defaultOpen)
  const [trigger, setTrigger] = useState<HTMLElement | null>(null)
  const isOpen = open ?? storedOpen
  useKeptInView(isOpen ? trigger : null)
  const list = useOnceGone(() => takeFreeFocus(trigger))
  const parts = useMemo(() => ({ trigger: setTrigger, list }), [list])
  return (
    <PartsContext value={parts}>
      <Primitive.Root
        {...props}
        open={isOpen}
        onOpenChange={(next) => {
          setStoredOpen(next)
          onOpenChange?.(next)
        }}
      />
    </PartsContext>
  )
}

/** The list hangs on the trigger: one that leaves the window while the list is open is brought back. */
function useKeptInView(trigger: HTMLElement | null): void {
  useEffect(() => {
    if (trigger === null || typeof IntersectionObserver === 'undefined') return
    const observer = new IntersectionObserver(
      () => {
        const { top, bottom } = trigger.getBoundingClientRect()
        if (top < 0 || bottom > window.innerHeight) trigger.scrollIntoView({ block: 'nearest' })
      },
      { threshold: [0, 1] },
    )
    observer.observe(trigger)
    return () => observer.disconnect()
  }, [trigger])
}

type SelectTriggerProps = ComponentProps<typeof Primitive.Trigger> & { testId?: string }

export function SelectTrigger({ className, testId, children, ...props }: SelectTriggerProps) {
  return (
    // Adds its reference to the one that a tooltip around the trigger needs.
    <Slot.Root ref={useContext(PartsContext).trigger}>
      <Primitive.Trigger
        {...props}
        data-testid={testId}
        className={classNames(
          FIELD_CLASSES,
          'flex items-center justify-between gap-2 text-left data-placeholder:text-muted [&>span]:truncate',
          className,
        )}
      >
        {children}
        <Primitive.Icon asChild>
          <ChevronDown className="size-4 shrink-0 text-muted" />
        </Primitive.Icon>
      </Primitive.Trigger>
    </Slot.Root>
  )
}

export const SelectValue = Primitive.Value

export function SelectContent({ children, testId }: { children: ReactNode; testId?: string }) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        ref={useContext(PartsContext).list}
        onKeyDownCapture={moveInList}
        // The key has chosen, and would press the trigger, which has the focus back by then.
        onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
        onCloseAutoFocus={(event) => event.preventDefault()}
        position="popper"
        sideOffset={4}
        collisionPadding={8}
        data-testid={testId}
        className="z-50 max-h-(--radix-select-content-available-height) min-w-(--radix-select-trigger-width) animate-appear overflow-hidden rounded-md border border-border bg-raised shadow-raised"
      >
        <Primitive.Viewport className="max-h-80 p-1">{children}</Primitive.Viewport>
      </Primitive.Content>
    </Primitive.Portal>
  )
}

type SelectItemProps = ComponentProps<typeof Primitive.Item> & { testId?: string }

export function SelectItem({ className, testId, children, ...props }: SelectItemProps) {
  return (
    <Primitive.Item
      {...props}
      data-testid={testId}
      className={classNames(
        'flex min-h-7 select-none items-center gap-2 rounded-sm py-1 pr-2 pl-7 outline-none data-highlighted:bg-hover data-disabled:text-muted',
        'relative',
        className,
      )}
    >
      <Primitive.ItemIndicator className="absolute left-1.5">
        <Check aria-hidden="true" className="size-4 text-accent" />
      </Primitive.ItemIndicator>
      <Primitive.ItemText>{children}</Primitive.ItemText>
    </Primitive.Item>
  )
}
