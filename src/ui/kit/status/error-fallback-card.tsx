/*
 * Fills the space it is given with a centred card that tells of an error and offers a way on. It
 * is announced as an alert when it appears, named by its title.
 */
import { type ReactNode, useId } from 'react'
import { severityTextClass } from './status-tokens.ts'

type ErrorFallbackCardProps = {
  title: string
  description: string
  action: ReactNode
  testId?: string
}

export function ErrorFallbackCard({ title, description, action, testId }: ErrorFallbackCardProps) {
  // Generated, so that two cards on one page don't share an id.
  const titleId = useId()
  return (
    <div
      role="alert"
      aria-labelledby={titleId}
      data-testid={testId}
      className="flex size-full items-center-safe justify-center overflow-auto p-6"
    >
      <div className="flex w-full max-w-sm flex-col gap-2 rounded-lg border border-border bg-surface p-5 shadow-raised">
        <h1 id={titleId} data-severity="error" className={`font-semibold text-lg ${severityTextClass('error')}`}>
          {title}
        </h1>
        <p>{description}</p>
        <div className="mt-2">{action}</div>
      </div>
    </div>
  )
}
