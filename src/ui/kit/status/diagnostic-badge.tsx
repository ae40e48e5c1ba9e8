/*
 * Draws the small round marks that show a severity by icon and colour, with or without a count.
 * `DiagnosticBadge` is complete in itself and explains itself in a tooltip, through
 * `ExplainedMark`. `SeverityCount` and `diagnosticBadgeClass` are the content and the look apart,
 * for a caller that brings its own element, such as a button.
 */
import { classNames } from '#ui/kit/class-names.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { ExplainedMark } from './explained-mark.tsx'
import { type Severity, statusBadgeClass, statusIcon } from './status-tokens.ts'

type DiagnosticBadgeProps = {
  severity: Severity
  /**
   * Left out, the icon stands alone; a 0 is drawn as a number.
   */
  count?: number
  summary: string
  details?: readonly string[]
  /** For a badge in a list that has one Tab stop for all. */
  focusProps?: { readonly tabIndex: number }
  testId?: string
}

export function DiagnosticBadge({ severity, count, summary, details, focusProps, testId }: DiagnosticBadgeProps) {
  const Icon = statusIcon(severity)
  return (
    <ExplainedMark
      summary={summary}
      details={details}
      focusProps={focusProps}
      testId={testId}
      className={diagnosticBadgeClass(severity)}
    >
      <Icon aria-hidden="true" className="size-3" />
      {count}
    </ExplainedMark>
  )
}

type SeverityCountProps = { readonly severity: 'error' | 'warning'; readonly count: number }

/** What a badge says that explains nothing by itself. */
export function SeverityCount({ severity, count }: SeverityCountProps) {
  const t = useTranslate()
  const Icon = statusIcon(severity)
  // The sighted see icon and bare number, both hidden from screen readers, which get this
  // translated sentence with the count in it instead.
  const name = severity === 'error' ? 'headerErrorCount' : 'headerWarningCount'
  return (
    <>
      <Icon aria-hidden="true" className="size-3" />
      <span aria-hidden="true">{count}</span>
      <span className="sr-only">{t(`common:severity.${name}`, { count })}</span>
    </>
  )
}

/** Look of the badge, for a part of a button. */
export const diagnosticBadgeClass = (severity: Severity): string =>
  classNames(
    'inline-flex h-5 shrink-0 items-center gap-1 rounded-full border px-1.5 font-medium text-xs tabular-nums',
    statusBadgeClass(severity),
  )
