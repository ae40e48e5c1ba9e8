import type { RemotePackageSettings } from '#host/packages/remote-package-access.ts'
import type { CliOutcome } from './cli-result.ts'

/** Names of a command's options, without the dashes. */
export type CliOptionSpec = {
  /** Take one value; the last one given wins. */
  readonly valued?: readonly string[]
  /** Read like valued options, but never offered: the command says why it does not take them. */
  readonly refused?: readonly string[]
  /** Take one value each time they are given. */
  readonly repeated?: readonly string[]
  readonly boolean?: readonly string[]
}

export type ParsedOptions = {
  readonly positional: readonly string[]
  readonly options: ReadonlyMap<string, string>
  readonly repeatedOptions: ReadonlyMap<string, readonly string[]>
  readonly flags: ReadonlySet<string>
}

export type CliCommand = {
  readonly spec: CliOptionSpec
  /** Lines that the usage text prints under the command's words. */
  readonly help: readonly string[]
  /** Options that other commands take as well; a usage text describes each section once. */
  readonly sharedOptions?: readonly OptionSection[]
  run(parsed: ParsedOptions, host: CliHost): Promise<CliOutcome>
}

export type OptionSection = {
  readonly title: string
  readonly lines: readonly string[]
}

/** Commands by their words, in the order of the usage text. */
export type CliCommandGroup = Readonly<Record<string, CliCommand>>

/** What the program lends to every command. */
export type CliHost = {
  /**
   * Runs work whose signal fires when somebody interrupts the program. A second interruption ends it at once. The work
   * waits for whatever must not be cut off: the process does not, once the command has reported.
   */
  interruptible<T>(work: (signal: AbortSignal) => Promise<T>): Promise<T>
  /** The folder of the program, which holds all that ships with it. */
  readonly applicationRoot: string
  /** The catalog that ships with the program. */
  readonly defaultCatalogsDir: string
  /** What to do when that catalog cannot be read. */
  readonly defaultCatalogsRemedy: string
  /** How packages are fetched where it differs from the program's own way. */
  readonly remotePackages?: RemotePackageSettings
}

export type CliProgram = {
  readonly name: string
  readonly version: string
  /** A later command takes the place of an earlier one with the same words. */
  readonly groups: readonly CliCommandGroup[]
  readonly host: CliHost
  /** Rejects with an exception that nobody caught, which ends the command under way. */
  readonly crash?: Promise<never>
}

/** Where a run writes. Each text becomes one or more whole lines. */
export type CliIo = {
  out(text: string): void
  err(text: string): void
  /** A person reads `out` at a terminal, and no script. */
  readonly isTerminal?: boolean
}
