import type { ReactNode } from 'react'
import { classNames } from '#ui/kit/class-names.ts'
import { type Severity, severityTextClass, statusIcon } from './status-tokens.ts'

type DiagnosticTextProps = {
  severity: Severity
  children: ReactNode
  id?: string
  /** An announced error is read out when it appears. Lines that stand in a list of many are better left silent. */
  announce?: boolean
  testId?: string
  className?: string
}

export function DiagnosticText({ severity, children, id, announce = true, testId, className }: DiagnosticTextProps) {
  const Icon = statusIcon(severity)
  return (
    <div
      id={id}
      role={severity === 'error' && announce ? 'alert' : undefined}
      data-testid={testId}
      data-severity={severity}
      className={classNames('flex items-start gap-1.5', severityTextClass(severity), className)}
    >
      <Icon aria-hidden="true" className="mt-0.75 size-3.5 shrink-0" />
      <span className="min-w-0 break-words">{children}</span>
    </div>
  )
}
