import type { DeployTarget } from '#core/contract/backend.ts'
import { isSignInExpired } from '#core/deploy/sending/stack-status-watch.ts'
import type { Project } from '#core/model/project/project.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { Result } from '#core/values/result.ts'
import type { DeploySession } from '#ui/shell/backend/deploy-session.ts'
import { fetchReviewChangeSets } from './change-sets.ts'
import { DeployAllEntries } from './deploy-entries.ts'
import {
  type DeployReview,
  type DeployScope,
  type SignInResume,
  type TargetFailure,
  targetsOf,
} from './deploy-phase.ts'
import type { DeployAllFlowContext } from './flow-store.ts'
import { prepareDeployReview } from './review.ts'

/** Without a target that is chosen, the remembered one. */
export function knownTarget({ targetChoice, owner, services }: DeployAllFlowContext): DeployTarget | undefined {
  if (typeof targetChoice === 'object') return targetChoice
  return owner && services.rememberedTarget(owner)
}

/** Begins anew with what the folder holds. */
export async function startFlow(flow: DeployAllFlowContext, scope: DeployScope): Promise<void> {
  const { services } = flow
  const owner = flow.owner ?? services.captureOwner()
  if (!owner?.isActive()) return flow.end()
  const isWanted = flow.begin(owner, { kind: 'preparing', scope, progress: null })
  const read = await services.readProject(owner)
  if (!isWanted()) return
  if (read === undefined) return flow.end()
  const { project, gaps } = read
  if (gaps.length > 0) return flow.setPhase({ kind: 'refused', scope, gaps })
  const target = flow.targetChoice === 'ask' ? undefined : knownTarget(flow)
  if (target === undefined) return selectTarget(flow, scope, { project })
  return acquireTargetAndPreview(flow, { target, scope, project, isRemembered: flow.targetChoice === undefined })
}

type Selection = {
  /** Of a review that may follow at once, where there is nothing to choose. */
  readonly project?: Project
  readonly rememberedTargetFailure?: TargetFailure
}

/** Lists what the account may deploy to. Only an expired sign-in asks the user to sign in. */
export async function selectTarget(
  flow: DeployAllFlowContext,
  scope: DeployScope,
  { project, rememberedTargetFailure }: Selection = {},
): Promise<void> {
  flow.setPhase({ kind: 'acquiringTarget', scope })
  const isWanted = flow.watchLifecycle()
  const listed = await flow.services.account.listProjects()
  if (!isWanted()) return
  if (listed.kind === 'failure') {
    const { error } = listed
    if (isSignInExpired(error)) return flow.expireAuthentication({ kind: 'fresh', scope })
    return flow.setPhase({ kind: 'stopped', review: null, target: null, scope, error })
  }
  const { value: account } = listed
  const [target, ...others] = targetsOf(account)
  if (target !== undefined && others.length === 0 && project !== undefined) {
    return acquireTargetAndPreview(flow, { target, scope, project, isRemembered: false })
  }
  flow.setPhase({ kind: 'selectingProject', scope, account, rememberedTargetFailure: rememberedTargetFailure ?? null })
}

/**
 * Publishes a session for the target. Nothing when the sign-in has expired, which leads to the sign-in, or when nobody
 * wants the session any more.
 */
export async function acquireDeploySession(
  flow: DeployAllFlowContext,
  target: DeployTarget,
  resume: SignInResume,
): Promise<Result<DeploySession, DisplayError> | undefined> {
  const isWanted = flow.watchLifecycle()
  const acquired = await flow.services.account.acquireForDeploy(target)
  if (!isWanted() || !flow.owner?.isActive()) {
    if (acquired.kind === 'success') acquired.value.release()
    // The user has gone to another project.
    if (isWanted()) flow.end()
    return undefined
  }
  if (acquired.kind === 'success') flow.publishSession(acquired.value)
  else if (isSignInExpired(acquired.error)) return void flow.expireAuthentication(resume)
  return acquired
}

type TargetRequest = {
  readonly target: DeployTarget
  readonly scope: DeployScope
  readonly project: Project
  readonly isRemembered: boolean
}

async function acquireTargetAndPreview(
  flow: DeployAllFlowContext,
  { target, scope, project, isRemembered }: TargetRequest,
): Promise<void> {
  const { services } = flow
  flow.setPhase({ kind: 'acquiringTarget', scope })
  const acquired = await acquireDeploySession(flow, target, { kind: 'fresh', scope })
  if (acquired === undefined) return
  if (acquired.kind === 'failure') {
    const { error } = acquired
    if (isRemembered) return selectTarget(flow, scope, { rememberedTargetFailure: { target, error } })
    return flow.setPhase({ kind: 'stopped', review: null, target, scope, error })
  }
  const isWanted = flow.watchLifecycle()
  const entries = await prepareDeployReview({
    project,
    catalog: services.catalog(),
    scope,
    schedule: services.schedule,
    onProgress(done, total) {
      if (isWanted()) flow.setPhase({ kind: 'preparing', scope, progress: { done, total } })
      return isWanted()
    },
  })
  if (!isWanted()) return
  if (entries === undefined) return flow.end()
  if (flow.owner !== undefined) services.rememberTarget(flow.owner, target)
  flow.setEntries(() => entries)
  openReview(flow, { target, scope, project })
}

/** Also anew, when a part of it was sent already: that is not compared again. */
export function openReview(flow: DeployAllFlowContext, review: DeployReview, outdatedPackage?: PackageId): void {
  flow.setEntries((entries) => entries.map(DeployAllEntries.withoutSentChanges))
  flow.setPhase({ kind: 'previewing', review, outdatedPackage })
  void fetchReviewChangeSets(flow, review)
}

/** With a fresh session the user finds the review, or the stopped deployment, where the old one has left it. */
export async function resumeReviewAfterSignIn(
  flow: DeployAllFlowContext,
  resume: Extract<SignInResume, { readonly review: DeployReview }>,
): Promise<void> {
  const { review } = resume
  flow.setPhase({ kind: 'resuming', origin: 'authenticating', review })
  const acquired = await acquireDeploySession(flow, review.target, resume)
  if (acquired === undefined) return
  if (acquired.kind === 'failure') flow.setPhase({ kind: 'stopped', review, error: acquired.error })
  else if (resume.kind === 'stopped') flow.setPhase({ kind: 'stopped', review, error: null })
  else openReview(flow, review)
}
