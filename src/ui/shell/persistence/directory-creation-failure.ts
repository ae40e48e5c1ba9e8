import {
  DIRECTORY_NAME_REFUSALS,
  type DirectoryNameRefusal,
  type HostFileFailureKind,
  isHostFileFailureKind,
} from '#core/contract/failure-kinds.ts'
import type { DirectoryCapability } from '#core/contract/project-channels.ts'
import type { ProjectAdapterCode } from '#core/messages/project-adapter.ts'
import type { TextKey } from '#core/messages/text-key.ts'
import { DisplayError, type LabelParam, type PlainDisplayError } from '#core/values/errors/display-error.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { Result } from '#core/values/result.ts'
import { hostContractBroken } from '#ui/shell/host-reply.ts'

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
  error: unknown,
  name: string,
  parent: string,
  platform: string,
): PlainDisplayError {
  if (!isPlainObject(error) || typeof error.message !== 'string') return hostContractBroken('the creation failure')
  const { message, failureKind, cause } = error
  const params = { name, parent }
  const refused = (code: ProjectAdapterCode) => DisplayError.adapter(code, message, { params })
  switch (error.code) {
    case 'DIRECTORY_INVALID_NAME': {
      const reason = DIRECTORY_NAME_REFUSALS.find((known) => known === error.reason)
      return reason === undefined
        ? hostContractBroken('the reason of a refused name', error.reason)
        : refused(DIRECTORY_NAME_REFUSAL_CODES[reason])
    }
    case 'DIRECTORY_ALREADY_EXISTS':
      return refused(error.existingProject === true ? 'DIRECTORY_HOLDS_PROJECT' : 'DIRECTORY_ALREADY_EXISTS')
    case 'DIRECTORY_PERMISSION_DENIED':
      return refused('DIRECTORY_PERMISSION_DENIED')
    case 'DIRECTORY_CREATE_FAILED': {
      if (!isHostFileFailureKind(failureKind)) return hostContractBroken('the file failure kind', failureKind)
      if (typeof cause !== 'string') return hostContractBroken('the cause of the creation failure')
      const check = directoryFailureCheck(failureKind, platform)
      const code: ProjectAdapterCode = 'DIRECTORY_CREATE_FAILED'
      return DisplayError.adapter(code, message, { params: { ...params, cause }, labelParams: { check } })
    }
    default:
      return hostContractBroken('the creation failure code', error.code)
  }
}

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
  reply: unknown,
  name: string,
  parent: string,
): Result<DirectoryCapability, PlainDisplayError> {
  if (!isPlainObject(reply)) return Result.failure(hostContractBroken('the creation result'))
  if (reply.kind === 'failure') {
    return Result.failure(directoryCreationFailure(reply.error, name, parent, navigator.platform))
  }
  if (reply.kind !== 'success') return Result.failure(hostContractBroken('the creation result kind', reply.kind))
  return isDirectoryCapability(reply.project)
    ? Result.success(reply.project)
    : Result.failure(hostContractBroken('the created folder'))
}

export const isDirectoryCapability = (value: unknown): value is DirectoryCapability =>
  isPlainObject(value) &&
  typeof value.capabilityId === 'string' &&
  typeof value.path === 'string' &&
  typeof value.name === 'string'
