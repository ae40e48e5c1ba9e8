/*
 * Reads from the command line and the environment which project and region to connect to, and
 * gathers what a later sign-in may draw on. It reads no credentials itself and passes on only the
 * places where they may be found. Secrets on the command line are refused before anything else is
 * checked; after that the first missing or malformed value ends the reading with a usage failure.
 */
import { join } from 'node:path'
import type { CliOptionSpec, OptionSection, ParsedOptions } from '#cli/frame/cli-command.ts'
import { CliFailure } from '#cli/frame/cli-result.ts'
import { isBackendRegion } from '#core/contract/backend.ts'
import { Result } from '#core/values/result.ts'
import { openAppDataFolder } from '#host/app-data/app-data-folder.ts'

type Environment = Readonly<Record<string, string | undefined>>

/** Where a command connects to, and what it may take the sign-in from. */
export type ConnectionOptions = {
  readonly projectName: string
  readonly region: string
  readonly credentialsFileOption?: string
  readonly environment: Environment
  /** Somebody can be asked at the terminal. */
  readonly interactive: boolean
  readonly savedCredentialsFile: string
}

/**
 * `satisfies` checks the shape but keeps the exact type, so `refused` is known to be present where
 * it is searched below.
 */
export const CONNECTION_OPTION_SPEC = {
  valued: ['project', 'region', 'credentials-file'],
  refused: ['password', 'otp'],
} satisfies CliOptionSpec

export const CONNECTION_OPTIONS: OptionSection = {
  title: 'Options of every command that talks to KVX',
  lines: [
    '--project <name>           the KVX project (or KVX_PROJECT)',
    '--region <name>            its region (or KVX_REGION)',
    '--credentials-file <path>  a JSON file with "email", "password" and, where needed, "otp";',
    '                           else KVX_EMAIL, KVX_PASSWORD and KVX_OTP, the saved sign-in, or a prompt',
  ],
}

export function readConnectionOptions(
  parsed: Pick<ParsedOptions, 'options'>,
  environment: Environment = process.env,
  interactive: boolean = process.stdin.isTTY === true,
  savedCredentialsFile: string = join(openAppDataFolder(), 'credentials.json'),
): Result<ConnectionOptions, CliFailure> {
  // Comes first, so a command line with `--password` gets this answer even when the project is
  // missing too.
  const secret = secretOnCommandLine(parsed)
  if (secret !== undefined) return Result.failure(secret)
  const { options } = parsed

  // An option that was given empty, as by an unset variable of a script, must not lead to another project.
  const projectName = options.get('project') ?? environment.KVX_PROJECT
  // `??` falls back only when the option is absent. With KVX_PROJECT set to harbour, an empty
  // `--project` still ends here and does not connect to harbour.
  if (!projectName) return missing('project', 'No KVX project is given: pass --project, or set KVX_PROJECT')
  const region = options.get('region') ?? environment.KVX_REGION
  if (!region) return missing('region', 'No region of the KVX project is given: pass --region, or set KVX_REGION')
  if (!isBackendRegion(region)) {
    // Quoting the value as JSON makes stray spaces and line breaks in it visible.
    const message = `${JSON.stringify(region)} is not a region: its name has small letters, digits and hyphens only`
    return Result.failure(CliFailure.usage('CLI_REGION_INVALID', message))
  }

  const credentialsFileOption = options.get('credentials-file')
  // Leaving the option out is fine, as the sign-in has other sources; giving it empty is an error
  // and not a silent change to one of those.
  if (credentialsFileOption === '') return missing('credentials-file', '--credentials-file names no file')
  return Result.success({
    projectName,
    region,
    credentialsFileOption,
    environment,
    interactive,
    savedCredentialsFile,
  })
}

const missing = (option: string, message: string) =>
  Result.failure(CliFailure.usage('CLI_OPTION_REQUIRED', message, option))

/** Refusal of an option that would give away a secret. */
export function secretOnCommandLine({ options }: Pick<ParsedOptions, 'options'>): CliFailure | undefined {
  // Relies on refused options being parsed with their values like any other. If both are given,
  // `password` is named, as it comes first in the spec.
  const option = CONNECTION_OPTION_SPEC.refused.find((name) => options.has(name))
  if (option === undefined) return undefined
  // The message names the option but never repeats its value. The variable is derived from the
  // name, so `otp` gives KVX_OTP; another refused option would need a variable that follows this
  // pattern.
  const message =
    `--${option} is not taken, because other users can read command lines and shells keep them. Set ` +
    `KVX_${option.toUpperCase()}, name a file with --credentials-file, or run the command in a terminal, where it asks`
  return CliFailure.usage('CLI_SECRET_ON_COMMAND_LINE', message)
}
