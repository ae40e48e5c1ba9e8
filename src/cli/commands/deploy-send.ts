import { readFile } from 'node:fs/promises'
import { relative } from 'node:path'
import type { CliHost } from '#cli/frame/cli-command.ts'
import { type CliDiagnostic, CliFailure, type CliOutcome } from '#cli/frame/cli-result.ts'
import { backendCommandFailure } from '#cli/frame/connection/backend-command-failure.ts'
import type { ConnectionOptions } from '#cli/frame/connection/connection-options.ts'
import { withDeployConnection } from '#cli/frame/connection/with-deploy-connection.ts'
import { fileErrorRemedy } from '#cli/frame/file-error-remedy.ts'
import { Result } from '#core/values/result.ts'
import { upsertStack } from '#host/backend/stack-upsert.ts'
import { errorCode } from '#host/files/error-code.ts'
import { readStackName, readTimeout } from './stack-options.ts'
import { awaitDeployedStack, type ProgressReporter } from './stack-waits.ts'

type TemplateSource = { readonly kind: 'file'; readonly path: string }

type TemplateRead = {
  readonly yaml: string
  /** Where it came from, for messages. */
  readonly origin: string
  readonly diagnostics: readonly CliDiagnostic[]
}

type TemplateSending = {
  readonly templateOption: string | undefined
  readonly stackOption: string | undefined
  readonly timeoutOption: string | undefined
  readonly connectionOptions: ConnectionOptions
  readonly host: CliHost
  readonly report?: ProgressReporter
}

/** Sends a template as a stack and waits until the stack has settled. */
export async function deploySendCommand(sending: TemplateSending): Promise<CliOutcome> {
  const { templateOption, stackOption, timeoutOption, connectionOptions, host, report } = sending
  const name = readStackName(stackOption)
  if (name.kind === 'failure') return name
  const stackName = name.value
  const timeout = readTimeout(timeoutOption)
  if (timeout.kind === 'failure') return timeout
  const maxDurationMs = timeout.value
  if (!templateOption) {
    return Result.failure(CliFailure.usage('CLI_OPTION_REQUIRED', 'No template is given: pass --template', 'template'))
  }
  const template = await readTemplateForSend({ kind: 'file', path: templateOption })
  if (template.kind === 'failure') return template
  const { yaml, origin, diagnostics } = template.value

  return withDeployConnection(connectionOptions, host, async ({ client }, signal) => {
    console.error(`Sending ${origin} to stack ${stackName}`)
    const sent = await upsertStack(client, stackName, yaml)
    if (!sent.success) {
      return Result.failure(backendCommandFailure(sent.error, { kind: 'sendingTemplate', stackName }))
    }
    const { action } = sent.data
    const settled = await awaitDeployedStack({ client, stackName, maxDurationMs, signal, report }, yaml)
    return Result.map(settled, (status) => ({
      data: { stackName, action, status },
      lines: [`${stackName}: ${status}`],
      diagnostics,
    }))
  })
}

export async function readTemplateForSend({ path }: TemplateSource): Promise<Result<TemplateRead, CliFailure>> {
  try {
    // Bytes that are no UTF-8 would reach the backend as other letters.
    const yaml = new TextDecoder('utf-8', { fatal: true }).decode(await readFile(path))
    return Result.success({ yaml, origin: relative('', path) || path, diagnostics: [] })
  } catch (error) {
    const code = errorCode(error) ?? 'unknown error'
    const message =
      code === 'ENOENT'
        ? `${path} does not exist (ENOENT): pass --template with the path of a template file, such as one deploy ` +
          'generate wrote into its --out directory'
        : `${path} could not be read (${code}). ${fileErrorRemedy(code)}`
    return Result.failure(CliFailure.usage('CLI_TEMPLATE_UNREADABLE', message, code))
  }
}
