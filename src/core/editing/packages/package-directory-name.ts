import { PackageSource } from '#core/model/package-sources/package-source.ts'
import { MAX_FILE_NAME_BYTES, packageDirectoryNameOf } from '#core/model/persistence/persistence-naming.ts'
import type { Project } from '#core/model/project/project.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'
import { ApplicationErrorMapping } from '#core/values/errors/application-error-mapping.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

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

/** Two ids can give one folder, in which a save would mix two packages. `currentId` names a package that is renamed. */
export function checkPersistedPackageDirectoryName(
  project: Project,
  candidateId: PackageId,
  currentId?: PackageId,
): Result<string, TypedValidationError> {
  const directory = directoryNameOf(candidateId)
  if (directory.kind === 'failure') return directory
  const conflicting = project.packages
    .toArray()
    .filter(({ id, source }) => id !== currentId && PackageSource.isPersistedInProjectDirectory(source))
    .find(({ id }) => Result.valueOrUndefined(packageDirectoryNameOf(id)) === directory.value)
  if (conflicting === undefined) return directory
  const context = { directory: directory.value, conflictingId: conflicting.id }
  return Result.failure(ApplicationErrorMapping.typedValidation('packageId', 'packageDirectoryName.collision', context))
}
