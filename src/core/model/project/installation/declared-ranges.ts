/*
 * Holds the version ranges that one package declares against the versions that the project has,
 * and returns each mismatch together with the version found.
 */
import { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import { versionRangeAdmits } from '#core/model/package-sources/version-requirement.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

export type UnmetRange = { readonly dependency: PackageDependency; readonly installedVersion: string }

/** The remote dependencies of a package whose installed version lies outside the range that it declares. */
export function declaredRangesNotMet(project: Project, packageId: PackageId): readonly UnmetRange[] {
  // A package that the project lacks declares nothing, so the result is empty.
  const dependencies = project.getPackage(packageId)?.dependencies.toArray() ?? []
  return dependencies.flatMap((dependency) => {
    const { versionRange, source } = dependency
    const installed = project.getPackage(dependency.packageId)
    // Without a range nothing can be violated, and without an installed package there is no
    // version to compare.
    if (versionRange === undefined || installed === undefined) return []
    // A range speaks about versions of its own source, so a package of the same id from elsewhere
    // is not measured by it.
    if (!PackageDependency.isRemote(dependency) || !PackageSource.equals(installed.source, source)) return []
    return versionRangeAdmits(versionRange, installed.version)
      ? []
      : [{ dependency, installedVersion: installed.version }]
  })
}
