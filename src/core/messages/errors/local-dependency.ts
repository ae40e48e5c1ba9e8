/*
 * Words the validation errors about packages in other folders, and returns undefined for other
 * codes so that the caller can word them in another way.
 */
import { LOCAL_DEPENDENCY_SELECTION_CODES, type LocalDependencySelectionCode } from '#core/contract/failure-kinds.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'

export type LocalDependencyCode = 'localDependencyAuthorizationRequired' | LocalDependencySelectionCode

/** Why packages in other folders kept a project from being opened or saved; nothing for other errors. */
export function localDependencyErrorParts(
  t: Translate,
  { code, context }: TypedValidationError,
): { readonly headline: string; readonly details: readonly string[] } | undefined {
  if (code === 'localDependencyAuthorizationRequired') return { headline: t(`validation:${code}`), details: [] }
  // Unlike includes, find returns the code with its narrow type, which the text key below is built
  // from.
  const refusal = LOCAL_DEPENDENCY_SELECTION_CODES.find((known) => known === code)
  if (refusal === undefined) return undefined
  // The selection codes share this headline; what sets them apart is the detail.
  return {
    headline: t('validation:projectSave.localDependencyRefused'),
    details: [t(`dialogs:localDependency.refusal.${refusal}`, context)],
  }
}
