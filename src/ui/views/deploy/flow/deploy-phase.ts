import { type DeployTarget, isBackendRegion } from '#core/contract/backend.ts'
import type { AccountProjects } from '#core/contract/deploy-channels.ts'
import type { ProjectGap } from '#core/deploy/template/preparation/project-gaps.ts'
import type { Project } from '#core/model/project/project.ts'
import type { DisplayError } from '#core/values/errors/display-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/** What is deployed. */
export type DeployScope = { readonly kind: 'all' } | { readonly kind: 'package'; readonly packageId: PackageId }

/** What the user looks through before anything is sent. */
export type DeployReview = {
  readonly target: DeployTarget
  readonly scope: DeployScope
  /** As its folder held it. The templates of the entries were built from this revision, and exactly they are sent. */
  readonly project: Project
}

/** What goes on once the user has signed in. */
export type SignInResume =
  | { readonly kind: 'fresh'; readonly scope: DeployScope }
  | { readonly kind: 'previewing' | 'stopped'; readonly review: DeployReview }

/** A remembered target that could not be reached any more. */
export type TargetFailure = { readonly target: DeployTarget; readonly error: DisplayError }

/** Where a deployment stands. */
export type DeployAllPhase =
  | { readonly kind: 'idle' }
  /** The project is saved and read once more; then its templates are built, one package after the other. */
  | {
      readonly kind: 'preparing'
      readonly scope: DeployScope
      readonly progress: { readonly done: number; readonly total: number } | null
    }
  /** The project is not whole, so that nothing of it may be sent. */
  | { readonly kind: 'refused'; readonly scope: DeployScope; readonly gaps: readonly ProjectGap[] }
  | { readonly kind: 'authenticating'; readonly resume: SignInResume }
  /** The target is looked for, or the right to deploy to it. */
  | { readonly kind: 'acquiringTarget'; readonly scope: DeployScope }
  | {
      readonly kind: 'selectingProject'
      readonly scope: DeployScope
      readonly account: AccountProjects
      readonly rememberedTargetFailure: TargetFailure | null
    }
  | {
      readonly kind: 'previewing'
      readonly review: DeployReview
      /** Not sent, because its stack has changed since the user has confirmed the review. */
      readonly outdatedPackage: PackageId | undefined
    }
  /** The right to deploy is asked for again, for a review that is there. */
  | { readonly kind: 'resuming'; readonly origin: 'authenticating' | 'stopped'; readonly review: DeployReview }
  /** `isStopping`: no further package is sent, and the running one is waited for. */
  | { readonly kind: 'deploying'; readonly review: DeployReview; readonly isStopping: boolean }
  /** Without an error the user has stopped it, or a package has failed and says why itself. */
  | { readonly kind: 'stopped'; readonly review: DeployReview; readonly error: DisplayError | null }
  /** No review was opened; there is no target where even the list of projects could not be had. */
  | {
      readonly kind: 'stopped'
      readonly review: null
      readonly target: DeployTarget | null
      readonly scope: DeployScope
      readonly error: DisplayError
    }
  | { readonly kind: 'completed'; readonly review: DeployReview }

/** One for each region of each project, also where the backend names one twice. */
export function targetsOf({ projects }: AccountProjects): readonly DeployTarget[] {
  const targets = projects.flatMap(({ name: projectName, regions }) =>
    regions.filter(isBackendRegion).map((region): DeployTarget => ({ projectName, region })),
  )
  return [...new Map(targets.map((target) => [`${target.region} ${target.projectName}`, target])).values()]
}

export const IDLE: DeployAllPhase = { kind: 'idle' }

export function scopeOfPhase(phase: DeployAllPhase): DeployScope | undefined {
  switch (phase.kind) {
    case 'idle':
      return undefined
    case 'preparing':
    case 'refused':
    case 'acquiringTarget':
    case 'selectingProject':
      return phase.scope
    case 'authenticating':
      return phase.resume.kind === 'fresh' ? phase.resume.scope : phase.resume.review.scope
    case 'previewing':
    case 'resuming':
    case 'deploying':
    case 'completed':
      return phase.review.scope
    case 'stopped':
      return phase.review === null ? phase.scope : phase.review.scope
    default:
      return assertNever(phase)
  }
}
