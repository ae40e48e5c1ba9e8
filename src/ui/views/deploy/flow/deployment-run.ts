import { DeployUiErrorCode } from '#core/contract/backend.ts'
import { patientStatusPort } from '#core/deploy/sending/patient-status-port.ts'
import { failedDeployState, refuseOversizedTemplate } from '#core/deploy/sending/stack-send-refusal.ts'
import { classifyStackStatus, DELETED_STACK_STATUS } from '#core/deploy/sending/stack-status.ts'
import {
  adapterErrorCode,
  isSignInExpired,
  pollStackStatus,
  readStackStatusOnce,
  type StackPollEnd,
  type StackSettlement,
  type StackStatusPort,
  type WatchClock,
} from '#core/deploy/sending/stack-status-watch.ts'
import { eventsWithoutCredentials } from '#core/deploy/template/template-credentials.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { DeploySession } from '#ui/shell/backend/deploy-session.ts'
import type { DeployOperation, EntryDeployState } from './deploy-entries.ts'
import { StackChange, type StackEffect, stackEffectOf } from './stack-changes.ts'

/** One package of a run. */
export type RunStep = DeployOperation & {
  /** Where an earlier run has left it. */
  readonly deployState: EntryDeployState
  /** Keys of the losses that the user has seen; nothing for a package that is sent without a comparison. */
  readonly reviewedLosses: ReadonlySet<string> | undefined
}

/** What a run tells. After all but the first it has ended. */
export type DeployRunEvent =
  | { readonly kind: 'entryUpdate'; readonly packageId: PackageId; readonly deployState: EntryDeployState }
  /** Nothing is an error where the user has stopped it, or where the failed package says itself what is wrong. */
  | { readonly kind: 'stopped'; readonly error: DisplayError | null }
  | { readonly kind: 'authExpired' }
  /** The next package would now delete more than the user has seen, and was not sent. */
  | { readonly kind: 'reviewOutdated'; readonly packageId: PackageId }
  | { readonly kind: 'completed' }
  | { readonly kind: 'cancelled' }

type RunEnd = Exclude<DeployRunEvent, { readonly kind: 'entryUpdate' }>

type DeploymentRun = {
  readonly session: DeploySession
  readonly clock: WatchClock
  /** In the order in which they are sent. */
  readonly steps: readonly RunStep[]
  /** Fires when no further package is to be sent; the running one is waited for. */
  readonly stopping: AbortSignal
  /** Fires when nobody watches any more. The backend finishes by itself what it has. */
  readonly leaving: AbortSignal
  readonly report: (event: DeployRunEvent) => void
}

const STOPPED: RunEnd = { kind: 'stopped', error: null }

/**
 * Sends packages one after another; the first failure ends the run. A package that was sent becomes completed or failed
 * only by what its stack says. After any other end it stays as it is, and the next run goes on there.
 */
export async function runDeployment(run: DeploymentRun): Promise<void> {
  for (const step of run.steps) {
    if (run.leaving.aborted) return run.report({ kind: 'cancelled' })
    if (run.stopping.aborted) return run.report(STOPPED)
    const end =
      step.deployState.status === 'polling' ? await watch(run, step, step.deployState) : await deploy(run, step)
    if (end !== undefined) return run.report(end)
  }
  run.report({ kind: 'completed' })
}

/** Why the run ends; nothing when the next package may follow. Here and below. */
async function deploy(run: DeploymentRun, step: RunStep): Promise<RunEnd | undefined> {
  const { session, leaving } = run
  const { deployState } = step
  const mayHaveArrived = deployState.status === 'deploying'
  if (mayHaveArrived || (deployState.status === 'pending' && deployState.awaits === 'stack')) {
    const unclear = await awaitEarlierTemplate(run, step)
    if (unclear !== undefined) return unclear
  }
  // Where the earlier template has arrived after all, nothing is left to change.
  let effect = mayHaveArrived ? deployState.effect : undefined
  const compared = await compareOnceMore(run, step)
  if (typeof compared === 'object') return compared
  effect ??= compared
  // The last moment at which the user can keep it from being sent.
  if (leaving.aborted) return { kind: 'cancelled' }
  if (run.stopping.aborted) return STOPPED

  update(run, step, { status: 'deploying', effect })
  const sent = refuseOversizedTemplate(await session.send(step), step)
  if (leaving.aborted) return { kind: 'cancelled' }
  if (sent.kind === 'failure') {
    const error = stackErrorOf(sent.error, step)
    if (adapterErrorCode(error) === DeployUiErrorCode.StackBusy) {
      update(run, step, { status: 'pending', awaits: 'stack' })
      return endWith(error)
    }
    if (!hasNotArrived(error)) return endWith(error)
    update(run, step, failedDeployState(error))
    return STOPPED
  }
  const { action } = sent.value
  // Others may delete the stack after the comparison, and the data of its players with it.
  const told = action === 'created' ? action : (effect ?? action)
  return watch(run, step, { status: 'polling', effect: told, pollingStatus: null })
}

/** A template that is under way, be it this one that was sent without an answer, keeps KVX from taking another one. */
async function awaitEarlierTemplate(run: DeploymentRun, step: RunStep): Promise<RunEnd | undefined> {
  const { stopping, leaving } = run
  // "Stop" waits for what this deployment has sent, and for nobody else.
  const isOwn = step.deployState.status === 'deploying'
  const watched = isOwn ? run : { ...run, leaving: AbortSignal.any([stopping, leaving]) }
  const end = await settlementOf(watched, step, () => {})
  if (end.kind === 'cancelled' && !leaving.aborted) return STOPPED
  return end.kind === 'settled' || isMissing(end) ? undefined : runEndOf(end, step)
}

const isMissing = (end: StackPollEnd): boolean => end.kind === 'error' && adapterErrorCode(end.error) === 'NOT_FOUND'

/** Colleagues deploy too, and a review may have stayed open over lunch. */
async function compareOnceMore(run: DeploymentRun, step: RunStep): Promise<RunEnd | StackEffect | undefined> {
  const { reviewedLosses, deployState } = step
  if (reviewedLosses === undefined) return undefined
  const isPending = deployState.status === 'pending'
  if (isPending) update(run, step, { status: 'pending', awaits: 'comparison' })
  const compared = await answerBefore(run.stopping, run.session.compare(step))
  if (isPending) update(run, step, { status: 'pending' })
  if (compared === undefined) return STOPPED
  if (compared.kind === 'failure') return endWith(stackErrorOf(compared.error, step))
  const isSeen = StackChange.listOf(compared.value.items).every(
    (change) => !StackChange.isLoss(change) || reviewedLosses.has(StackChange.keyOf(change)),
  )
  return isSeen ? stackEffectOf(compared.value) : { kind: 'reviewOutdated', packageId: step.packageId }
}

/** Nothing once the signal has fired: the answer may take another minute, and changes nothing. */
async function answerBefore<Answer>(signal: AbortSignal, answer: Promise<Answer>): Promise<Answer | undefined> {
  const fired = Promise.withResolvers<undefined>()
  const onAbort = () => fired.resolve(undefined)
  signal.addEventListener('abort', onAbort)
  if (signal.aborted) onAbort()
  try {
    return await Promise.race([answer, fired.promise])
  } finally {
    signal.removeEventListener('abort', onAbort)
  }
}

/** A template conflicts with nothing but another one that KVX applies to the same stack. */
export const stackErrorOf = (error: DisplayError, { stackName }: Pick<RunStep, 'stackName'>): DisplayError =>
  adapterErrorCode(error) === 'CONFLICT'
    ? DisplayError.adapter(DeployUiErrorCode.StackBusy, `${stackName} is being changed`, {
        params: { stack: stackName },
      })
    : error

type Polling = Extract<EntryDeployState, { readonly status: 'polling' }>

async function watch(run: DeploymentRun, step: RunStep, polling: Polling): Promise<RunEnd | undefined> {
  update(run, step, polling)
  const end = await settlementOf(run, step, (pollingStatus) => update(run, step, { ...polling, pollingStatus }))
  if (end.kind !== 'settled') {
    // Whoever took the template has made no stack of it, or somebody has deleted it: the next run sends it again.
    if (isMissing(end)) update(run, step, { status: 'deploying', effect: polling.effect })
    return runEndOf(end, step)
  }
  if (!end.isSuccess) {
    const events = eventsWithoutCredentials(end.failureEvents, step.yaml)
    update(run, step, failedDeployState(settledError(end, step), events, end.eventsTruncated))
    return STOPPED
  }
  update(run, step, { status: 'completed', effect: polling.effect })
  return undefined
}

function settledError({ status }: StackSettlement, { stackName }: RunStep): DisplayError {
  const isTakenBack = classifyStackStatus(status) === 'needsRollbackCollection'
  const failedCode = isTakenBack ? DeployUiErrorCode.StackFailed : DeployUiErrorCode.StackHalfChanged
  const code = status === DELETED_STACK_STATUS ? DeployUiErrorCode.StackDeleted : failedCode
  return DisplayError.adapter(code, `${stackName} reached ${status}`, { params: { stack: stackName, status } })
}

async function settlementOf(
  { session, clock, leaving }: DeploymentRun,
  { stackName }: RunStep,
  onProgress: (status: string) => void,
): Promise<StackPollEnd> {
  const port = patientStatusPort(session.stack(stackName), { clock, signal: leaving, ...PATIENCE })
  const end = await lastOutcome(port, { clock, leaving, onProgress })
  if (end.kind !== 'timeout') return end
  // Some systems count the hours of sleep, so that the time may be up after a single look.
  const present = await readStackStatusOnce(port)
  if (present.kind === 'progress') return end
  return present.kind === 'needsRollbackCollection' ? lastOutcome(port, { clock, leaving, onProgress }) : present
}

async function lastOutcome(
  port: StackStatusPort,
  watched: Pick<DeploymentRun, 'clock' | 'leaving'> & { readonly onProgress: (status: string) => void },
): Promise<StackPollEnd> {
  for await (const outcome of pollStackStatus(port, watched.leaving, watched)) {
    if (outcome.kind !== 'progress') return outcome
    watched.onProgress(outcome.status)
  }
  return { kind: 'cancelled' }
}

/** Trouble on the way to the backend says nothing about the stack. */
const PATIENCE = { repeats: 8, pauseMs: 5_000 }

/** Refused as a whole. After every other failure the template may have arrived. */
const REFUSAL_CODES: ReadonlySet<string | undefined> = new Set([
  'REQUEST_REJECTED',
  'PERMISSION_DENIED',
  'NOT_FOUND',
  DeployUiErrorCode.TemplateTooLarge,
])

const hasNotArrived = (error: DisplayError): boolean => REFUSAL_CODES.has(adapterErrorCode(error))

const endWith = (error: DisplayError): RunEnd =>
  isSignInExpired(error) ? { kind: 'authExpired' } : { kind: 'stopped', error }

function runEndOf(end: Exclude<StackPollEnd, StackSettlement>, { stackName }: RunStep): RunEnd {
  switch (end.kind) {
    case 'authExpired':
    case 'error':
      return endWith(end.error)
    case 'cancelled':
      return { kind: 'cancelled' }
    case 'timeout': {
      const message = `${stackName} has not settled yet`
      const params = { stack: stackName }
      return endWith(DisplayError.adapter(DeployUiErrorCode.StackUnsettled, message, { params }))
    }
    default:
      return assertNever(end)
  }
}

const update = ({ report }: DeploymentRun, { packageId }: RunStep, deployState: EntryDeployState): void =>
  report({ kind: 'entryUpdate', packageId, deployState })
