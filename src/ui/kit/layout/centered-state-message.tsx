/*
 * Shows a message in the centre, muted or as an error, and lists details below it if there are
 * some.
 */
import type { AriaRole, ReactNode } from 'react'
import { ErrorDetailList } from '#ui/kit/status/error-detail-list.tsx'
import { severityTextClass } from '#ui/kit/status/status-tokens.ts'
import { CenteredState } from './centered-state.tsx'

type CenteredStateMessageProps = {
  ariaLabel?: string
  children: ReactNode
  details?: readonly string[]
  tone?: 'muted' | 'destructive'
  role?: AriaRole
  /**
   * The detail list derives its own from this: `load` gives `load-details`, and without one it
   * gets none.
   */
  testId?: string
}

export function CenteredStateMessage({
  ariaLabel,
  children,
  details = [],
  tone = 'muted',
  role,
  testId,
}: CenteredStateMessageProps) {
  // The tone changes colour and `data-severity` only. A caller that wants the message announced
  // has to pass `role` too.
  const isError = tone === 'destructive'
  return (
    <CenteredState ariaLabel={ariaLabel} role={role} testId={testId}>
      <p
        data-severity={isError ? 'error' : undefined}
        className={`max-w-prose text-sm ${isError ? severityTextClass('error') : 'text-muted'}`}
      >
        {children}
      </p>
      {details.length > 0 && (
        <ErrorDetailList
          details={details}
          testId={testId === undefined ? undefined : `${testId}-details`}
          className="max-w-prose text-muted text-sm"
        />
      )}
    </CenteredState>
  )
}
