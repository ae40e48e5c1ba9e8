/*
 * Carries out the stack commands: listing stacks, reading a status or the outputs, and deleting a
 * stack. Where a command takes options of its own, they are checked before withDeployConnection is
 * called, so a bad one ends the command without a request to the backend. Inside the connection,
 * backend failures are turned into command failures that name the stack and what was being done
 * with it. A success carries the data, the lines to print and the diagnostics.
 */
import type { CliHost } from '#cli/frame/cli-command.ts'
import { type CliDiagnostic, CliFailure, type CliOutcome } from '#cli/frame/cli-result.ts'
import { backendCommandFailure } from '#cli/frame/connection/backend-command-failure.ts'
import type { ConnectionOptions } from '#cli/frame/connection/connection-options.ts'
import { withDeployConnection } from '#cli/frame/connection/with-deploy-connection.ts'
import { DeployUiErrorCode } from '#core/contract/backend.ts'
import { DELETED_STACK_STATUS } from '#core/deploy/sending/stack-status.ts'
import { DEFAULT_STACK_NAME } from '#core/model/package-sources/stack-name.ts'
import { APP_NAME } from '#core/values/app-identity.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { Result } from '#core/values/result.ts'
import { classifyBackendFailure, isBackendFailure } from '#host/backend/backend-failure.ts'
import type { DeployRestClient } from '#host/backend/deploy-rest-client.ts'
import { readStackOutputs, readStackStatus } from '#host/backend/stack-access.ts'
import { isTransportFailure } from '#host/backend/transport-failure.ts'
import { describeAllStacks, STACK_PAGE_CAP, type StackListing } from './stack-listing.ts'
import { readExactStackName, readStackName, readTimeout } from './stack-options.ts'
import { awaitDeletedStack, type ProgressReporter } from './stack-waits.ts'

export function stackListCommand(connectionOptions: ConnectionOptions, host: CliHost): Promise<CliOutcome> {
  // Only the name and status are used, so the templates are not kept while listing. A failed
  // listing passes through Result.map unchanged.
  return withDeployConnection(connectionOptions, host, async ({ client }) =>
    Result.map(await describeAllStacks(client, { keepsTemplates: false }), ({ stacks, truncated }) => ({
      data: { stacks: stacks.map(({ name, status }) => ({ name, status })), truncated },
      lines: stacks.map(
        ({ name, status }) => `${name}: ${status}${status === DELETED_STACK_STATUS ? DELETED_NOTE : ''}`,
      ),
      diagnostics: listingDiagnostics({ stacks, truncated }),
    })),
  )
}

const DELETED_NOTE = ' (deleted; KVX keeps the record)'

function listingDiagnostics({ stacks, truncated }: StackListing): readonly CliDiagnostic[] {
  const diagnostics: CliDiagnostic[] = []
  if (stacks.length === 0) diagnostics.push({ severity: 'info', message: 'The project and region hold no stack' })
  // Being cut off is a warning and not a failure: the stacks read so far are still listed, and the
  // data carries the flag as well.
  if (truncated) {
    const message = `KVX lists more than ${STACK_PAGE_CAP} pages of stacks; only the first ${stacks.length} are shown`
    diagnostics.push({ severity: 'warning', message })
  }
  return diagnostics
}

export async function stackStatusCommand(
  connectionOptions: ConnectionOptions,
  stackOption: string | undefined,
  host: CliHost,
): Promise<CliOutcome> {
  const name = readStackName(stackOption)
  if (name.kind === 'failure') return name
  const stackName = name.value
  return withDeployConnection(connectionOptions, host, async ({ client }) => {
    const status = await readStackStatus(client, stackName)
    // A failed read comes back as a value here, so it is checked and not caught as in
    // stackDeleteCommand.
    if (!status.success) {
      return Result.failure(backendCommandFailure(status.error, { kind: 'readingStack', stackName }))
    }
    if (status.data === '') {
      const failure = { code: DeployUiErrorCode.StackStatusEmpty, message: 'KVX gave none' }
      return Result.failure(backendCommandFailure(failure, { kind: 'readingStack', stackName }))
    }
    return Result.success({
      data: { stackName, status: status.data },
      lines: [`${stackName}: ${status.data}`],
      diagnostics: [],
    })
  })
}

export async function stackOutputsCommand(
  connectionOptions: ConnectionOptions,
  stackOption: string | undefined,
  outputName: string | undefined,
  host: CliHost,
): Promise<CliOutcome> {
  const name = readStackName(stackOption)
  if (name.kind === 'failure') return name
  const stackName = name.value
  return withDeployConnection(connectionOptions, host, async ({ client }) => {
    // All outputs are read even when one is asked for, since the failure below names those that do
    // exist.
    const all = await publishedOutputs(client, stackName)
    if (all.kind === 'failure') return all
    const outputs = outputName === undefined ? all.value : all.value.filter((output) => output.name === outputName)
    // Finding nothing is a failure only if a name was given. A stack that publishes A and B, asked
    // for C, fails with "it publishes: A, B"; a stack without outputs, asked for all, succeeds
    // with no lines.
    if (outputName !== undefined && outputs.length === 0) {
      const names = all.value.map((output) => output.name)
      const published = names.length === 0 ? 'it publishes none' : `it publishes: ${names.join(', ')}`
      const message = `Stack ${stackName} publishes no output named ${outputName}; ${published}`
      return Result.failure(CliFailure.operation('CLI_STACK_OUTPUT_NOT_FOUND', message, names))
    }
    return Result.success({
      data: { stackName, outputs },
      lines: outputs.map((output) => `${output.name}=${output.value}`),
      verbatim: true,
      diagnostics: [],
    })
  })
}

/**
 * The read is handed over as a function, so that it starts inside the try block of readingOutputs
 * and whatever it throws is caught there.
 */
const publishedOutputs = (client: DeployRestClient, stackName: string) =>
  readingOutputs(stackName, () => readStackOutputs(client, stackName))

/** What was read, or why the backend did not give it. */
export async function readingOutputs<T>(stackName: string, read: () => Promise<T>): Promise<Result<T, CliFailure>> {
  try {
    // The await must stay inside the try: without it the promise itself would be wrapped as a
    // success, and a later rejection would pass the catch by.
    return Result.success(await read())
  } catch (error) {
    // Only errors known to come from the transport or the backend are classified. Anything else,
    // such as an answer that cannot be understood, keeps its own text and gets a code of its own.
    if (isTransportFailure(error) || isBackendFailure(error)) {
      const failure = classifyBackendFailure(error, 'deploy')
      return Result.failure(backendCommandFailure(failure, { kind: 'readingOutputs', stackName }))
    }
    const text = errorText(error)
    const message = `The outputs of stack ${stackName} could not be read: ${text}`
    return Result.failure(CliFailure.operation('CLI_STACK_OUTPUTS_UNREADABLE', message, text))
  }
}

/**
 * The options arrive as they were typed and are checked in stackDeleteCommand, the timeout
 * included.
 */
type StackDeletion = {
  readonly stackOption: string | undefined
  /** Also the default stack may go. */
  readonly force: boolean
  readonly timeoutOption: string | undefined
  readonly connectionOptions: ConnectionOptions
  readonly host: CliHost
  readonly report?: ProgressReporter
}

export async function stackDeleteCommand(deletion: StackDeletion): Promise<CliOutcome> {
  const { stackOption, force, timeoutOption, connectionOptions, host, report } = deletion
  const name = readExactStackName(stackOption)
  if (name.kind === 'failure') return name
  const stackName = name.value
  // Compared with the name after it was read, and before any connection, so without force no
  // request is made for the default stack. For other names force changes nothing.
  if (stackName === DEFAULT_STACK_NAME && !force) {
    const message =
      `${stackName} publishes the client ID and secret the game signs in with, and other stacks may refer to its ` +
      `resources; KVX creates it with the project, and ${APP_NAME} cannot create it again. Pass --force to delete it ` +
      'all the same'
    return Result.failure(CliFailure.usage('CLI_STACK_DELETE_DEFAULT', message))
  }
  // Read before the deletion is requested: a wrong timeout found afterwards would end the command
  // with the stack already on its way out.
  const timeout = readTimeout(timeoutOption)
  if (timeout.kind === 'failure') return timeout
  const maxDurationMs = timeout.value

  return withDeployConnection(connectionOptions, host, async ({ client }, signal) => {
    try {
      // Only the request is guarded here. The wait below returns its failures as a result, and by
      // then the request has been made, so a failed wait does not mean that the stack is kept.
      await client.deleteStack({ stackName })
    } catch (error) {
      const failure = classifyBackendFailure(error, 'deploy')
      return Result.failure(backendCommandFailure(failure, { kind: 'deletingStack', stackName }))
    }
    // "Deleted" is told only when this wait succeeds, not when the request is accepted. The wait
    // gets the connection's signal and the time limit, and passes its progress to the reporter if
    // there is one.
    const deleted = await awaitDeletedStack({ client, stackName, maxDurationMs, signal, report })
    return Result.map(deleted, () => ({ data: { stackName }, lines: [`${stackName}: deleted`], diagnostics: [] }))
  })
}
