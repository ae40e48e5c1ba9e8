import { masterDataRootBuildInSteps, masterDataRootsOf } from '#core/deploy/master-data/master-data-root-build.ts'
import { prepareDeployTemplatePreview } from '#core/deploy/template/preparation/template-preview.ts'
import type { Package } from '#core/model/packages/package.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { judgeInstancesInSteps } from '#core/validation/instances/instance-validation.ts'
import { judgedTypes } from '#core/validation/instances/row-checks.ts'
import type { PackageCheck } from '#core/validation/packages/findings.ts'
import {
  checkPackageInSteps,
  collectPackageValidationDetails,
  type PackageValidationDetails,
  withMoreFaults,
} from '#core/validation/packages/package-details.ts'
import type { Steps } from '#core/values/steps.ts'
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

/** What takes longest of a report, with pauses in which a window can draw. The report finds it done. */
export function* preparePackageReport({ pkg, project, catalog }: ReportedPackage): Steps<void> {
  const bound = requirePackageRevision(project, pkg)
  for (const type of judgedTypes(bound)) {
    yield* judgeInstancesInSteps({ project, catalog, pkg, type })
  }
  for (const { id: rootResourceId } of masterDataRootsOf(pkg, catalog)) {
    yield* masterDataRootBuildInSteps({ project, catalog, pkg, rootResourceId })
  }
  yield* checkPackageInSteps({ bound, catalog })
  prepareDeployTemplatePreview({ project, catalog, pkg })
}

export function packageReport({ pkg, project, catalog, run, earlier }: ReportedPackage): PackageReport {
  const details = collectPackageValidationDetails({ pkg, project, catalog, earlier, furtherChecks: CODE_CHECKS })
  return run === undefined
    ? details
    : withMoreFaults(details, generationFindings({ project, catalog, run }).get(pkg.id))
}
