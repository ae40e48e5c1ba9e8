/*
 * Picks the one badge that stands for a pair of counts, with a translated summary that holds the
 * number.
 */
import { useTranslate } from '#ui/kit/use-translate.ts'
import { DiagnosticBadge } from './diagnostic-badge.tsx'

/** Only the graver of the two counts is shown. */
export function IssueCountBadge({ errorCount, warningCount }: { errorCount: number; warningCount: number }) {
  const t = useTranslate()
  // Errors win whatever the number of warnings: 1 and 9 show the error badge with 1.
  if (errorCount > 0) {
    return (
      <DiagnosticBadge
        severity="error"
        count={errorCount}
        summary={t('common:severity.headerErrorCount', { count: errorCount })}
        testId="header-severity-blocked"
      />
    )
  }
  if (warningCount > 0) {
    return (
      <DiagnosticBadge
        severity="warning"
        count={warningCount}
        summary={t('common:severity.headerWarningCount', { count: warningCount })}
        testId="header-severity-warning"
      />
    )
  }
  // With both counts at 0 nothing is drawn, not even a zero.
  return null
}
