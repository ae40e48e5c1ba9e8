import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'
import { ApplicationErrorMapping } from '#core/values/errors/application-error-mapping.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { MAX_FILE_NAME_BYTES, packageDirectoryNameOf } from './persistence-naming.ts'

/** The folder in which a package with this id is stored. */
export const directoryNameOf = (id: PackageId): Result<string, TypedValidationError> =>
  Result.mapError(packageDirectoryNameOf(id), (refusal) => {
    const { kind, ...named } = refusal
    const size = refusal.kind === 'nameTooLong' && {
      bytes: new TextEncoder().encode(refusal.name).length,
      maxBytes: MAX_FILE_NAME_BYTES,
    }
    return ApplicationErrorMapping.typedValidation('packageId', `packageDirectoryName.${kind}`, { ...named, ...size })
  })

/**
 * Two ids can give one name, under which a save would mix two packages, and of whose templates only one could be
 * written. `currentId` names a package that is renamed.
 */
export function checkPersistedPackageDirectoryName(
  project: Project,
  candidateId: PackageId,
  currentId?: PackageId,
): Result<string, TypedValidationError> {
  const directory = directoryNameOf(candidateId)
  if (directory.kind === 'failure') return directory
  const conflicting = project.packages
    .toArray()
    .find(({ id }) => id !== currentId && Result.valueOrUndefined(packageDirectoryNameOf(id)) === directory.value)
  if (conflicting === undefined) return directory
  const context = { directory: directory.value, conflictingId: conflicting.id }
  return Result.failure(ApplicationErrorMapping.typedValidation('packageId', 'packageDirectoryName.collision', context))
}

/** What keeps files from being named after a package, in the project or on its way there. */
export function packageFileNameFault(project: Project, pkg: Package): TypedValidationError | undefined {
  const directory = checkPersistedPackageDirectoryName(project, pkg.id, pkg.id)
  if (directory.kind === 'success') return undefined
  // Whoever uses a package cannot rename it.
  return pkg.isEditable
    ? directory.error
    : ApplicationErrorMapping.typedValidation('packageId', 'packageDirectoryName.ofAuthor', { id: pkg.id })
}
