import type { GridCommandDiagnostic } from '#core/editing/grid/grid-payload.ts'
import type { ErrorWording } from '#core/messages/errors/error-wording.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { DisplayError, type ROW_EDIT_CODES } from '#core/values/errors/display-error.ts'

type LeftOut = {
  readonly code: (typeof ROW_EDIT_CODES)['partialInsert' | 'partialClear' | 'partialPaste']
  readonly diagnostics: readonly GridCommandDiagnostic[]
  /** Of cells that were left out before the command, in words; one for each. */
  readonly plannedReasons: readonly string[]
}

/** How much of an edit was left out, and why, each reason once. */
export function partialEditError(
  { code, diagnostics, plannedReasons }: LeftOut,
  wordError: ErrorWording['errorAlert'],
): DisplayError {
  const refused = diagnostics.flatMap((diagnostic) => (diagnostic.kind === 'row' ? [0] : diagnostic.originalIndices))
  const count = refused.length + plannedReasons.length
  const { items } = wordError({ kind: 'allRefused', scope: 'step', single: count === 1, diagnostics })
  const reasons = new Set([...items, ...plannedReasons])
  return DisplayError.withDiagnostics(
    DisplayError.adapter(code, `${count} rows or cells were left out`, { params: { count } }),
    Array.from(reasons, (message): Diagnostic => ({ code: 'masterData.editRefused', severity: 'error', message })),
  )
}
