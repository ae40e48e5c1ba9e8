import { APP_ROUTES, AppRoutes, linkTo } from '#core/contract/app-routes.ts'
import { ownFaultLine } from '#core/messages/forecast/own-faults.ts'
import type { OwnFault } from '#core/project-report/project-faults.ts'
import { assertNever } from '#core/values/invariant.ts'
import { DiagnosticList } from '#ui/kit/status/diagnostic-list.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useProjectReport } from '#ui/shell/hooks/project-judgement.ts'
import { useErrorWording } from '#ui/shell/i18n/error-wording.ts'

/** What is wrong with the project as a whole, so that no package tells it. */
export function ProjectFaults() {
  const t = useTranslate()
  const wording = useErrorWording()
  const faults = useProjectReport()?.report.ownFaults ?? []
  if (faults.length === 0) return null
  return (
    <div className="border-border border-b px-2.5 py-2">
      <DiagnosticList
        label={t('common:severity.findings')}
        findings={faults}
        lineOf={(fault, position) => ({
          key: String(position),
          severity: 'error',
          message: ownFaultLine(fault, wording),
          to: placeOf(fault),
        })}
        testId="project-faults"
      />
    </div>
  )
}

/** The ID of a package stands on its page, the namespace above the code; all else is mended in the files. */
function placeOf(fault: OwnFault): string | undefined {
  switch (fault.kind) {
    case 'stackName':
      return AppRoutes.packageUrl(fault.refusal.packageId)
    case 'run':
      return linkTo(APP_ROUTES.codegen)
    case 'gap':
      return undefined
    default:
      return assertNever(fault)
  }
}
