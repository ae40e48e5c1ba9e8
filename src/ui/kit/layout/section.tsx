import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { classNames } from '#ui/kit/class-names.ts'
import { useCollapsible } from '#ui/kit/tree/use-collapsible.ts'

type SectionProps = {
  title: string
  /** Of what the section lists. */
  count?: ReactNode
  /** Says what is set inside, as long as the section is closed. */
  summary?: ReactNode
  /** Controls at the end of the heading. */
  actions?: ReactNode
  /** Given when the caller keeps whether it is open. */
  expanded?: boolean
  onToggle?: (expanded: boolean) => void
  defaultCollapsed?: boolean
  children: ReactNode
  testId?: string
}

/** A part of a page. Its heading stays in sight while the content scrolls. */
export function Section({ title, count, summary, actions, children, testId, ...collapsible }: SectionProps) {
  const { isExpanded, toggle, contentId } = useCollapsible(collapsible)
  return (
    <section aria-label={title} data-testid={testId} className="border-border border-b">
      <div className="sticky top-0 z-10 flex min-h-9 items-center gap-2 bg-background pr-4">
        <h2 className="flex min-w-0 flex-1">
          <button
            type="button"
            aria-expanded={isExpanded}
            aria-controls={isExpanded ? contentId : undefined}
            onClick={toggle}
            className="flex min-h-9 min-w-0 flex-1 select-none items-center gap-2 pl-3 text-left -outline-offset-2 hover:[&>svg]:text-foreground"
          >
            <ChevronRight
              aria-hidden="true"
              className={classNames('size-4 shrink-0 text-muted transition-transform', isExpanded && 'rotate-90')}
            />
            <span className="shrink-0 font-semibold">{title}</span>
            {count !== undefined && <span className="text-muted tabular-nums">{count}</span>}
            {!isExpanded && summary !== undefined && <span className="min-w-0 truncate text-muted">{summary}</span>}
          </button>
        </h2>
        {actions}
      </div>
      {isExpanded && (
        <div id={contentId} className="pr-4 pb-4 pl-9">
          {children}
        </div>
      )}
    </section>
  )
}
