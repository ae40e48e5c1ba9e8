/**
 * How the window deploys. The flow outlives its page, so that its state is one store and each step a plain function
 * over it. It saves the project and takes in what its folder holds, looks for the target, builds the templates one
 * after another, and compares each with its stack. The backend tells which resources a template changes, and the template
 * that the stack has now, which rows inside them (`changed-rows.ts`). `planDeployment` says what "Deploy" would do, or
 * the first reason why it is off; the dialogs draw that and decide nothing.
 *
 * `runDeployment` sends one package after another. Only what the stack says makes a package that was sent completed or
 * failed; after a lost answer, an expired sign-in or a night of sleep the next run goes on where the last one ended.
 * Right before it is sent each package is compared once more, and what it would delete beyond the reviewed leads back
 * to the review. The host keeps the tokens: a sign-in belongs to the window, the right to deploy to the page that
 * asked for it.
 */

import { createStore } from 'zustand/vanilla'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { DeployTarget } from '#core/contract/backend.ts'
import type { WatchClock } from '#core/deploy/sending/stack-status-watch.ts'
import type { ProjectGap } from '#core/deploy/template/preparation/project-gaps.ts'
import type { Project } from '#core/model/project/project.ts'
import type { KvxAccountAdapter } from '#ui/shell/backend/account-adapter.ts'
import type { DeploySession } from '#ui/shell/backend/deploy-session.ts'
import type { DeployAllEntry, DeployOperation } from './deploy-entries.ts'
import { type DeployAllPhase, IDLE, type SignInResume } from './deploy-phase.ts'

/** What the dialogs draw. */
export type DeployFlowState = {
  readonly phase: DeployAllPhase
  readonly entries: readonly DeployAllEntry[]
  /** The tab whose project is deployed; null while nothing is. */
  readonly tabId: string | null
}

/** A project as its folder holds it. */
export type ProjectToDeploy = { readonly project: Project; readonly gaps: readonly ProjectGap[] }

/** The tab from which a deployment was started. */
export type FlowOwner = { readonly tabId: string; isActive(): boolean }

/** What the flow needs of the window. */
export type DeployFlowServices = {
  readonly account: KvxAccountAdapter
  readonly clock: WatchClock
  readonly catalog: () => Catalog
  /** Nothing without an open project. */
  captureOwner(): FlowOwner | undefined
  /** Saves the project and reads its folder once more. Nothing when that failed or was cancelled, which is told. */
  readProject(owner: FlowOwner): Promise<ProjectToDeploy | undefined>
  /** Runs what would freeze the window, one after the other. */
  schedule(compute: () => void): Promise<void>
  rememberedTarget(owner: FlowOwner): DeployTarget | undefined
  rememberTarget(owner: FlowOwner, target: DeployTarget): void
  /** Remembers what a stack has now. */
  noteArrival(owner: FlowOwner, target: DeployTarget, arrived: DeployOperation): void
}

const NOTHING: DeployFlowState = { phase: IDLE, entries: [], tabId: null }

/** Ends a run early, in two steps. */
type RunControl = { readonly stopping: AbortController; readonly leaving: AbortController }

/** A deployment of this window, whatever page is shown. Each step reads the present state from it. */
export class DeployAllFlowContext {
  readonly services: DeployFlowServices
  readonly store = createStore<DeployFlowState>()(() => NOTHING)
  owner: FlowOwner | undefined
  run: RunControl | undefined
  /**
   * Where the user wants to deploy to; "ask" after "Change target…". Until then it is the remembered target. It outlives a
   * sign-in and "Try again": nobody who has chosen another target is led back to the old one.
   */
  targetChoice: DeployTarget | 'ask' | undefined
  /** Raised when all that is under way counts for nothing any more. */
  lifecycleGeneration = 0
  /** Raised when comparisons that are under way count for nothing any more. */
  previewGeneration = 0
  /** The last comparison that was asked for, by package. */
  readonly comparisons = new Map<string, symbol>()
  #session: DeploySession | undefined

  constructor(services: DeployFlowServices) {
    this.services = services
  }

  get phase(): DeployAllPhase {
    return this.store.getState().phase
  }

  get entries(): readonly DeployAllEntry[] {
    return this.store.getState().entries
  }

  get session(): DeploySession | undefined {
    return this.#session
  }

  setPhase(phase: DeployAllPhase): void {
    this.store.setState({ phase })
  }

  setEntries(change: (entries: readonly DeployAllEntry[]) => readonly DeployAllEntry[]): void {
    const { entries } = this.store.getState()
    const changed = change(entries)
    if (changed !== entries) this.store.setState({ entries: changed })
  }

  /** There is at most one: whichever way leads to a new one releases the last. */
  publishSession(session: DeploySession): void {
    this.releaseSession()
    this.#session = session
  }

  releaseSession(): void {
    this.#session?.release()
    this.#session = undefined
  }

  expireAuthentication(resume: SignInResume): void {
    this.previewGeneration += 1
    this.releaseSession()
    this.setPhase({ kind: 'authenticating', resume })
  }

  /** Gives what tells whether the new beginning still counts. */
  begin(owner: FlowOwner, phase: DeployAllPhase): () => boolean {
    this.#leave()
    this.owner = owner
    this.store.setState({ phase, entries: [], tabId: owner.tabId })
    return this.watchLifecycle()
  }

  /** Tells whether what is under way still counts. */
  watchLifecycle(): () => boolean {
    const generation = this.lifecycleGeneration
    return () => generation === this.lifecycleGeneration
  }

  end(): void {
    this.#leave()
    this.targetChoice = undefined
    this.store.setState(NOTHING)
  }

  #leave(): void {
    this.lifecycleGeneration += 1
    this.previewGeneration += 1
    this.run?.leaving.abort()
    this.run = undefined
    this.owner = undefined
    this.comparisons.clear()
    this.releaseSession()
  }
}
