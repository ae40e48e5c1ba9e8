import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { forecastCounts, forecastLine, forecastOutcome } from '#core/messages/forecast/forecast-lines.ts'
import { joinSentences } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageValidationCounts } from '#core/validation/packages/validation-counts.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { LastForecast, LastReport } from '#ui/shell/hooks/project-judgement.ts'
import { simpleForecastOf } from '#ui/shell/simple/simple-forecast.ts'
import type { VerdictMark } from './shown-verdict.ts'

/** Nothing for a project without errors. */
export function reportMark(last: LastReport | undefined, { t }: FindingNames): VerdictMark | undefined {
  if (last === undefined || last.report.total === 0) return undefined
  return countMark(t('common:severity.headerErrorCount', { count: last.report.total }), last, t)
}

/** Of rows and columns whose packages are the team's own: nobody here can correct others. */
export function tablesMark(
  last: LastReport | undefined,
  isOwn: (packageId: PackageId) => boolean,
  { t }: FindingNames,
): VerdictMark | undefined {
  const counts = Array.from(last?.report.countsByPackage ?? [])
  const count = counts.reduce((sum, [id, ofPackage]) => sum + (isOwn(id) ? mistakesIn(ofPackage) : 0), 0)
  if (last === undefined || count === 0) return undefined
  return countMark(t('common:sidebar.mistakes', { count }), last, t)
}

/** Who hears the mark hears also that it may no longer hold. */
const countMark = (label: string, { isCurrent }: LastReport, t: Translate): VerdictMark => ({
  status: 'error',
  text: isCurrent ? label : t('common:severity.beingChecked', { label }),
  isCurrent,
})

const mistakesIn = ({ masterDataRowErrorCount, domainTypeErrorCount }: PackageValidationCounts): number =>
  masterDataRowErrorCount + domainTypeErrorCount

/** Nothing for an operation that passes, or has nothing to do. The page is the one that lists what is in the way. */
export function forecastMark(
  last: LastForecast | undefined,
  { operation, page = operation }: { readonly operation: string; readonly page?: string },
  names: FindingNames,
): VerdictMark | undefined {
  if (last === undefined) return undefined
  const { forecast, isCurrent } = last
  const isRefused = forecast.outcome === 'refused'
  if (!isRefused && forecastCounts(forecast, names).warnings === 0) return undefined
  const text = forecastLine(last, { operation, page }, names)
  return { status: isRefused ? 'error' : 'warning', text, isCurrent }
}

export type Verdicts = {
  readonly report: LastReport | undefined
  readonly deployment: LastForecast | undefined
  readonly generation: LastForecast | undefined
}

/** What simple mode marks. Errors that only wait for rows are not counted either. */
export function simpleVerdicts(project: Project, verdicts: Verdicts): Verdicts {
  const { report, deployment: last } = verdicts
  const deployment = last && simpleForecastOf(project, last)
  if (last === undefined || deployment === last) return verdicts
  if (deployment !== undefined) return { ...verdicts, deployment }
  const total = Math.max(0, (report?.report.total ?? 0) - last.forecast.refusals.length)
  return { ...verdicts, deployment, report: report && { ...report, report: { ...report.report, total } } }
}

/** What the tab of a project says of it; nothing as long as nothing has to be corrected. */
export function tabVerdict({ report, deployment, generation }: Verdicts, names: FindingNames): string | undefined {
  const { t } = names
  const refused = (operation: string, last: LastForecast | undefined): readonly string[] =>
    last?.forecast.outcome === 'refused'
      ? [t('common:forecast.settled', { operation, outcome: forecastOutcome(last.forecast, names) })]
      : []
  const errors = reportMark(report, names)
  const told = [
    ...(errors === undefined ? [] : [errors.text]),
    ...refused(t('common:nav.deploy'), deployment),
    ...refused(t('common:nav.codegen'), generation),
  ]
  return told.length === 0 ? undefined : joinSentences(t, told)
}
