import {
  PackageValidationCounts,
  type ValidationVerdict,
  validationVerdictOf,
} from '#core/validation/packages/validation-counts.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { packageReport } from './package-report.ts'
import { type OwnFault, ownFaultsOf, type ReportedProject } from './project-faults.ts'

/** How many errors a project has, and where. Pages and commands say the same number. */
export type ProjectReport = {
  readonly verdict: ValidationVerdict
  /** Of all packages, with the faults that belong to none. */
  readonly total: number
  /** In the order of the project. */
  readonly countsByPackage: ReadonlyMap<PackageId, PackageValidationCounts>
  readonly aggregateCounts: PackageValidationCounts
  /** What is wrong with the project as a whole. */
  readonly ownFaults: readonly OwnFault[]
}

export function projectReport(reported: ReportedProject): ProjectReport {
  const counts = Array.from(reported.project, (pkg) => [pkg.id, packageReport({ ...reported, pkg }).counts] as const)
  return reportOfCounts(new Map(counts), reported)
}

/** The same from packages that were judged one after the other. */
export function reportOfCounts(
  countsByPackage: ReadonlyMap<PackageId, PackageValidationCounts>,
  reported: ReportedProject,
): ProjectReport {
  const aggregateCounts = Array.from(countsByPackage.values()).reduce(
    PackageValidationCounts.add,
    PackageValidationCounts.zero,
  )
  const ofPackages = PackageValidationCounts.total(aggregateCounts)
  const { run } = reported
  const found = ownFaultsOf(reported)
  // Whatever explains a refusal elsewhere: it is never passed over.
  const isUntold = run?.kind === 'failure' && ofPackages + found.length === 0
  const ownFaults: readonly OwnFault[] = isUntold ? [{ kind: 'run', error: run.error }] : found
  const total = ofPackages + ownFaults.length
  return { verdict: validationVerdictOf(total), total, countsByPackage, aggregateCounts, ownFaults }
}
