import type { Package } from '#core/model/packages/package.ts'
import type { PackageCheck } from '#core/validation/packages/findings.ts'
import {
  collectPackageValidationDetails,
  type PackageValidationDetails,
  withMoreFaults,
} from '#core/validation/packages/package-details.ts'
import { generationFindings } from './generation/generation-findings.ts'
import type { ReportedProject } from './project-faults.ts'
import { reservedNameFaults } from './reserved-names.ts'

/** What the generated code asks of a package. */
const CODE_CHECKS: readonly PackageCheck[] = [reservedNameFaults]

/** All that is wrong in one package. */
export type PackageReport = PackageValidationDetails

type ReportedPackage = Omit<ReportedProject, 'load'> & {
  readonly pkg: Package
  /** What only a deployment finds is taken from here. */
  readonly earlier?: Pick<PackageReport, 'ofDeployment'> | undefined
}

export function packageReport({ pkg, project, catalog, run, earlier }: ReportedPackage): PackageReport {
  const details = collectPackageValidationDetails({ pkg, project, catalog, earlier, furtherChecks: CODE_CHECKS })
  return run === undefined
    ? details
    : withMoreFaults(details, generationFindings({ project, catalog, run }).get(pkg.id))
}
