/*
 * Drives the sending of reviewed packages and turns what a run reports into entry states and
 * phases of the flow. A start plans from the current entries, hands the operations to the run as
 * steps, and applies its events only while `flow.run` is still that run. The event that ends a run
 * also clears `flow.run`. A stopped deployment goes through the same start again, after a session
 * has been acquired where the flow holds none.
 */
import { DeployUiErrorCode } from '#core/contract/backend.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { DeployAllEntries, type DeployAllEntry, type DeployOperation } from './deploy-entries.ts'
import type { DeployReview } from './deploy-phase.ts'
import { planDeployment } from './deploy-plan.ts'
import { type DeployRunEvent, type RunStep, runDeployment } from './deployment-run.ts'
import type { DeployAllFlowContext } from './flow-store.ts'
import { acquireDeploySession, openReview, startFlow } from './sessions.ts'
import { StackChange } from './stack-changes.ts'

/** Sends what is still to be sent; a plan that is blocked leads back to the review. */
export async function startDeployment(
  flow: DeployAllFlowContext,
  review: DeployReview,
  { retriesFailed }: { readonly retriesFailed: boolean },
): Promise<void> {
  const { session, services } = flow
  if (session === undefined) {
    const error = DisplayError.adapter(DeployUiErrorCode.Unknown, 'There is no session to deploy with')
    return flow.setPhase({ kind: 'stopped', review, error })
  }
  // Has to come before the plan, which is made from `flow.entries` as they are after this change.
  if (retriesFailed) flow.setEntries((entries) => entries.map(DeployAllEntries.retryFailed))
  const plan = planDeployment(flow.entries)
  if (plan.kind !== 'ready') {
    if (flow.phase.kind === 'previewing') return
    if (flow.entries.some(DeployAllEntries.isOpen)) return openReview(flow, review)
    return flow.setPhase({ kind: 'stopped', review, error: null })
  }
  flow.previewGeneration += 1
  const run = { stopping: new AbortController(), leaving: new AbortController() }
  // Set, like the phase below, before the run begins: `runDeployment` can report before its first
  // await, and `report` drops events while `flow.run` is anything else.
  flow.run = run
  flow.setPhase({ kind: 'deploying', review, isStopping: false })
  await runDeployment({
    session,
    clock: services.clock,
    steps: stepsOf(plan.operations, flow.entries),
    stopping: run.stopping.signal,
    leaving: run.leaving.signal,
    report(event) {
      if (flow.run === run) applyDeployEvent(flow, review, event)
    },
  })
}

/**
 * Freezes what the user has seen at the start. If the review showed the loss of A and the
 * comparison before sending finds A and B, B is not in the set and the run ends with
 * `reviewOutdated`.
 */
function stepsOf(operations: readonly DeployOperation[], entries: readonly DeployAllEntry[]): readonly RunStep[] {
  const byPackage = new Map(entries.map((entry) => [entry.packageId, entry]))
  return operations.flatMap((operation) => {
    const entry = byPackage.get(operation.packageId)
    if (entry === undefined) return []
    const losses = DeployAllEntries.shownChangesOf(entry).filter(StackChange.isLoss).map(StackChange.keyOf)
    // Undefined makes the run skip that comparison; an empty set would let it stop at the first
    // loss.
    const reviewedLosses = entry.isPreviewWaived ? undefined : new Set(losses)
    return [{ ...operation, deployState: entry.deployState, reviewedLosses }]
  })
}

function applyDeployEvent(flow: DeployAllFlowContext, review: DeployReview, event: DeployRunEvent): void {
  switch (event.kind) {
    case 'entryUpdate': {
      const { packageId, deployState } = event
      if (deployState.status === 'completed') noteArrival(flow, review, packageId)
      flow.setEntries((entries) => DeployAllEntries.updateIn(entries, packageId, () => ({ deployState })))
      // Returns instead of breaking, because the run goes on and `flow.run` must stay set.
      return
    }
    case 'stopped':
      flow.setPhase({ kind: 'stopped', review, error: event.error })
      break
    case 'authExpired':
      flow.expireAuthentication({ kind: 'stopped', review })
      break
    case 'reviewOutdated':
      openReview(flow, review, event.packageId)
      break
    case 'completed':
      // What had failed before the rest was sent can still be tried again.
      if (flow.entries.some(({ deployState }) => deployState.status === 'failed')) {
        // The session is not released here, so that a retry can go on with it.
        flow.setPhase({ kind: 'stopped', review, error: null })
      } else {
        flow.releaseSession()
        flow.setPhase({ kind: 'completed', review })
      }
      break
    case 'cancelled':
      flow.end()
      break
    default:
      assertNever(event)
  }
  flow.run = undefined
}

/** Of the text that was sent: people edit the project meanwhile. */
function noteArrival(
  { owner, services, entries }: DeployAllFlowContext,
  { target }: DeployReview,
  id: PackageId,
): void {
  const entry = entries.find(({ packageId }) => packageId === id)
  const arrived = entry && DeployAllEntries.toOperation(entry)
  // Without an owner nothing is noted.
  if (owner !== undefined && arrived !== undefined) services.noteArrival(owner, target, arrived)
}

/** Goes on with a stopped deployment, or asks again for a destination that could not be had. */
export async function continueFromStopped(
  flow: DeployAllFlowContext,
  options: { readonly retriesFailed: boolean },
): Promise<void> {
  const { phase } = flow
  if (phase.kind !== 'stopped') return
  const { review } = phase
  // Without a review there is nothing to send yet, so the flow starts over with the same scope.
  if (review === null) return startFlow(flow, phase.scope)
  if (flow.session === undefined) {
    flow.setPhase({ kind: 'resuming', origin: 'stopped', review })
    const acquired = await acquireDeploySession(flow, review.target, { kind: 'stopped', review })
    if (acquired === undefined) return
    if (acquired.kind === 'failure') return flow.setPhase({ kind: 'stopped', review, error: acquired.error })
  }
  // Takes the session from `flow`, not from `acquired`.
  return startDeployment(flow, review, options)
}

/** "Stop" while packages are sent, and "Close" after that; elsewhere the end of the flow. */
export function dismiss(flow: DeployAllFlowContext): void {
  const { phase, run } = flow
  if (phase.kind === 'deploying' && !phase.isStopping && run !== undefined) {
    // `flow.run` stays, so that the outcome of the running package is still applied. If that was
    // the last one and it succeeds, the run reports `completed`, not `stopped`.
    run.stopping.abort()
    flow.setPhase({ ...phase, isStopping: true })
  } else {
    // Also reached by a second call while the run is still stopping.
    flow.end()
  }
}
