import type { ProjectSnapshot } from '#core/contract/project-channels.ts'
import type { HostLockEntry } from '#core/contract/remote-package.ts'
import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { type Package, PackageCollection } from '#core/model/packages/package.ts'
import { packageToSnapshotDto, restorePackage } from '#core/model/packages/package-snapshot.ts'
import type { RestoreFailure } from '#core/values/errors/application-error.ts'
import { restoreFailureOf } from '#core/values/errors/application-error-mapping.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { RestoreRejection } from '#core/values/errors/restore-rejection.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { type Failure, Result, type Success } from '#core/values/result.ts'
import { atOnce } from '#core/values/steps.ts'
import { Project } from './project.ts'

/** A project tells which stored parts it lacks because they could not be restored: saved like this they are gone. */
type RestoredProject =
  (Success<Project> & { readonly rejections: readonly RestoreRejection[] }) | Failure<RestoreFailure>

/** The namespaces of a project without a prefix begin with the name of their type. */
const DEFAULT_NAMESPACE_PREFIX = ''

export const normalizeNamespacePrefix = (prefix: string | undefined): string =>
  prefix?.trim() ?? DEFAULT_NAMESPACE_PREFIX

/** The form in which a project crosses between the processes. */
export const toProjectSnapshotDto = ({ packages, namespacePrefix }: Project): ProjectSnapshot => ({
  packages: packages.toArray().map(packageToSnapshotDto),
  namespacePrefix: normalizeNamespacePrefix(namespacePrefix),
})

export const restoreProjectSnapshot = (json: unknown): RestoredProject => atOnce(restoringProject(json))

/**
 * Stops before each package, so that a window can draw on. A package that `kept` gives for its snapshot is taken as it
 * is.
 */
export function* restoringProject(
  json: unknown,
  kept: (snapshot: unknown) => Package | undefined = () => undefined,
): Generator<undefined, RestoredProject, undefined> {
  const refusal = RestoreError.unlessClosedObject(json, 'project', ['packages', 'namespacePrefix'])
  if (refusal) return Result.failure(restoreFailureOf(refusal.error))
  const fields = RestoreError.fieldsOf(json)
  if (!Array.isArray(fields.packages)) {
    return Result.failure(restoreFailureOf(RestoreError.invalidField(['packages'], 'list', fields.packages)))
  }
  const rejections: RestoreRejection[] = []
  const packages: Package[] = []
  for (const [index, snapshot] of fields.packages.entries()) {
    yield
    const present = kept(snapshot)
    const restored = present ? Result.success(present) : restorePackageAt(['packages', index], snapshot, rejections)
    if (restored.kind === 'failure') return restored
    packages.push(restored.value)
  }
  const project = Result.combine({
    packages: () => RestoreError.at(['packages'], PackageCollection.from(packages)),
    namespacePrefix: () =>
      RestoreError.optionalAt(['namespacePrefix'], fields.namespacePrefix, (prefix) => RestoreError.textAt([], prefix)),
  })
  if (project.kind === 'failure') return Result.failure(restoreFailureOf(project.error))
  return { ...Result.success(new Project(project.value.packages, project.value.namespacePrefix)), rejections }
}

/** A failure names the package as soon as its id and name are known. */
function restorePackageAt(
  path: readonly (string | number)[],
  snapshot: unknown,
  rejections: RestoreRejection[],
): Result<Package, RestoreFailure> {
  const fields = RestoreError.fieldsOf(snapshot)
  const head = Result.combine({
    packageId: () => RestoreError.parseAt([...path, 'id'], fields.id, PackageId),
    packageName: () => RestoreError.parseAt([...path, 'name'], fields.name, PackageName),
  })
  if (head.kind === 'failure') return Result.mapError(head, restoreFailureOf)
  return Result.mapError(RestoreRejection.collectAt(path, restorePackage(snapshot), rejections), (error) => ({
    ...restoreFailureOf(error),
    package: head.value,
  }))
}

export const ProjectSnapshotCodec = {
  toHostLockEntries: (entries: Iterable<ProjectLockEntry>): readonly HostLockEntry[] =>
    Array.from(entries, ProjectLockEntry.toSnapshotDto),

  restoreHostLockEntries: (entries: unknown): Result<readonly ProjectLockEntry[], RestoreError> =>
    RestoreError.traverseArray([], entries, ProjectLockEntry.restore),
}
