import { once } from 'node:events'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import type { CliHost } from '#cli/frame/cli-command.ts'
import { CliFailure } from '#cli/frame/cli-result.ts'
import { redactText } from '#core/catalog/values/without-secrets.ts'
import { Result } from '#core/values/result.ts'
import { openAppDataFolder } from '#host/app-data/app-data-folder.ts'
import { readBackendEndpoint } from '#host/backend/backend-endpoint.ts'
import { collectRedactions } from '#host/backend/redaction.ts'
import { backendFactories, connectDeployClient, type DeployConnection } from './connect-deploy-client.ts'
import type { ConnectionOptions } from './connection-options.ts'
import { type GivenCredentials, ownReaders, promptOneTimeCode, readCredentials } from './credentials.ts'

/** Opens the one connection of a command, and closes it in every outcome of the work, an interruption included. */
export function withDeployConnection<T>(
  options: ConnectionOptions,
  host: CliHost,
  work: (connection: DeployConnection, signal: AbortSignal) => Promise<Result<T, CliFailure>>,
): Promise<Result<T, CliFailure>> {
  const outcome = host.interruptible(async (signal) => {
    const interrupted = interruption(signal)
    const leftBehind = new AbortController()
    try {
      const connected = await Promise.race([connect(options, leftBehind.signal), interrupted])
      if (connected.kind === 'failure') return connected
      const connection = connected.value
      try {
        return await Promise.race([work(connection, signal), interrupted])
      } finally {
        // What the work came to is the outcome; both tokens are forgotten with the process at the latest.
        await connection.close().catch((error) => {
          console.error('[deploy] Failed to close the connection', error)
        })
      }
    } finally {
      // An open request or question would keep the process running.
      leftBehind.abort()
    }
  })
  return outcome.then((result) => Result.mapError(result, (failure) => withoutSecrets(failure, options)))
}

/**
 * Any answer may quote the password, and people read the output of a build server that has it in its environment. One that
 * was typed or read from a file is not kept for this.
 */
function withoutSecrets(
  failure: CliFailure,
  { environment: { KVX_PASSWORD: password } }: ConnectionOptions,
): CliFailure {
  const { message, detail } = failure
  const secrets = collectRedactions({}, {}, { password })
  const shown = (_: string, value: unknown) => (typeof value === 'string' ? redactText(value, secrets) : value)
  return {
    ...failure,
    message: redactText(message, secrets),
    ...(detail !== undefined && { detail: JSON.parse(JSON.stringify(detail), shown) }),
  }
}

/** Outcome of a command that was interrupted while a request or a question was open. */
async function interruption(signal: AbortSignal): Promise<Result<never, CliFailure>> {
  await once(signal, 'abort')
  // Work that listens to the signal itself ends first, with an outcome that says more.
  await setImmediate()
  const message = 'The command was cancelled before it was done. What KVX had received by then still takes effect'
  return Result.failure(CliFailure.operation('CLI_COMMAND_CANCELLED', message))
}

async function connect(options: ConnectionOptions, signal: AbortSignal): Promise<Result<DeployConnection, CliFailure>> {
  const { environment, projectName, region, interactive } = options
  const settingsFile = join(openAppDataFolder(), 'settings.json')
  const endpoint = await readBackendEndpoint({
    environment,
    settingsFile,
    readSettings: async () => (await import('#host/app-data/settings-file.ts')).readSettings(settingsFile),
  })
  if (endpoint.kind === 'failure') {
    return Result.failure(CliFailure.usage('CLI_ENDPOINT_REQUIRED', endpoint.error.message))
  }
  const readers = ownReaders(signal)
  const given = await readCredentials(options, readers)
  if (given.kind === 'failure') return given

  const signIn = ({ credentials, source }: GivenCredentials) =>
    connectDeployClient(
      { credentials, projectName, region, credentialStep: source },
      backendFactories(endpoint.value, region, signal),
    )
  const { credentials, source } = given.value
  const connected = await signIn(given.value)
  const lacksCode = connected.kind === 'failure' && connected.error.code === 'OTP_REQUIRED'
  if (!lacksCode || source.kind !== 'saved' || !interactive) return connected
  const otp = await promptOneTimeCode(readers.prompt)
  return otp.kind === 'failure'
    ? otp
    : signIn({ credentials: { ...credentials, otp: otp.value }, source: { kind: 'prompt' } })
}
