/*
 * Decides which sign-in a command uses, reads it, and returns it together with its source. The
 * choice looks only at the options and at whether the saved file exists; the reading then goes to
 * the file reader, the environment or the prompt. Once a source is chosen there is no way back to
 * a later one, so a file that cannot be read is a failure and not a reason to ask. Trouble comes
 * back as a failed result, errors thrown by the prompt included.
 */
import { existsSync } from 'node:fs'
import { CliFailure } from '#cli/frame/cli-result.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import type { ConnectionOptions } from './connection-options.ts'
import type { CredentialFile, CredentialSource } from './credential-remedies.ts'
import { askAtTerminal } from './terminal-prompt.ts'

export type Credentials = {
  readonly email: string
  readonly password: string
  /** One-time code. */
  readonly otp?: string
}

/**
 * The source stays with the credentials so that a refused sign-in can be answered with advice that
 * fits where they came from.
 */
export type GivenCredentials = { readonly credentials: Credentials; readonly source: CredentialSource }

export type CredentialPrompt = {
  /** The line that the user types; without echo it is not shown. */
  readLine(question: string, echo: boolean): Promise<string>
}

/**
 * Passed in as a pair, so that a caller can replace the terminal or the file access.
 */
type CredentialReaders = {
  readFile(source: CredentialFile): Promise<Result<Credentials, CliFailure>>
  readonly prompt: CredentialPrompt
}

/** Files and the terminal. The signal takes back a question that is open. */
export const ownReaders = (signal?: AbortSignal): CredentialReaders => ({
  // Imported on demand, so the file reader and its schema library load only when a file is the
  // source.
  readFile: async (source) => (await import('./credentials-file.ts')).readCredentialsFile(source),
  prompt: { readLine: (question, echo) => askAtTerminal(question, echo, { signal }) },
})

export async function readCredentials(
  options: ConnectionOptions,
  readers: CredentialReaders = ownReaders(),
): Promise<Result<GivenCredentials, CliFailure>> {
  const source = chooseCredentialSource(options)
  if (source === undefined) {
    const message =
      'No KVX sign-in is given. Set KVX_EMAIL and KVX_PASSWORD, name a file with --credentials-file, or run the ' +
      'command in a terminal, where it asks'
    return Result.failure(CliFailure.usage('CLI_CREDENTIALS_REQUIRED', message))
  }
  const credentials = await readFrom(source, options, readers)
  return Result.map(credentials, (value) => ({ credentials: value, source }))
}

/** The first that is there. */
function chooseCredentialSource(options: ConnectionOptions): CredentialSource | undefined {
  const { credentialsFileOption, environment, savedCredentialsFile, interactive } = options
  // Taken without a look at the disk: if the file named by the user is missing, reading it fails,
  // and no other source steps in unnoticed.
  if (credentialsFileOption !== undefined) return { kind: 'file', filePath: credentialsFileOption }
  // One of the two is enough. With only KVX_PASSWORD set, the email becomes an empty text instead
  // of the saved sign-in being used. A variable set to an empty text counts as absent.
  if (environment.KVX_EMAIL || environment.KVX_PASSWORD) return { kind: 'environment' }
  if (existsSync(savedCredentialsFile)) return { kind: 'saved', filePath: savedCredentialsFile }
  return interactive ? { kind: 'prompt' } : undefined
}

async function readFrom(
  source: CredentialSource,
  { environment }: ConnectionOptions,
  { readFile, prompt }: CredentialReaders,
): Promise<Result<Credentials, CliFailure>> {
  switch (source.kind) {
    case 'file':
    case 'saved':
      return readFile(source)
    case 'environment': {
      const { KVX_EMAIL = '', KVX_PASSWORD = '', KVX_OTP } = environment
      // An empty KVX_OTP becomes undefined, so that it is not taken for a code.
      return Result.success({ email: KVX_EMAIL, password: KVX_PASSWORD, otp: KVX_OTP || undefined })
    }
    case 'prompt':
      return answered(() => promptCredentials(prompt))
    default:
      return assertNever(source)
  }
}

/** Asks for everything that a sign-in needs. */
export async function promptCredentials(prompt: CredentialPrompt): Promise<Result<Credentials, CliFailure>> {
  // Blanks around an email are dropped, while the password below is kept exactly as typed, since
  // blanks can be part of it.
  const email = (await prompt.readLine('KVX email: ', true)).trim()
  if (email === '') return incomplete('An email is required')
  const password = await prompt.readLine('KVX password: ', false)
  if (password === '') return incomplete('A password is required')
  return Result.success({ email, password, otp: await readOneTimeCode(prompt) })
}

/** Asks for what a saved sign-in cannot hold. */
export function promptOneTimeCode(prompt: CredentialPrompt): Promise<Result<string | undefined, CliFailure>> {
  return answered(async () => Result.success(await readOneTimeCode(prompt)))
}

async function readOneTimeCode(prompt: CredentialPrompt): Promise<string | undefined> {
  // A blank answer gives undefined, which means that the account asks for no code.
  return (await prompt.readLine('KVX one-time code (blank if none): ', true)).trim() || undefined
}

/**
 * Turns an error thrown while asking, such as a question closed with Ctrl+C, into a failed result.
 * Refusals that the questions return themselves pass through unchanged.
 */
async function answered<T>(ask: () => Promise<Result<T, CliFailure>>): Promise<Result<T, CliFailure>> {
  try {
    // The await matters: without it a rejected promise would leave this function past the catch.
    return await ask()
  } catch (error) {
    const text = errorText(error)
    const message = `The credential prompt failed: ${text}`
    return Result.failure(CliFailure.operation('CLI_CREDENTIAL_PROMPT_FAILED', message, text))
  }
}

const incomplete = (message: string) => Result.failure(CliFailure.usage('CLI_CREDENTIAL_INCOMPLETE', message))
