import type { Package } from '#core/model/packages/package.ts'
import {
  collectPackageValidationDetails,
  type PackageValidationDetails,
} from '#core/validation/packages/package-details.ts'
import type { ReportedProject } from './project-faults.ts'

/** All that is wrong in one package. */
export type PackageReport = PackageValidationDetails

export const packageReport = ({
  pkg,
  project,
  catalog,
}: Omit<ReportedProject, 'load'> & { readonly pkg: Package }): PackageReport =>
  collectPackageValidationDetails({ pkg, project, catalog })
