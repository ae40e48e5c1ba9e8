import { type RefObject, useLayoutEffect } from 'react'
import { Toaster as Primitive } from 'sonner'
import { create } from 'zustand'
import { buttonClassName } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { type Status, statusIcon, statusTextClass } from '#ui/kit/status/status-tokens.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

function ToastIcon({ status }: { status: Status }) {
  const Icon = statusIcon(status)
  return <Icon aria-hidden="true" className={`size-4 ${statusTextClass(status)}`} />
}

const ICONS = {
  success: <ToastIcon status="success" />,
  info: <ToastIcon status="info" />,
  warning: <ToastIcon status="warning" />,
  error: <ToastIcon status="error" />,
}

/**
 * Heights of what stands at the window's lower edge, one above the other. No variable of the document: each change of
 * that makes the browser look at the styles of the whole page again.
 */
const useToastFloor = create<ReadonlyMap<Element, number>>(() => new Map())

/** Keeps the element, which stands at the window's lower edge, in sight under the toasts. */
export function useToastsAbove(element: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const { current } = element
    if (current === null) return
    const setHeight = (height: number) =>
      useToastFloor.setState(new Map(useToastFloor.getState()).set(current, height), true)
    const observer = new ResizeObserver(() => setHeight(current.offsetHeight))
    observer.observe(current)
    return () => {
      observer.disconnect()
      useToastFloor.setState(new Map([...useToastFloor.getState()].filter(([other]) => other !== current)), true)
    }
  }, [element])
}

/** Over the backdrop of a dialog, so that they can be read, and under the dialog, whose buttons must be in reach. */
const LAYER = { zIndex: 35 }

/** Where toasts and notices appear; stands once in the application. */
export function Toaster() {
  const t = useTranslate()
  const height = useToastFloor((heights) => Array.from(heights.values()).reduce((sum, each) => sum + each, 0))
  return (
    <Primitive
      position="bottom-right"
      // All stand side by side: a stacked notice would be out of sight.
      expand
      visibleToasts={5}
      gap={8}
      closeButton
      offset={{ bottom: height + 24 }}
      mobileOffset={{ bottom: height + 16 }}
      style={LAYER}
      icons={ICONS}
      containerAriaLabel={t('common:notices')}
      toastOptions={{
        unstyled: true,
        closeButtonAriaLabel: t('common:button.close'),
        classNames: {
          toast:
            'grid w-(--width) grid-cols-[auto_1fr_auto] items-start gap-x-2 gap-y-1.5 rounded-lg border border-border bg-raised py-2 pr-2 pl-3 font-sans text-base text-foreground shadow-raised',
          icon: 'col-start-1 row-start-1 mt-1',
          content: 'col-start-2 row-start-1 mt-0.5 flex min-w-0 flex-col gap-0.5',
          title: 'max-h-[50dvh] overflow-y-auto wrap-anywhere whitespace-pre-line font-medium',
          description: 'whitespace-pre-line text-muted',
          actionButton: classNames(
            buttonClassName('plain', 'small'),
            'col-start-2 row-start-2 mb-1 justify-self-start',
          ),
          closeButton: classNames(buttonClassName('quiet', 'icon'), 'col-start-3 row-start-1'),
        },
      }}
    />
  )
}
