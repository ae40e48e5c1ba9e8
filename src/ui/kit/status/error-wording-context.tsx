import { createContext, type ReactNode, useContext } from 'react'
import type { ErrorWording } from '#core/messages/errors/error-wording.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { Result } from '#core/values/result.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

type WordError = ErrorWording['errorAlert']

/** A text for later. Whoever draws it words it, so that it follows a change of the language. */
export type LateText = (t: Translate, words: ErrorWording) => string

const ErrorWordingContext = createContext<ErrorWording | undefined>(undefined)

/** Gives the widgets the current words; stands once around the application and its toaster. */
export function ErrorWordingProvider({ words, children }: { words: ErrorWording; children: ReactNode }) {
  return <ErrorWordingContext value={words}>{children}</ErrorWordingContext>
}

export const useWords = (): ErrorWording =>
  useContext(ErrorWordingContext) ??
  invariantViolation('Invariant violation: no ErrorWordingProvider stands around the widget that shows a text')

/** Why something was refused, for the field or button that has asked for it. */
export const refusalOf = (outcome: Result<unknown, DisplayError>): LateText | undefined =>
  outcome.kind === 'failure' ? lateError(outcome.error) : undefined

export const lateError =
  (error: DisplayError): LateText =>
  (_, { errorLine }) =>
    errorLine(error)

/** Says a text now. */
export function useLateText(): (text: LateText) => string {
  const t = useTranslate()
  const words = useWords()
  return (text) => text(t, words)
}

export const useWordError = (): WordError => useWords().errorAlert
