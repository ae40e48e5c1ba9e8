import { withPropertiesThatCanFollow } from '#core/editing/domain-type/commands/follow-property-names.ts'
import { withRowIdsOf } from '#core/editing/journal/disk-row-ids.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import type { PackageDependencyCycle } from '#core/model/project/dependency-cycles.ts'
import { detectNewDependenciesNotInProject } from '#core/model/project/edits/dependency-changes.ts'
import { acceptProjectRevision, updateProjectPackage } from '#core/model/project/edits/project-revisions.ts'
import { withUnreachedPackagesRemoved } from '#core/model/project/installation/opening-reach.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { withNewPackage } from './package-commands.ts'

export type BuiltPackageRefusal =
  | { readonly kind: 'notAccepted'; readonly error: ApplicationError }
  | { readonly kind: 'dependencyCycle'; readonly cycle: PackageDependencyCycle }
  | { readonly kind: 'dependenciesNotInProject'; readonly packageIds: readonly PackageId[] }

/**
 * Puts a package that a script has built into the project, in the place of the one with its id. That one keeps its name,
 * because its stack has it too. Names of its properties and ids of its rows are followed by the packages that build on
 * it. A package that says nothing new gives back the same project.
 */
export function putBuiltPackage(project: Project, built: Package): Result<Project, BuiltPackageRefusal> {
  const present = project.getPackage(built.id)
  const put = present === undefined ? added(project, built) : replaced(project, present, built)
  if (put.kind === 'failure') return Result.failure({ kind: 'notAccepted', error: put.error })
  if (put.value === project) return Result.success(project)
  const cycle = put.value.dependencyGraph.cycleClosedSince(project.dependencyGraph)
  if (cycle !== undefined) return Result.failure({ kind: 'dependencyCycle', cycle })
  const missing = detectNewDependenciesNotInProject(project, put.value).flatMap(({ dependencies }) =>
    dependencies.map(({ packageId }) => packageId),
  )
  if (missing.length > 0) return Result.failure({ kind: 'dependenciesNotInProject', packageIds: missing })
  return Result.success(withUnreachedPackagesRemoved(project, put.value).project)
}

const added = (project: Project, built: Package): Result<Project, ApplicationError> =>
  Result.flatMap(withNewPackage(project, built), (edited) =>
    Result.mapError(acceptProjectRevision(project, edited), toApplicationError),
  )

function replaced(project: Project, present: Package, built: Package): Result<Project, ApplicationError> {
  const named = Result.flatMap(editablePackageFromPackage(built), (editable) =>
    EditablePackage.updateMetadata(editable, { name: present.name }),
  )
  if (named.kind === 'failure') return Result.failure(toApplicationError(named.error))
  if (storedTextOf(present) === storedTextOf(named.value)) return Result.success(project)
  const put = (into: Project) => Result.mapError(updateProjectPackage(into, built.id, named.value), toApplicationError)
  const edited = Result.flatMap(put(project), (after) => {
    const followed = withRowIdsOf(after, project)
    return followed === project ? Result.success(after) : put(followed)
  })
  return Result.map(edited, (after) => withPropertiesThatCanFollow({ before: project, after }))
}

/** One text for packages that have the same files: a script may list its things in any order. */
const storedTextOf = (pkg: Package): string =>
  Object.entries(packageToSnapshotDto(pkg))
    .map(([name, part]) => {
      const texts = Array.isArray(part)
        ? part.map(DomainFingerprint.canonicalize).sort()
        : [DomainFingerprint.canonicalize(part)]
      return [name, ...texts].join('\n')
    })
    .sort()
    .join('\n')
