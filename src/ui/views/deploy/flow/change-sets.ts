import { refuseOversizedTemplate } from '#core/deploy/sending/stack-send-refusal.ts'
import { DELETED_STACK_STATUS } from '#core/deploy/sending/stack-status.ts'
import { isSignInExpired } from '#core/deploy/sending/stack-status-watch.ts'
import { DeployStackName } from '#core/model/package-sources/stack-name.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { type ChangeSetState, DeployAllEntries } from './deploy-entries.ts'
import type { DeployReview } from './deploy-phase.ts'
import { stackErrorOf } from './deployment-run.ts'
import type { DeployAllFlowContext } from './flow-store.ts'
import { claimStacks } from './stack-claims.ts'

/** The backend builds each of them from a whole template. */
const SIDE_BY_SIDE = 4

/** How long somebody who types a stack name has to pause before it is asked about. */
const TYPING_PAUSE_MS = 500

/** Compares all packages of a review that are still to be sent with their stacks. */
export async function fetchReviewChangeSets(flow: DeployAllFlowContext, review: DeployReview): Promise<void> {
  flow.previewGeneration += 1
  void findKeptStacks(flow)
  await compareAll(
    flow,
    review,
    DeployAllEntries.previewTargetsOf(flow.entries).map(({ packageId }) => packageId),
  )
}

/** Who has taken the last resource out of a package may think that its stack goes with it. */
async function findKeptStacks(flow: DeployAllFlowContext): Promise<void> {
  const { session, previewGeneration } = flow
  for (const { packageId, stackName, preparation } of flow.entries) {
    if (preparation.kind !== 'noResources' || session === undefined) continue
    const read = await session.stack(DeployStackName.normalize(stackName)).getStackStatus()
    if (flow.previewGeneration !== previewGeneration) return
    const isThere = read.kind === 'success' && read.value.status !== DELETED_STACK_STATUS
    flow.setEntries((entries) =>
      // Another package may have got the stack meanwhile.
      DeployAllEntries.updateIn(entries, packageId, (entry) => ({
        keepsStack: isThere && entry.stackName === stackName,
      })),
    )
  }
}

async function compareAll(
  flow: DeployAllFlowContext,
  review: DeployReview,
  packageIds: readonly PackageId[],
): Promise<void> {
  const generation = flow.previewGeneration
  for (const packageId of packageIds) setChangeSetState(flow, packageId, { status: 'loading' })
  const waiting = [...packageIds]
  const compareNext = async (): Promise<void> => {
    for (let next = waiting.shift(); next !== undefined; next = waiting.shift()) {
      if (flow.previewGeneration !== generation) return
      await compareEntry(flow, review, next)
    }
  }
  await Promise.all(Array.from({ length: SIDE_BY_SIDE }, compareNext))
}

/** Asks about one package again, such as after a failed comparison. */
export async function refetchEntryChangeSet(flow: DeployAllFlowContext, packageId: PackageId): Promise<void> {
  const { phase } = flow
  if (phase.kind === 'previewing') await compareEntry(flow, phase.review, packageId)
}

async function compareEntry(flow: DeployAllFlowContext, review: DeployReview, packageId: PackageId): Promise<void> {
  const entry = flow.entries.find((each) => each.packageId === packageId)
  const operation = entry && DeployAllEntries.toOperation(entry)
  if (operation === undefined) return
  const { session, previewGeneration } = flow
  if (session === undefined) {
    return invariantViolation('Programming invariant violated: an open review holds no destination')
  }
  const comparison = newestComparison(flow, packageId)
  setChangeSetState(flow, packageId, { status: 'loading' })
  const compared = refuseOversizedTemplate(await session.compare(operation), operation)
  if (flow.previewGeneration !== previewGeneration || !comparison.isNewest()) return
  if (compared.kind === 'failure' && isSignInExpired(compared.error)) {
    // Nothing may be sent before the user has seen the review again.
    flow.setEntries((entries) => entries.map(DeployAllEntries.withoutComparison))
    return flow.expireAuthentication({ kind: 'previewing', review })
  }
  setChangeSetState(
    flow,
    packageId,
    compared.kind === 'success'
      ? { status: 'loaded', result: compared.value }
      : { status: 'failed', error: stackErrorOf(compared.error, operation) },
  )
  await claimComparedStacks(flow, review)
}

/** Once all are compared it shows which stacks have what: packages that get another one are compared with that. */
async function claimComparedStacks(flow: DeployAllFlowContext, review: DeployReview): Promise<void> {
  const isCompared = flow.entries.every(({ changeSetState: { status } }) => status !== 'idle' && status !== 'loading')
  if (!isCompared) return
  flow.setEntries(claimStacks)
  const moved = DeployAllEntries.previewTargetsOf(flow.entries).filter(
    ({ changeSetState }) => changeSetState.status === 'idle',
  )
  await compareAll(
    flow,
    review,
    moved.map(({ packageId }) => packageId),
  )
}

/** The comparison with the earlier stack is void from the first letter on. */
export function updateStackName(flow: DeployAllFlowContext, packageId: PackageId, stackName: string): void {
  const { phase } = flow
  if (phase.kind !== 'previewing') return
  flow.setEntries((entries) =>
    DeployAllEntries.updateIn(entries, packageId, () => ({
      stackName,
      stackNameFrom: 'user',
      isPreviewWaived: false,
      changeSetState: { status: 'idle' },
    })),
  )
  const typing = newestComparison(flow, packageId)
  flow.services.clock.startTimer(TYPING_PAUSE_MS, () => {
    const isWanted = DeployAllEntries.previewTargetsOf(flow.entries).some((entry) => entry.packageId === packageId)
    if (isWanted && typing.isNewest()) void refetchEntryChangeSet(flow, packageId)
  })
}

function newestComparison({ comparisons }: DeployAllFlowContext, packageId: PackageId): { isNewest(): boolean } {
  const comparison = Symbol()
  comparisons.set(packageId, comparison)
  return { isNewest: () => comparisons.get(packageId) === comparison }
}

/** Whoever did without the comparison that has failed has not yet done without the next one. */
const setChangeSetState = (flow: DeployAllFlowContext, packageId: PackageId, changeSetState: ChangeSetState): void =>
  flow.setEntries((entries) =>
    DeployAllEntries.updateIn(entries, packageId, () => ({ changeSetState, isPreviewWaived: false })),
  )
