/*
 * Draws a bordered section with a title line and the children below it. The id from useId makes
 * the heading the accessible name of the section, also with several cards on a page.
 */
import { type ReactNode, useId } from 'react'

type CardProps = {
  title: ReactNode
  /**
   * Left out only when undefined; null still draws an empty paragraph.
   */
  description?: ReactNode
  /** Controls at the end of the title line. */
  actions?: ReactNode
  children?: ReactNode
}

export function Card({ title, description, actions, children }: CardProps) {
  const titleId = useId()
  return (
    <section aria-labelledby={titleId} className="flex flex-col gap-3 rounded-lg border border-border bg-surface p-4">
      <div className="flex items-start justify-between gap-3">
        <div className="min-w-0">
          <h2 id={titleId} className="font-semibold">
            {title}
          </h2>
          {description !== undefined && <p className="text-muted">{description}</p>}
        </div>
        {actions !== undefined && <div className="flex shrink-0 items-center gap-2">{actions}</div>}
      </div>
      {children}
    </section>
  )
}
