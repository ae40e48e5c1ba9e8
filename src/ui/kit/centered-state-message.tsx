import type { AriaRole, ReactNode } from 'react'
import { CenteredState } from './centered-state.tsx'
import { ErrorDetailList } from './error-detail-list.tsx'
import { severityTextClass } from './status-tokens.ts'

type CenteredStateMessageProps = {
  ariaLabel?: string
  children: ReactNode
  details?: readonly string[]
  tone?: 'muted' | 'destructive'
  role?: AriaRole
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
