import { useTranslation } from 'react-i18next'
import { DiagnosticBadge } from './diagnostic-badge.tsx'

/** Only the graver of the two counts is shown. */
export function IssueCountBadge({ errorCount, warningCount }: { errorCount: number; warningCount: number }) {
  const { t } = useTranslation('common')
  if (errorCount > 0) {
    return (
      <DiagnosticBadge
        severity="error"
        count={errorCount}
        summary={t('severity.headerErrorCount', { count: errorCount })}
        testId="header-severity-blocked"
      />
    )
  }
  if (warningCount > 0) {
    return (
      <DiagnosticBadge
        severity="warning"
        count={warningCount}
        summary={t('severity.headerWarningCount', { count: warningCount })}
        testId="header-severity-warning"
      />
    )
  }
  return null
}
