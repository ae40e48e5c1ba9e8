import type { HostFileFailureKind } from '#core/contract/failure-kinds.ts'
import { translateEnglish } from '#core/messages/english.ts'
import { errorCode } from './error-code.ts'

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

/** What has failed, and what can be done about the cause where that is known. English. */
export function withFileRemedy(text: string, cause: unknown): string {
  const kind = fileFailureKindOf(cause)
  return kind === 'other' ? text : `${text.replace(/\.?$/, '.')} ${translateEnglish(`validation:fileFailure.${kind}`)}`
}

/** Nothing where somebody has removed meanwhile what the step is about. */
export function unlessGone<T>(step: () => T): T | undefined {
  try {
    return step()
  } catch (error) {
    if (fileFailureKindOf(error) === 'missing') return undefined
    throw error
  }
}
