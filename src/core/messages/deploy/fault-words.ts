import { wordError } from '#core/messages/errors/application-error-texts.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import type { FindingText } from '#core/messages/findings/wording-table.ts'
import { wordRowId } from '#core/messages/rows/row-ids.ts'
import type { DeployFaultSource } from '#core/validation/deployment/deploy-fault.ts'
import { assertNever } from '#core/values/invariant.ts'
import { wordBuildBlocker, wordBuildError } from './build-errors.ts'
import { wordReport } from './reports.ts'
import { wordDeployWarning, wordNamespaceRows, wordUnsentRow } from './warnings.ts'

/** Findings have words of their own. */
type ReportedFault = Exclude<DeployFaultSource, { readonly kind: 'finding' }>

export function wordReportedFault(fault: ReportedFault, names: FindingNames): FindingText {
  switch (fault.kind) {
    case 'warning':
      return wordDeployWarning(fault.warning, names)
    case 'report':
      return wordReport(fault.report, names)
    case 'emptyCells':
      return { fact: names.t('findings:cell.required'), remedy: names.t('validation:remedy.enterOrKeepApart') }
    case 'namespace':
      return wordNamespaceRows(fault.reason, names)
    case 'buildError':
      return wordBuildError(fault.error, names)
    case 'blocker':
      return wordBuildBlocker(fault.cause, names)
    case 'error':
      return wordError(fault.error, names)
    case 'rowId':
      return wordRowId(fault.finding, names)
    case 'unsentRow':
      return wordUnsentRow({ kind: fault.reason }, names)
    default:
      return assertNever(fault)
  }
}
