import type { MasterDataBuildError } from '#core/deploy/master-data/build-errors.ts'
import { type DeployTemplateWarning, isReportGroupWarning } from '#core/deploy/template/deploy-warnings.ts'
import { leadingReports } from '#core/deploy/template/preflight/leading-reports.ts'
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

/** A whole warning as one finding. What it gathers is led by the first of its faults. */
export function wordTemplateWarning(warning: DeployTemplateWarning, names: FindingNames): FindingText {
  if (isReportGroupWarning(warning)) {
    return withFurther(
      leadingReports(warning.reports).map(
        ({ report }) =>
          () =>
            wordReport(report, names),
      ),
      names,
    )
  }
  switch (warning.kind) {
    case 'settingsBuildFailed': {
      const { detail } = warning
      return detail.kind === 'structured' ? wordWholeError(detail.error, names) : wordError(detail.error, names)
    }
    case 'namespaceExpansionFailed': {
      const { reason } = warning
      if (reason.kind !== 'expansionFailed') return wordNamespaceRows(reason, names)
      const { blockers, cause } = reason
      return withFurther(
        [
          ...blockers.map((blocker) => () => wordBuildBlocker(blocker.cause, names)),
          ...(cause === undefined ? [] : [() => wordWholeError(cause, names)]),
        ],
        names,
      )
    }
    default:
      return wordDeployWarning(warning, names)
  }
}

const wordWholeError = (error: MasterDataBuildError, names: FindingNames): FindingText =>
  error.kind === 'buildBlocked'
    ? withFurther(
        error.blockers.map(
          ({ cause }) =>
            () =>
              wordBuildBlocker(cause, names),
        ),
        names,
      )
    : wordBuildError(error, names)

function withFurther(faults: readonly (() => FindingText)[], { t }: FindingNames): FindingText {
  const [first, ...others] = faults
  if (first === undefined) return { fact: t('findings:deployUnexplained') }
  const text = first()
  return others.length === 0
    ? text
    : { ...text, fact: t('findings:deployMore', { fact: text.fact, count: others.length }) }
}
