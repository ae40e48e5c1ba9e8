import { classNames } from '#ui/kit/class-names.ts'
import { ExplainedMark } from './explained-mark.tsx'
import { STATUS_TOKENS, type Status } from './status-tokens.ts'

type StatusDotProps = {
  status: Status
  /** What the dot means; without it the dot only repeats what stands beside it. */
  summary?: string
  testId?: string
}

export function StatusDot({ status, summary, testId }: StatusDotProps) {
  const className = classNames('inline-block size-2 shrink-0 rounded-full', STATUS_TOKENS[status].dot)
  if (summary === undefined) return <span aria-hidden="true" data-testid={testId} className={className} />
  return (
    <ExplainedMark summary={summary} testId={testId} className={className}>
      {null}
    </ExplainedMark>
  )
}
