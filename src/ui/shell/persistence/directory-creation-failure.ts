import type { DirectoryNameRefusal, HostFileFailureKind } from '#core/contract/failure-kinds.ts'
import type {
  CreateDirectoryReply,
  DirectoryCapability,
  DirectoryCreationError,
} from '#core/contract/project-channels.ts'
import type { ProjectAdapterCode } from '#core/messages/errors/project-adapter.ts'
import type { TextKey } from '#core/messages/text-key.ts'
import {
  type AdapterErrorOptions,
  DisplayError,
  type LabelParam,
  type PlainDisplayError,
} from '#core/values/errors/display-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'

const DIRECTORY_NAME_REFUSAL_CODES: Readonly<Record<DirectoryNameRefusal, ProjectAdapterCode>> = {
  empty: 'DIRECTORY_NAME_EMPTY',
  outsideParent: 'DIRECTORY_NAME_OUTSIDE_PARENT',
  parentReference: 'DIRECTORY_NAME_PARENT_REFERENCE',
  pathSeparator: 'DIRECTORY_NAME_PATH_SEPARATOR',
  reservedCharacters: 'DIRECTORY_NAME_RESERVED_CHARACTERS',
  reservedName: 'DIRECTORY_NAME_RESERVED',
  trailingDotOrSpace: 'DIRECTORY_NAME_TRAILING_DOT_OR_SPACE',
}

/** `parent` is the path in which the folder was to stand; `platform` as the browser names it. */
export function directoryCreationFailure(
  error: DirectoryCreationError,
  name: string,
  parent: string,
  platform: string,
): PlainDisplayError {
  const { code, message } = error
  const params = { name, parent }
  switch (code) {
    case 'DIRECTORY_INVALID_NAME':
      return adapterError(DIRECTORY_NAME_REFUSAL_CODES[error.reason], message, { params })
    case 'DIRECTORY_ALREADY_EXISTS':
      return adapterError(error.existingProject ? 'DIRECTORY_HOLDS_PROJECT' : code, message, { params })
    case 'DIRECTORY_PERMISSION_DENIED':
      return adapterError(code, message, { params })
    case 'DIRECTORY_CREATE_FAILED': {
      const check = directoryFailureCheck(error.failureKind, platform)
      return adapterError(code, message, { params: { ...params, cause: error.cause }, labelParams: { check } })
    }
    default:
      return assertNever(error)
  }
}

const adapterError = (code: ProjectAdapterCode, message: string, options: AdapterErrorOptions) =>
  DisplayError.adapter(code, message, options)

const CHECKS: Readonly<Record<HostFileFailureKind, TextKey>> = {
  accessDenied: 'validation:fileFailure.accessDenied',
  diskFull: 'validation:fileFailure.diskFull',
  inUse: 'validation:fileFailure.inUse',
  missing: 'validation:adapters.project.directoryCheck.missing',
  nameTooLong: 'validation:fileFailure.nameTooLong',
  other: 'validation:adapters.project.directoryCheck.other',
  readOnly: 'validation:adapters.project.directoryCheck.readOnly',
  tooManyOpenFiles: 'validation:fileFailure.tooManyOpenFiles',
}

/** What to do about it. Windows says of folders that it protects that they are missing. */
function directoryFailureCheck(failureKind: HostFileFailureKind, platform: string): LabelParam {
  const isProtectable = failureKind === 'missing' && platform.startsWith('Win')
  const messageKey = isProtectable ? 'validation:adapters.project.directoryCheck.missingOnWindows' : CHECKS[failureKind]
  return { kind: 'message', messageKey }
}

export function readCreateDirectoryReply(
  reply: CreateDirectoryReply,
  name: string,
  parent: string,
): Result<DirectoryCapability, PlainDisplayError> {
  switch (reply.kind) {
    case 'success':
      return Result.success(reply.project)
    case 'failure':
      return Result.failure(directoryCreationFailure(reply.error, name, parent, navigator.platform))
    default:
      return assertNever(reply)
  }
}
