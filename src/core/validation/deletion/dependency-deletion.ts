import type { PackageRef } from '#core/model/packages/package.ts'
import type { PackageDeletionImpact } from './package-impact.ts'

export type DependencyDeletionImpact = {
  /** The package that loses the dependency, then those that build on it. */
  readonly packages: readonly PackageDeletionImpact[]
  /** They leave the project, since nothing needs them any more. */
  readonly removedPackages: readonly PackageRef[]
}
