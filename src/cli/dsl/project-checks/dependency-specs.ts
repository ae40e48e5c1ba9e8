/*
 * Compares the source that each dependency declares with the one from which the project has the
 * package, and words a message for each difference. Both are quoted as specs, such as "*" against
 * "npm:shop@*".
 */
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { Package } from '#core/model/packages/package.ts'
import { dependencySpecOf } from '#core/model/persistence/package-manifest.ts'
import type { Project } from '#core/model/project/project.ts'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'

/** Dependencies that a script takes from elsewhere than the project has installed them from. */
export const dependencySpecMismatches = (pkg: Package, project: Project): readonly string[] =>
  pkg.dependencies.toArray().flatMap((dependency) => {
    const { packageId, source } = dependency
    const installed = project.getPackage(packageId)?.source
    // A package that is not installed, or is kept in the project directory, gives no message,
    // whatever the script declares.
    if (installed === undefined || PackageSource.isPersistedInProjectDirectory(installed)) return []
    if (PackageSource.equals(installed, source)) return []
    const written = specText(dependency)
    // The declared version range is not carried over into the suggested spec.
    const fitting = specText({ packageId, source: installed })
    return [
      `${packageId}: the spec ${written} names ${describeSource(source)}, but the project installed ${packageId} from ` +
        `${describeSource(installed)}. Declare it with the spec ${fitting}`,
    ]
  })

/**
 * A dependency for which no spec can be had is shown as "*"; `JSON.stringify` adds the quotation
 * marks.
 */
const specText = (dependency: Parameters<typeof dependencySpecOf>[0]): string =>
  JSON.stringify(Result.valueOrUndefined(dependencySpecOf(dependency, (path) => path))?.value ?? '*')

function describeSource(source: PackageSource): string {
  switch (source.kind) {
    case 'project':
    case 'bundled':
      return 'a package of the project folder'
    case 'npm':
      return `the registry package ${source.packageName}`
    case 'github':
      return `the GitHub repository ${source.owner}/${source.repo}`
    case 'localFile':
      return `the folder ${source.path}`
    // A new kind of source becomes a type error here until it has a description.
    default:
      return assertNever(source)
  }
}
