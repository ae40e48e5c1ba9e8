import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { Result } from '#core/values/result.ts'

export type CliDiagnostic = {
  readonly severity: 'error' | 'warning' | 'info'
  readonly message: string
  /** For programs: all rows that a line is about, of which its text names the first. */
  readonly rows?: readonly string[]
}

/** What a command says of findings that it was given. */
export const cliDiagnostics = (diagnostics: readonly Diagnostic[]): readonly CliDiagnostic[] =>
  diagnostics.map(({ severity, message }) => ({ severity, message }))

/** What a command that succeeded has to say. */
type CliResult = EarlyDiagnostics & {
  /** For programs. */
  readonly data: StaticValue
  readonly diagnostics: readonly CliDiagnostic[]
  /** The same for people. */
  readonly lines: readonly string[]
  /** The lines are values that scripts take over as they are, control characters included. Terminals show these. */
  readonly verbatim?: boolean
}

type EarlyDiagnostics = {
  /** People have read the diagnostics before the command went on; only documents repeat them. */
  readonly areDiagnosticsWritten?: boolean
}

/** Why a command did not do what it was asked to; the message also says what to change. */
export type CliFailure = EarlyDiagnostics & {
  /** usage: the command line, or a file or value that it names, must change before the command can run. */
  readonly kind: 'usage' | 'operation'
  readonly code: string
  readonly message: string
  readonly detail?: StaticValue
  readonly diagnostics?: readonly CliDiagnostic[]
}

export type CliOutcome = Result<CliResult, CliFailure>

export const CliFailure = {
  usage: (code: string, message: string, detail?: StaticValue): CliFailure => ({
    kind: 'usage',
    code,
    message,
    detail,
  }),

  operation: (code: string, message: string, detail?: StaticValue): CliFailure => ({
    kind: 'operation',
    code,
    message,
    detail,
  }),

  exitStatus: ({ kind }: CliFailure): number => (kind === 'usage' ? 2 : 1),
}
