import { visibleText } from '#core/values/names/visible-text.ts'
import type { CliIo } from './cli-command.ts'
import { type CliDiagnostic, CliFailure, type CliOutcome } from './cli-result.ts'
import { entryText } from './terminal-text.ts'

/** Writes how a run ended, as text or as one JSON document, and gives the exit status for it. */
export function reportOutcome(outcome: CliOutcome, inJson: boolean, io: CliIo): number {
  if (outcome.kind === 'failure') return reportFailure(outcome.error, inJson, io)
  const { data, diagnostics, areDiagnosticsWritten, lines, verbatim = false } = outcome.value
  if (inJson) {
    io.out(JSON.stringify({ ok: true, data, diagnostics }))
  } else {
    for (const line of lines) io.out(verbatim && io.isTerminal !== true ? line : visibleText(entryText(line)))
    if (!areDiagnosticsWritten) writeDiagnostics(diagnostics, io.err)
  }
  return 0
}

export function reportFailure(failure: CliFailure, inJson: boolean, io: CliIo): number {
  const { code, message, detail, diagnostics = [], areDiagnosticsWritten } = failure
  if (inJson) {
    io.out(JSON.stringify({ ok: false, error: { code, message, detail }, diagnostics }))
  } else {
    if (!areDiagnosticsWritten) writeDiagnostics(diagnostics, io.err)
    io.err(visibleText(message))
  }
  return CliFailure.exitStatus(failure)
}

export function writeDiagnostics(diagnostics: readonly CliDiagnostic[], write: (line: string) => void): void {
  for (const { severity, message } of diagnostics) write(visibleText(entryText(`[${severity}] ${message}`)))
}
