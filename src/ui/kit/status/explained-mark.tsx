import type { ReactNode } from 'react'
import { Tooltip } from '#ui/kit/popups/tooltip.tsx'

type ExplainedMarkProps = {
  /** Accessible name, and the first line of the explanation. */
  summary: string
  details?: readonly string[] | undefined
  children: ReactNode
  /** For a mark in a list that has one Tab stop for all. */
  focusProps?: { readonly tabIndex: number } | undefined
  className?: string
  testId?: string
}

/** A mark too small for words: it says them when it is pointed at or has the focus. */
export function ExplainedMark({ summary, details = [], children, focusProps, className, testId }: ExplainedMarkProps) {
  return (
    <Tooltip
      content={
        details.length === 0 ? (
          summary
        ) : (
          <>
            <span className="font-medium">{summary}</span>
            {details.map((line, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: plain lines, which may repeat
              <span key={index} className="mt-1 block">
                {line}
              </span>
            ))}
          </>
        )
      }
    >
      <span
        role="img"
        aria-label={summary}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the explanation must be reachable by keyboard
        tabIndex={0}
        {...focusProps}
        data-testid={testId}
        className={className}
      >
        {children}
      </span>
    </Tooltip>
  )
}
