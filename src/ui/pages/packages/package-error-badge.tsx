import { useMemo } from 'react'
import { warningsIn } from '#core/validation/packages/package-details.ts'
import { PackageValidationCounts } from '#core/validation/packages/validation-counts.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { DiagnosticBadge } from '#ui/kit/status/diagnostic-badge.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageValidation } from '#ui/shell/hooks/use-package-validation.ts'

/** Where to look first stands first. */
const COUNTERS = [
  'packageIssueCount',
  'domainTypeErrorCount',
  'masterDataRowErrorCount',
  'instanceErrorCount',
  'resourceErrorCount',
  'actionTransformErrorCount',
  'uiComponentErrorCount',
] as const satisfies readonly (keyof PackageValidationCounts)[]

/** How many errors a package has, and where; without any, how many warnings. */
export function PackageErrorBadge({ packageId }: { packageId: PackageId }) {
  const t = useTranslate()
  const details = usePackageValidation(packageId)?.details
  const warningCount = useMemo(() => (details === undefined ? 0 : warningsIn(details)), [details])
  const counts = details?.counts ?? PackageValidationCounts.zero
  const count = PackageValidationCounts.total(counts)
  if (count === 0 && warningCount === 0) return null
  if (count === 0) {
    return (
      <DiagnosticBadge
        severity="warning"
        count={warningCount}
        summary={t('common:severity.headerWarningCount', { count: warningCount })}
        focusProps={{ tabIndex: -1 }}
        testId={`package-warning-badge-${packageId}`}
      />
    )
  }
  return (
    <DiagnosticBadge
      severity="error"
      count={count}
      summary={t('common:severity.headerErrorCount', { count })}
      details={COUNTERS.filter((counter) => counts[counter] > 0).map((counter) =>
        t(`pages:packages.errorsIn.${counter}`, { number: counts[counter] }),
      )}
      focusProps={{ tabIndex: -1 }}
      testId={`package-error-badge-${packageId}`}
    />
  )
}
