import type { ApplicationError, MessageContext } from './application-error.ts'
import type { Diagnostic } from './diagnostic-result.ts'

/** An error as the window shows it. */
export type DisplayError = ApplicationError | AdapterError | DiagnosedError

/** A failure outside the domain core, worded by its code. */
export type AdapterError = {
  readonly kind: 'adapterError'
  readonly code: string
  /** English, for the console and where no text exists for the code. */
  readonly message: string
  readonly params?: MessageContext
  readonly labelParams?: MessageContext
  readonly details?: readonly unknown[] | Readonly<Record<string, unknown>>
  readonly cause?: ApplicationError
}

/** An error with the diagnostics that were gathered on the way to it. */
export type DiagnosedError = {
  readonly kind: 'diagnosedError'
  readonly error: ApplicationError | AdapterError
  readonly diagnostics: readonly Diagnostic[]
}
