import type { CliIo } from './cli-command.ts'
import { type CliDiagnostic, CliFailure, type CliOutcome } from './cli-result.ts'
import { entryText, visibleText } from './terminal-text.ts'

/** Writes how a run ended, as text or as one JSON document, and gives the exit status for it. */
export function reportOutcome(outcome: CliOutcome, inJson: boolean, io: CliIo): number {
  if (outcome.kind === 'failure') return reportFailure(outcome.error, inJson, io)
  const { data, diagnostics, lines, verbatim = false } = outcome.value
  if (inJson) {
    io.out(JSON.stringify({ ok: true, data, diagnostics }))
  } else {
    for (const line of lines) io.out(verbatim ? line : visibleText(entryText(line)))
    writeDiagnostics(diagnostics, io)
  }
  return 0
}

export function reportFailure(failure: CliFailure, inJson: boolean, io: CliIo): number {
  const { code, message, detail, diagnostics = [] } = failure
  if (inJson) {
    io.out(JSON.stringify({ ok: false, error: { code, message, detail }, diagnostics }))
  } else {
    writeDiagnostics(diagnostics, io)
    io.err(visibleText(message))
  }
  return CliFailure.exitStatus(failure)
}

function writeDiagnostics(diagnostics: readonly CliDiagnostic[], io: CliIo): void {
  for (const { severity, message } of diagnostics) io.err(visibleText(entryText(`[${severity}] ${message}`)))
}
