import { faultLines } from '#core/messages/deploy/deploy-lines.ts'
import type { FindingNames } from '#core/messages/findings/finding-names.ts'
import { failureLines } from '#core/messages/generation/refusal-lines.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { TextKey } from '#core/messages/text-key.ts'
import type { Forecast, Operation } from '#core/project-report/forecast.ts'
import type { ProjectFault } from '#core/project-report/project-faults.ts'
import type { DeployFault } from '#core/validation/deployment/deploy-fault.ts'
import { errorsIn, errorsInRows } from '#core/validation/packages/package-details.ts'
import { cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'

/** How often people read that something has to be corrected, or may not be as they mean it. */
type ForecastCounts = { readonly refusals: number; readonly warnings: number }

const counts = new WeakMap<FindingNames, WeakMap<Forecast, ForecastCounts>>()

export const forecastCounts = (forecast: Forecast, names: FindingNames): ForecastCounts =>
  cachedComputeWeakPair(counts, names, forecast, () => ({
    refusals: errorCount(forecast.refusals, names),
    warnings: lineCount(forecast.warnings, names),
  }))

/** As the report counts them: one line of the page can have many rows. */
const errorCount = (faults: readonly ProjectFault[], names: FindingNames): number =>
  faults.reduce(
    (sum, fault) => (fault.kind === 'fault' ? sum + errorsOf(fault.fault) : sum),
    lineCount(
      faults.filter(({ kind }) => kind !== 'fault'),
      names,
    ),
  )

function errorsOf({ source, rows }: DeployFault): number {
  if (source.kind !== 'finding') return errorsInRows(rows)
  return source.finding.family === 'cell' ? rows.length : errorsIn(source.finding)
}

/** The lines that the pages of the operations have. */
function lineCount(faults: readonly ProjectFault[], names: FindingNames): number {
  const placed = faults.flatMap((fault) => (fault.kind === 'fault' ? [fault.fault] : []))
  const failures = faults.flatMap((fault) => (fault.kind === 'failure' ? [fault.failure] : []))
  const others = faults.length - placed.length - failures.length
  return others + faultLines(placed, names).length + failureLines(failures, names).length
}

type Told = {
  /** Nothing before the first one was made. */
  readonly forecast: Forecast | undefined
  readonly isCurrent: boolean
}

type ToldOperation = {
  readonly operation: string
  /** Where the reasons are listed, unless that is where the line stands. */
  readonly page?: string
}

/** What an operation would say now, or what it would have said before the last edits. */
export function forecastLine(
  { forecast, isCurrent }: Told,
  { operation, page }: ToldOperation,
  names: FindingNames,
): string {
  const { t } = names
  if (forecast === undefined) return t('common:forecast.unknown', { operation })
  const outcome = forecastOutcome(forecast, names)
  if (!isCurrent) return t('common:forecast.pending', { operation, outcome })
  const { refusals, warnings } = forecastCounts(forecast, names)
  if (refusals > 0 && page !== undefined && !isWithoutPackages(forecast)) {
    return t('common:forecast.refused', { operation, count: refusals, page })
  }
  const hasNothingToTell = forecast.outcome === 'passes' && warnings === 0
  return t(hasNothingToTell ? 'common:forecast.passes' : 'common:forecast.settled', { operation, outcome })
}

const NOTHING_TO_RUN: Readonly<Record<Operation, TextKey>> = {
  deploy: 'common:forecast.nothingSent',
  generation: 'common:forecast.nothingGenerated',
}

/** Without the operation. What is refused may have warnings too. */
export function forecastOutcome(forecast: Forecast, names: FindingNames): string {
  const { t } = names
  if (isWithoutPackages(forecast)) return t('common:forecast.noPackages')
  if (forecast.outcome === 'nothingToRun') return t(NOTHING_TO_RUN[forecast.operation])
  const { refusals, warnings } = forecastCounts(forecast, names)
  if (refusals === 0) {
    return warnings === 0
      ? t('common:forecast.outcome.passes')
      : t('common:forecast.outcome.warned', { count: warnings })
  }
  const refused = t('common:forecast.outcome.refused', { count: refusals })
  return warnings === 0
    ? refused
    : NameList.format(t, [refused, t('common:severity.headerWarningCount', { count: warnings })])
}

const isWithoutPackages = ({ refusals: [first] }: Forecast): boolean => first?.kind === 'noPackages'
