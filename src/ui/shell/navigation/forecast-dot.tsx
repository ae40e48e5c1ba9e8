import { classNames } from '#ui/kit/class-names.ts'
import { ExplainedMark } from '#ui/kit/status/explained-mark.tsx'
import { StatusDot } from '#ui/kit/status/status-dot.tsx'
import type { VerdictMark } from './shown-verdict.ts'

type ForecastDotProps = { readonly marks: readonly VerdictMark[]; readonly testId: string }

/** One dot for all that a page is about: red when something has to be corrected, dimmed while it is checked anew. */
export function ForecastDot({ marks, testId }: ForecastDotProps) {
  const [first] = marks
  if (first === undefined) return null
  const status = marks.some((mark) => mark.status === 'error') ? 'error' : 'warning'
  const isCurrent = marks.every((mark) => mark.isCurrent)
  return (
    <ExplainedMark
      summary={marks.map(({ text }) => text).join('\n')}
      testId={`${testId}-${status}`}
      className={classNames('flex rounded-full p-1', !isCurrent && 'opacity-40')}
    >
      <StatusDot status={status} />
    </ExplainedMark>
  )
}
