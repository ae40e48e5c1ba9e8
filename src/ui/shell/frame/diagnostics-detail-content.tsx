import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { DialogContent } from '#ui/kit/dialogs/dialog.tsx'
import { DiagnosticList } from '#ui/kit/status/diagnostic-list.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'

/** Content of the dialog that lists everything an operation has reported. */
export function DiagnosticsDetailContent({ diagnostics }: { diagnostics: readonly Diagnostic[] }) {
  const t = useTranslate()
  const wording = useErrorWording()
  return (
    <DialogContent
      title={t('common:diagnosticsDetail.title')}
      description={t('common:diagnosticsDetail.description')}
      testId="diagnostics-detail-dialog"
    >
      <DiagnosticList
        label={t('common:diagnosticsDetail.title')}
        findings={diagnostics}
        lineOf={(diagnostic, position) => ({
          key: `${position}`,
          severity: diagnostic.severity,
          message: wording.diagnostic(diagnostic),
        })}
        testId="diagnostics-detail-summary"
      />
    </DialogContent>
  )
}
