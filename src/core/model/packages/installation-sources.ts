import { PackageDependency } from '#core/model/package-sources/package-dependency.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { Package } from './package.ts'

/**
 * A freshly installed package as the project has it: its dependencies come from where the project installs them, and
 * it from the new source, when there is one. The same package when it says so already.
 */
export function resolveInstallationSources(
  pkg: Package,
  installedSources: ReadonlyMap<PackageId, PackageSource>,
  newSource: PackageSource = pkg.source,
): Package {
  const dependencies = pkg.dependencies.toArray().reduce((adjusted, dependency) => {
    const source = installedSources.get(dependency.packageId) ?? dependency.source
    return adjusted.upsert(PackageDependency.withSource(dependency, source))
  }, pkg.dependencies)
  const source = PackageSource.equals(newSource, pkg.source) ? pkg.source : newSource
  return pkg.withFields({ dependencies, source })
}
