import type { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { Package, PackageRef } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { LocalizedDisplay } from '#core/values/types/localized-display.ts'

/** A project as the pages list it. */
type UIProjectModel = {
  /** In the project's order. */
  readonly packages: readonly UIPackageModel[]
  /** Packages that declare a dependency on the given one, whether the project holds that or not. */
  readonly usersOf: (packageId: PackageId) => readonly PackageRef[]
  /** Packages that others depend on and the project lacks, each once. */
  readonly missingPackageIds: readonly PackageId[]
}

export type UIPackageModel = {
  readonly id: PackageId
  readonly name: string
  readonly display: LocalizedDisplay
  readonly version: string
  readonly source: PackageSource
  readonly isEditable: boolean
  readonly domainTypeCount: number
  readonly resourceCount: number
}

const models = new WeakMap<Project, UIProjectModel>()
const packageModels = new WeakMap<Package, UIPackageModel>()

/** The same object for the same project, and the same record for a package that an edit left alone. */
export const getUIProjectModel = (project: Project): UIProjectModel =>
  cachedCompute(models, project, () => {
    const missing = project.dependencyGraph.findMissingDependencies()
    return {
      packages: project.packages.toArray().map(packageModel),
      usersOf: (packageId) => project.dependencyGraph.getDirectDependents(packageId).map((pkg) => pkg.toRef()),
      missingPackageIds: [...new Set(missing.map(({ dependency }) => dependency.packageId))],
    }
  })

const packageModel = (pkg: Package): UIPackageModel =>
  cachedCompute(packageModels, pkg, () => ({
    id: pkg.id,
    name: pkg.name,
    display: pkg.display,
    version: pkg.version,
    source: pkg.source,
    isEditable: pkg.isEditable,
    domainTypeCount: pkg.domainTypes.size,
    resourceCount: pkg.masterDataResources.size + pkg.userDataResources.size,
  }))
