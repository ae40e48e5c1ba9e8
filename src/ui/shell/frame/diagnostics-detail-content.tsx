import { useTranslation } from 'react-i18next'
import type { Diagnostic } from '#core/values/diagnostic-result.ts'
import { DiagnosticSummary } from '#ui/kit/diagnostic-summary.tsx'
import { DialogContent } from '#ui/kit/dialog.tsx'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'

/** Content of the dialog that lists everything an operation has reported. */
export function DiagnosticsDetailContent({ diagnostics }: { diagnostics: readonly Diagnostic[] }) {
  const { t } = useTranslation('common')
  const wording = useErrorWording()
  const items = diagnostics.map((diagnostic, position) => ({
    key: `${diagnostic.code}-${position}`,
    severity: diagnostic.severity,
    message: wording.diagnostic(diagnostic),
  }))
  return (
    <DialogContent
      title={t('diagnosticsDetail.title')}
      description={t('diagnosticsDetail.description')}
      testId="diagnostics-detail-dialog"
    >
      <DiagnosticSummary items={items} testId="diagnostics-detail-summary" />
    </DialogContent>
  )
}
