import type { ReactNode, Ref } from 'react'
import { classNames } from '#ui/kit/class-names.ts'

type ScrollAreaProps = {
  /** Accessible name: the area takes the focus, so that the arrow keys can scroll it. */
  label: string
  children: ReactNode
  id?: string
  className?: string
  testId?: string
  ref?: Ref<HTMLElement>
}

export function ScrollArea({ label, children, id, className, testId, ref }: ScrollAreaProps) {
  return (
    <section
      ref={ref}
      id={id}
      aria-label={label}
      data-testid={testId}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: without focus the content cannot be scrolled by keyboard
      tabIndex={0}
      className={classNames('min-h-0 overflow-auto overscroll-contain -outline-offset-2', className)}
    >
      {children}
    </section>
  )
}
