import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { DialogContent } from '#ui/kit/dialogs/dialog.tsx'
import { DiagnosticSummary } from '#ui/kit/status/diagnostic-summary.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'

/** Content of the dialog that lists everything an operation has reported. */
export function DiagnosticsDetailContent({ diagnostics }: { diagnostics: readonly Diagnostic[] }) {
  const t = useTranslate()
  const wording = useErrorWording()
  const items = diagnostics.map((diagnostic, position) => ({
    key: `${diagnostic.code}-${position}`,
    severity: diagnostic.severity,
    message: wording.diagnostic(diagnostic),
  }))
  return (
    <DialogContent
      title={t('common:diagnosticsDetail.title')}
      description={t('common:diagnosticsDetail.description')}
      testId="diagnostics-detail-dialog"
    >
      <DiagnosticSummary items={items} testId="diagnostics-detail-summary" />
    </DialogContent>
  )
}
