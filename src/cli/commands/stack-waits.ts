/*
 * Polls a stack until it settles, is gone, or the wait ends by timeout, cancellation or error, and
 * turns that end into a command result. Both exported waits run watchStack, which reports progress
 * and hands back the first outcome that is not progress. deployOutcome and deletionOutcome then
 * map that outcome to a success or to a failure with its own code. Failure events have to pass
 * through eventsWithoutCredentials before an outcome is built, because the outcome copies them
 * into the message and the detail.
 */
import { once } from 'node:events'
import { CliFailure } from '#cli/frame/cli-result.ts'
import { type BackendFailureContext, backendCommandFailure } from '#cli/frame/connection/backend-command-failure.ts'
import { entryText } from '#cli/frame/terminal-text.ts'
import { patientStatusPort } from '#core/deploy/sending/patient-status-port.ts'
import { DELETED_STACK_STATUS } from '#core/deploy/sending/stack-status.ts'
import {
  adapterErrorCode,
  pollStackStatus,
  type StackPollEnd,
  type StackPollProgress,
  type StackSettlement,
  type StackStatusPort,
  type WatchClock,
} from '#core/deploy/sending/stack-status-watch.ts'
import { eventsWithoutCredentials } from '#core/deploy/template/template-credentials.ts'
import { COMMAND_NAME } from '#core/values/app-identity.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { assertNever } from '#core/values/invariant.ts'
import { visibleText } from '#core/values/names/visible-text.ts'
import { Result } from '#core/values/result.ts'
import { classifyBackendFailure } from '#host/backend/backend-failure.ts'
import { replyOf } from '#host/backend/backend-reply.ts'
import type { DeployRestClient } from '#host/backend/deploy-rest-client.ts'
import { readStackStatus } from '#host/backend/stack-access.ts'
import { collectStackEvents, EVENT_PAGE_CAP } from '#host/backend/stack-events.ts'

type StackWait = {
  readonly client: DeployRestClient
  readonly stackName: string
  readonly maxDurationMs: number
  /** Ends the wait early. */
  readonly signal: AbortSignal
  /**
   * Without a reporter, changes of status go to the error stream.
   */
  readonly report?: ProgressReporter
}

export type ProgressReporter = (progress: StackPollProgress) => void

const CLOCK: WatchClock = {
  // This clock is monotonic: setting the system time neither shortens nor stretches a wait.
  now: () => performance.now(),
  startTimer(milliseconds, onElapsed) {
    const timer = setTimeout(onElapsed, milliseconds)
    // The caller gets a function that cancels the timer.
    return () => clearTimeout(timer)
  },
}

/** One lost answer ends no wait. Who runs a command learns soon of more. */
const PATIENCE = { repeats: 4, pauseMs: 1000 }

/** Waits until a template that was sent has become a stack, and gives the status that the stack settled in. */
export async function awaitDeployedStack(wait: StackWait, template: string): Promise<Result<string, CliFailure>> {
  const { client, stackName, signal } = wait
  // Credentials are taken out before anything else sees the events: both deployOutcome and
  // explainFailedDeployment get the reduced ones.
  const end = withoutCredentials(await watchStack(wait), template)
  if (end === undefined) {
    const message = `${stackName} stopped reporting before it settled. ${waitRemedy(stackName)}`
    return Result.failure(CliFailure.operation('CLI_DEPLOY_NOT_OBSERVED', message))
  }
  const outcome = deployOutcome(end, stackName)
  // Only a stack that settled badly has failure events to explain. Timeouts, cancellations and
  // errors go back as they are.
  if (outcome.kind === 'success' || end.kind !== 'settled' || end.isSuccess) return outcome
  // The module is loaded only once a deployment has failed. The first of the two promises to
  // finish gives the extra lines, and an abort gives none, which leaves the message unchanged.
  const explanation = await Promise.race([
    import('./existing-resources.ts').then(({ explainFailedDeployment }) =>
      explainFailedDeployment(client, { stackName, template, failureEvents: end.failureEvents }),
    ),
    // Whoever does not want to wait for the explanation still learns of the failure.
    once(signal, 'abort').then(() => []),
  ])
  const { error } = outcome
  // Code and detail stay those of the outcome; only the message grows, by one line for each line
  // of explanation.
  return Result.failure({ ...error, message: [error.message, ...explanation].join('\n') })
}

/**
 * Only a badly settled end carries failure events, so every other end, and undefined, passes
 * through unchanged. The end is copied, not altered in place.
 */
const withoutCredentials = (end: StackPollEnd | undefined, template: string): StackPollEnd | undefined =>
  end?.kind === 'settled' && !end.isSuccess
    ? { ...end, failureEvents: eventsWithoutCredentials(end.failureEvents, template) }
    : end

/** Waits until a stack whose deletion was requested is gone. */
export async function awaitDeletedStack(wait: StackWait): Promise<Result<undefined, CliFailure>> {
  const { client, stackName } = wait
  const end = await watchStack(wait)
  // The template is asked for only when there are events to strip, which spares a request in all
  // other cases.
  if (end?.kind === 'settled' && !end.isSuccess && end.failureEvents.length > 0) {
    // Unlike a deployment, a deletion is not handed the template, so it is read from the backend.
    // A failed read does not fail the wait: the outcome is then told without its events.
    const held = await replyOf('deploy', async () => (await client.getStack({ stackName })).item?.template)
    // Without the template nobody can tell what its events quote from it.
    const failureEvents = held.success ? eventsWithoutCredentials(end.failureEvents, held.data ?? '') : []
    return deletionOutcome({ ...end, failureEvents }, stackName)
  }
  if (end !== undefined) return deletionOutcome(end, stackName)
  const message = `${stackName} stopped reporting before it was deleted. ${waitRemedy(stackName)}`
  return Result.failure(CliFailure.operation('CLI_DELETE_FAILED', message))
}

function deployOutcome(end: StackPollEnd, stackName: string): Result<string, CliFailure> {
  switch (end.kind) {
    case 'settled':
      return end.isSuccess
        ? Result.success(end.status)
        : Result.failure(settledFailure('CLI_DEPLOY_FAILED', `${stackName} reached ${end.status}`, end))
    case 'timeout': {
      const message = `${stackName} did not settle before the timeout. ${waitRemedy(stackName)}`
      return Result.failure(CliFailure.operation('CLI_DEPLOY_TIMEOUT', message))
    }
    case 'cancelled':
      return Result.failure(CliFailure.operation('CLI_DEPLOY_CANCELLED', cancelledWait(stackName)))
    case 'authExpired':
    case 'error':
      return Result.failure(reportedFailure(end.error, { kind: 'waitingForStack', stackName }))
    // A new kind of end that has no case above becomes a type error here.
    default:
      return assertNever(end)
  }
}

function deletionOutcome(end: StackPollEnd, stackName: string): Result<undefined, CliFailure> {
  switch (end.kind) {
    case 'settled': {
      // The status decides, not `isSuccess`: a stack can settle well in another status and still
      // exist.
      if (end.status === DELETED_STACK_STATUS) return Result.success()
      const headline = `${stackName} reached ${end.status} instead of being deleted`
      return Result.failure(settledFailure('CLI_DELETE_FAILED', headline, end))
    }
    case 'timeout': {
      const message = `${stackName} was not deleted before the timeout. ${waitRemedy(stackName)}`
      return Result.failure(CliFailure.operation('CLI_DELETE_TIMEOUT', message))
    }
    case 'cancelled':
      return Result.failure(CliFailure.operation('CLI_DELETE_CANCELLED', cancelledWait(stackName)))
    case 'authExpired':
    case 'error':
      // A stack that can no longer be found is what the deletion was meant to reach, so this error
      // counts as success.
      return adapterErrorCode(end.error) === 'NOT_FOUND'
        ? Result.success()
        : Result.failure(reportedFailure(end.error, { kind: 'waitingForDeletion', stackName }))
    default:
      return assertNever(end)
  }
}

/**
 * Gives the poller its two reads of the backend. Both hand back failures as adapter errors with a
 * code, which is what adapterErrorCode looks at when a deletion ends in NOT_FOUND.
 */
function createStackStatusPort(client: DeployRestClient, stackName: string): StackStatusPort {
  return {
    async getStackStatus() {
      const reply = await readStackStatus(client, stackName)
      return reply.success
        ? Result.success({ status: reply.data })
        : Result.failure(DisplayError.adapter(reply.error.code, reply.error.message))
    },

    async describeEvents() {
      try {
        return Result.success(await collectStackEvents(client, stackName, EVENT_PAGE_CAP))
      } catch (error) {
        // What is thrown while events are collected becomes a result here, so it does not break
        // out of the polling loop.
        const { code, message } = classifyBackendFailure(error, 'deploy')
        return Result.failure(DisplayError.adapter(code, message))
      }
    },
  }
}

async function watchStack(wait: StackWait): Promise<StackPollEnd | undefined> {
  const { client, stackName, maxDurationMs, signal, report = reportChanges(stackName) } = wait
  // The port and the poll below share one clock and one signal, so an abort reaches both of them.
  const port = patientStatusPort(createStackStatusPort(client, stackName), { clock: CLOCK, signal, ...PATIENCE })
  for await (const outcome of pollStackStatus(port, signal, { clock: CLOCK, maxDurationMs })) {
    // Returning from inside the loop also closes the iterator, so the poller can clean up.
    if (outcome.kind !== 'progress') return outcome
    report(outcome)
  }
  // The poll ended without a final outcome. Both callers turn this into a failure saying that the
  // stack stopped reporting.
  return undefined
}

/** Tells on the error stream which status a stack has come to. */
function reportChanges(stackName: string): ProgressReporter {
  // Holds the status printed last, so that repeated polls stay quiet: the statuses A, A, B print
  // two lines, while A, B, A print three.
  let last: string | undefined
  return ({ status }) => {
    if (status !== last) console.error(visibleText(entryText(`${stackName}: ${status}`)))
    last = status
  }
}

function settledFailure(code: string, headline: string, settlement: StackSettlement): CliFailure {
  // A settlement that is a success can arrive here too, from a deletion that ended in another
  // status than deleted. It has no failure events, so the headline stands alone.
  const events = settlement.isSuccess
    ? []
    : settlement.failureEvents.map(({ type, resourceName, message }) => `${type} ${resourceName}: ${message}`)
  // The message gets the events as indented terminal text, one entry below the other; the detail
  // keeps them without that formatting.
  return CliFailure.operation(code, [headline, ...events.map((event) => entryText(event, '  '))].join('\n'), events)
}

function reportedFailure(error: DisplayError, context: BackendFailureContext): CliFailure {
  const plain = DisplayError.unwrap(error)
  // An adapter error keeps its own code. Any other kind has none that backendCommandFailure could
  // use, so it goes on as UNKNOWN with its text.
  const { code, message } = plain.kind === 'adapterError' ? plain : { code: 'UNKNOWN', message: errorText(plain) }
  return backendCommandFailure({ code, message }, context)
}

/** KVX may or may not have begun. */
export const cancelledSending = (stackName: string): CliFailure =>
  CliFailure.operation(
    'CLI_DEPLOY_CANCELLED',
    `Sending the template to ${stackName} was cancelled. If KVX has received the template already, it goes on: ${whereItStands(stackName)}`,
  )

const cancelledWait = (stackName: string): string => `The wait for ${stackName} was cancelled. ${goesOn(stackName)}`

const waitRemedy = (stackName: string): string => `${goesOn(stackName)}, and a longer --timeout waits longer`

/**
 * There is no full stop at the end, because waitRemedy continues the sentence.
 */
const goesOn = (stackName: string): string => `KVX goes on with it: ${whereItStands(stackName)}`

const whereItStands = (stackName: string): string =>
  `${COMMAND_NAME} stack status --stack ${stackName} shows where it stands`
