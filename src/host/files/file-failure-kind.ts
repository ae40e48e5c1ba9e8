import type { HostFileFailureKind } from '#core/contract/failure-kinds.ts'
import { translateEnglish } from '#core/messages/english.ts'
import { errorCode } from './error-code.ts'
import { isHeldOnWindows } from './patiently.ts'

const KIND_OF_CODE: Readonly<Record<string, HostFileFailureKind>> = {
  EACCES: 'accessDenied',
  EPERM: 'accessDenied',
  EROFS: 'readOnly',
  ENOSPC: 'diskFull',
  EDQUOT: 'diskFull',
  ENAMETOOLONG: 'nameTooLong',
  ENOENT: 'missing',
  ENOTDIR: 'missing',
  EBUSY: 'inUse',
  ETXTBSY: 'inUse',
  EMFILE: 'tooManyOpenFiles',
  ENFILE: 'tooManyOpenFiles',
}

/** What a refusal of the file system means to the user. */
export const fileFailureKindOf = (error: unknown): HostFileFailureKind =>
  KIND_OF_CODE[errorCode(error) ?? ''] ?? 'other'

/** The same for something that cannot be moved, though new files could be written beside it. */
export const moveFailureKindOf = (error: unknown): HostFileFailureKind =>
  isHeldOnWindows(error) ? 'inUse' : fileFailureKindOf(error)

/** What has failed, and what can be done about it where the cause is known. English. */
export const withFileRemedy = (text: string, kind: HostFileFailureKind): string =>
  kind === 'other' ? text : `${text.replace(/\.?$/, '.')} ${translateEnglish(`validation:fileFailure.${kind}`)}`

/** Nothing where somebody has removed meanwhile what the step is about. */
export function unlessGone<T>(step: () => T): T | undefined {
  try {
    return step()
  } catch (error) {
    if (fileFailureKindOf(error) === 'missing') return undefined
    throw error
  }
}
