import { RESTORE_FAILURE_IPC_KEYS, RESTORE_PACKAGE_IPC_KEYS } from '#core/contract/failure-kinds.ts'
import type { LoadFailure, MessageTexts } from '#core/contract/project-channels.ts'
import { ApplicationError, RestoreFailure } from '#core/values/errors/application-error.ts'
import { ApplicationErrorMapping } from '#core/values/errors/application-error-mapping.ts'
import type { PlainDisplayError } from '#core/values/errors/display-error.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'

/** One error for all damaged files of a project. */
export function restoreFailedFromIpc(message: string, failures: readonly LoadFailure[]): ApplicationError {
  const restores = failures.flatMap(({ restore, file }) =>
    restore === undefined ? [] : [fromRestoreFailureIpc(restore, file)],
  )
  const valid = restores.filter((restore) => restore !== undefined)
  if (valid.length < restores.length) return ApplicationError.serializationError(message)
  const named = new Set(valid.map(({ file }) => file))
  const others = failures.filter(({ restore }) => restore === undefined)
  const files = [...new Set(others.flatMap(({ file }) => file ?? []))].filter((file) => !named.has(file))
  const unnamed = others.filter(({ file }) => file === undefined).length
  const unchained = files.length + unnamed > 0 ? { unchained: { files, unnamed } } : {}
  const [first, ...more] = valid
  if (first !== undefined) return ApplicationError.restoreFailed({ restores: [first, ...more], ...unchained })
  return files.length > 0 ? ApplicationError.restoreFailed(unchained) : ApplicationError.serializationError(message)
}

/** Nothing for a failure that is not as agreed. */
function fromRestoreFailureIpc(restore: unknown, file: string | undefined): RestoreFailure | undefined {
  if (!isPlainObject(restore) || !hasOnly(restore, RESTORE_FAILURE_IPC_KEYS)) return undefined
  const failure = file === undefined ? restore : { ...restore, file }
  if (!RestoreFailure.is(failure)) return undefined
  const { package: owner } = failure
  if (owner === undefined) return failure
  const isNamed =
    hasOnly(owner, RESTORE_PACKAGE_IPC_KEYS) &&
    PackageId.create(owner.packageId).kind === 'success' &&
    PackageName.create(owner.packageName).kind === 'success'
  return isNamed ? failure : undefined
}

const hasOnly = (value: object, keys: readonly string[]): boolean =>
  Object.keys(value).every((key) => keys.includes(key))

/** When the package cache fetched each remote package. */
export function restoreFetchedAtByPackageId(
  fetchedAtById: MessageTexts,
): Result<ReadonlyMap<PackageId, string>, PlainDisplayError> {
  const times = new Map<PackageId, string>()
  for (const [key, fetchedAt] of Object.entries(fetchedAtById)) {
    const id = PackageId.create(key)
    if (id.kind === 'failure') return Result.failure(ApplicationErrorMapping.fromCore(id.error))
    times.set(id.value, fetchedAt)
  }
  return Result.success(times)
}
