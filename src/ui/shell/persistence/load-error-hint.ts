import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import type { Translate } from '#core/messages/translator.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { damagedFiles } from './damaged-files.ts'

/** What to do about a project that did not open, as a further line under the error; empty when that says it itself. */
export function resolveLoadErrorHint(error: DisplayError, t: Translate): string {
  const cause = DisplayError.applicationError(error)
  const wording = errorWordingIn({ translations: t })
  switch (cause?.kind) {
    case 'serializationError':
      return `\n${t('pages:hooks.project.conversionHint', { count: 0 })}`
    case 'restoreFailed':
      // The problems of other files say what to do.
      return cause.restores === undefined
        ? ''
        : `\n${t('pages:hooks.project.conversionHint', { count: damagedFiles(error, t, wording).length })}`
    case 'validationError':
      return cause.code === 'localDependencyAuthorizationRequired'
        ? `\n${t('pages:hooks.project.localDependencyAuthorizationHint')}`
        : ''
    case 'hostRefusal':
      return cause.host === 'projectDisk' ? `\n${wording.errorLine(error)}` : ''
    default:
      return ''
  }
}
