import { CliFailure } from '#cli/frame/cli-result.ts'

/** Why a build is refused, and how it goes on. */
export type LedgerMismatch = {
  readonly problems: readonly string[]
  /** Told after the problems. */
  readonly hint?: string | undefined
  /** What to change in the ledger by hand. */
  readonly steps: readonly string[]
  /** The next build has something to record. */
  readonly hasNewEntries: boolean
}

/** A renamed type can have thousands of rows, and one step serves them all. */
const MOST_LINES = 20

/** What to do comes last, where a terminal shows it. */
export function mismatchFailure(
  { ledgerPath, entryPath }: { readonly ledgerPath: string; readonly entryPath: string },
  { problems, hint, steps, hasNewEntries }: LedgerMismatch,
): CliFailure {
  const more = problems.length - MOST_LINES
  const build = `run dsl build again${hasNewEntries ? ' with --write-ledger' : ''}`
  const message = [
    `${ledgerPath} does not match the package ${entryPath} builds:`,
    ...problems.slice(0, MOST_LINES).map((line) => `  ${line}`),
    ...(more > 0 ? [`  and ${more} more, which --json lists`] : []),
    ...(hint === undefined ? [] : [hint]),
    ...(steps.length > 0 ? ['', `What to do now, in ${ledgerPath}:`, ...steps, `Then ${build}.`] : []),
    ...(steps.length === 0 && hasNewEntries ? ['', `What to do now: ${build}.`] : []),
  ]
  return CliFailure.operation('CLI_DSL_LEDGER_MISMATCH', message.join('\n'), problems)
}
