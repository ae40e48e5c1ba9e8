import { withPropertiesThatCanFollow } from '#core/editing/domain-type/commands/follow-property-names.ts'
import type { Package } from '#core/model/packages/package.ts'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import { packageFileNameFault } from '#core/model/persistence/package-directory-name.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import { Result } from '#core/values/result.ts'

/**
 * Puts a package in the place of the installed one with its id, which stays when it says the same. Packages that read
 * its properties by their names follow when these are called otherwise now.
 */
export function withInstalledCopy(project: Project, pkg: Package): Result<Project, ApplicationError> {
  const installed = project.getPackage(pkg.id)
  if (installed === undefined) {
    const fault = packageFileNameFault(project, pkg)
    return fault === undefined
      ? Result.mapError(project.withAddedPackage(pkg), toApplicationError)
      : Result.failure(fault)
  }
  if (contentOf(installed) === contentOf(pkg)) return Result.success(project)
  const replaced = Result.mapError(project.withReplacedPackage(pkg), toApplicationError)
  return Result.map(replaced, (after) => withPropertiesThatCanFollow({ before: project, after }))
}

export const contentOf = (pkg: Package): string => DomainFingerprint.canonicalize(packageToSnapshotDto(pkg))
