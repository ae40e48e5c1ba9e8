import type { TextKey } from '#core/messages/text-key.ts'
import { type Failure, Result, type Success } from '#core/values/result.ts'

/** A finding that accompanies a result without deciding it. */
export type Diagnostic = {
  readonly code: string
  readonly severity: 'error' | 'warning' | 'info'
  readonly message: string
  readonly messageKey?: TextKey
  readonly metadata?: Readonly<Record<string, string>>
}

type Diagnosed = { readonly diagnostics: readonly Diagnostic[] }

/** An outcome with what was found on the way to it. */
export type DiagnosticResult<T, E> = Result<Diagnosed & { readonly data: T }, Diagnosed & { readonly error: E }>

export const DiagnosticResult = {
  success: <T>(data: T, diagnostics: readonly Diagnostic[] = []): Success<Diagnosed & { readonly data: T }> =>
    Result.success({ data, diagnostics }),

  failure: <E>(error: E, diagnostics: readonly Diagnostic[] = []): Failure<Diagnosed & { readonly error: E }> =>
    Result.failure({ error, diagnostics }),

  warning: (code: string, message: string): Diagnostic => ({ code, message, severity: 'warning' }),

  /** What was found before comes first. */
  withEarlier<T, E>(result: DiagnosticResult<T, E>, earlier: readonly Diagnostic[]): DiagnosticResult<T, E> {
    if (earlier.length === 0) return result
    return result.kind === 'success'
      ? DiagnosticResult.success(result.value.data, [...earlier, ...result.value.diagnostics])
      : DiagnosticResult.failure(result.error.error, [...earlier, ...result.error.diagnostics])
  },
}
