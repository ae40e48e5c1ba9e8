import { createContext, type ReactNode, useContext } from 'react'
import type { ErrorWording } from '#core/messages/errors/error-wording.ts'
import { invariantViolation } from '#core/values/invariant.ts'

export type WordError = ErrorWording['errorAlert']

const ErrorWordingContext = createContext<WordError>(() =>
  invariantViolation('Invariant violation: no ErrorWordingProvider stands around the widget that shows an error'),
)

/** Gives the widgets the current wording of errors; stands once around the application and its toaster. */
export function ErrorWordingProvider({ wordError, children }: { wordError: WordError; children: ReactNode }) {
  return <ErrorWordingContext value={wordError}>{children}</ErrorWordingContext>
}

export const useWordError = (): WordError => useContext(ErrorWordingContext)
