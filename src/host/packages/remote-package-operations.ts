/*
 * Keeps at most one operation for each window and leads it through resolving and fetching packages
 * one after the other. A successful resolution parks its artifact under a random id, and a fetch
 * must present that id from the same window. Each request runs under both the operation's abort
 * controller and a time limit, and a timer ends an operation that is left alone. The phase of the
 * operation decides whether a request may start, what can be fetched and how a cancellation waits.
 */
import { randomUUID } from 'node:crypto'
import type { ChannelPayload } from '#core/contract/channels.ts'
import type { FetchReply, RegistryRefusal, ResolutionReply } from '#core/contract/package-channels.ts'
import type { RegistryFailure } from '#core/contract/registry-failure.ts'
import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import { Result } from '#core/values/result.ts'
import { resolvedVersionOf } from './direct-package-registry.ts'
import type { RemoteArtifact } from './remote/remote-artifact.ts'
import { fetchFailureOf, type RemotePackageHandlers } from './remote-package-access.ts'

/** The request of a window's document. */
export type OperationContext = {
  /** Owns the operation. */
  readonly window: object
  /** Throws when the document is gone. */
  assertCurrent(): void
  /**
   * Asks the same without throwing, for a look at the document of an earlier request.
   */
  isDocumentCurrent(): boolean
}

type OperationLimits = {
  /**
   * Counts attempts, so a resolution that fails uses one up too.
   */
  readonly resolutions: number
  /** For one request of an operation. */
  readonly requestSeconds: number
  /**
   * Runs from a successful resolution until its artifact can no longer be fetched.
   */
  readonly unfetchedMinutes: number
}

const LIMITS: OperationLimits = { resolutions: 100, requestSeconds: 5 * 60, unfetchedMinutes: 10 }

/** The next request of the same operation follows at once, or none does. */
const BETWEEN_REQUESTS_MS = 30_000

type Resolve = (
  handlers: RemotePackageHandlers,
  signal: AbortSignal,
) => Promise<Result<RemoteArtifact, RegistryFailure>>

/** What a window installs or updates: packages resolved and fetched one after the other. */
type Operation = {
  /**
   * Chosen by the caller and compared only within one window.
   */
  readonly id: string
  /**
   * Aborted by a cancellation, a closed window or a document that is gone, but not by the time
   * limit. That keeps the two reasons apart.
   */
  readonly controller: AbortController
  /** One for the whole operation, because it remembers what the sources have answered. */
  readonly handlers: Promise<RemotePackageHandlers>
  /**
   * Carried on from request to request and not reset while the operation lives.
   */
  resolutions: number
  /** That of its latest request. */
  context: OperationContext
  /**
   * Starting a request leaves 'resolved', so an artifact can be fetched once. The promise in
   * 'running' settles however the work ends, and an abort waits for it.
   */
  phase:
    | { readonly kind: 'running'; readonly finished: Promise<void> }
    | { readonly kind: 'resolved'; readonly resolutionId: string; readonly artifact: RemoteArtifact }
    | { readonly kind: 'idle' }
  /**
   * At most one timer is set, and none runs while a request is under way.
   */
  expiry?: NodeJS.Timeout
}

/** The remote packages that windows ask for, one operation a window. */
export class RemotePackageOperations {
  /**
   * A Map keeps its keys alive, so a window object is held until its operation has ended.
   */
  private readonly byWindow = new Map<object, Operation>()
  private readonly openSources: () => Promise<RemotePackageHandlers>
  private readonly limits: OperationLimits

  /** `openSources` is asked anew for each operation. */
  constructor(openSources: () => Promise<RemotePackageHandlers>, limits: OperationLimits = LIMITS) {
    this.openSources = openSources
    this.limits = limits
  }

  async resolve(operationId: string, context: OperationContext, resolve: Resolve): Promise<ResolutionReply> {
    context.assertCurrent()
    await this.abortForsakenRequest(context.window)
    // The document may have gone while the old request was being stopped.
    context.assertCurrent()
    // Nothing is awaited between this and the moment when run marks the operation as running. Two
    // requests of one window therefore cannot both get through.
    const operation = this.join(operationId, context)
    if (operation === undefined) return { kind: 'refused', refusal: { kind: 'busy' } }
    const { resolutions: limit } = this.limits
    // Checked before counting: with a limit of 100, the request after the hundredth is refused.
    if (operation.resolutions === limit) return { kind: 'refused', refusal: { kind: 'resolutionLimit', limit } }
    operation.resolutions += 1
    // The handlers are awaited inside the work, so that sources which fail to open end the
    // operation too.
    const { outcome, refusal } = await this.run(operation, async (signal) => resolve(await operation.handlers, signal))
    // Rejects even when a release was found. The operation then stays idle until its timer ends
    // it.
    context.assertCurrent()
    if (outcome.kind === 'failure') {
      return refusal === undefined ? { kind: 'failure', error: outcome.error } : { kind: 'refused', refusal }
    }
    const resolutionId = randomUUID()
    const artifact = outcome.value
    // An operation that was cancelled while its work still succeeded has left the map, and must
    // not get a new timer.
    if (this.byWindow.get(context.window) === operation) {
      operation.phase = { kind: 'resolved', resolutionId, artifact }
      // Replaces the short timer that run has set: 10 minutes are 600,000 milliseconds.
      this.expireAfter(operation, this.limits.unfetchedMinutes * 60_000)
    }
    return { kind: 'success', versionInfo: resolvedVersionOf(resolutionId, artifact) }
  }

  async fetchRemotePackageThroughMain(
    { resolutionId, keepPinned = [] }: ChannelPayload<'registryFetchPackage'>,
    context: OperationContext,
  ): Promise<FetchReply> {
    context.assertCurrent()
    const operation = this.byWindow.get(context.window)
    // One answer covers an operation that has ended, an id that was already used, one replaced by
    // a later resolution and one from another window.
    if (operation?.phase.kind !== 'resolved' || operation.phase.resolutionId !== resolutionId) {
      return { kind: 'refused', refusal: { kind: 'resolutionExpired', minutes: this.limits.unfetchedMinutes } }
    }
    // Restored before the work starts, so a broken pin costs no request. It ends the whole
    // operation and not just this fetch.
    const pins = Result.traverse(keepPinned, ProjectLockEntry.restore)
    if (pins.kind === 'failure') {
      this.end(operation)
      return { kind: 'failed', errors: [{ message: 'Invalid lock entry' }], warnings: [] }
    }
    // Must be read before run, which overwrites the phase and with it the artifact.
    const { artifact } = operation.phase
    // From now on this document decides whether the request counts as forsaken.
    operation.context = context
    const { outcome, refusal } = await this.run(operation, async (signal) =>
      (await operation.handlers).fetch(artifact, {
        signal,
        keepPinned: pins.value,
        assertAuthorized: context.assertCurrent,
      }),
    )
    if (outcome.kind === 'failure') {
      // Comes first because an aborted handler also reports a failure, and a cancellation outranks
      // both the time limit and the errors.
      if (operation.controller.signal.aborted) return { kind: 'cancelled' }
      if (refusal !== undefined) return { kind: 'refused', refusal }
      const { errors, warnings } = outcome.error
      return { kind: 'failed', errors, warnings: warnings.map(fetchFailureOf) }
    }
    // The package may be in the cache by now, but a document that is gone gets no reply about it.
    context.assertCurrent()
    const { package: pkg, lockEntry, warnings } = outcome.value
    return {
      kind: 'fetched',
      package: packageToSnapshotDto(pkg),
      lockEntry: ProjectLockEntry.toSnapshotDto(lockEntry),
      warnings: warnings.map(fetchFailureOf),
    }
  }

  /** Comes back when the operation has ended. False when the window has no such operation. */
  async cancel(operationId: string, { window, assertCurrent }: OperationContext): Promise<boolean> {
    // Called without its object, as it also is when handed on as assertAuthorized, so an
    // implementation must not depend on 'this'.
    assertCurrent()
    const operation = this.byWindow.get(window)
    // A late cancellation of an earlier operation must not hit the one that has followed it.
    if (operation?.id !== operationId) return false
    await this.abort(operation)
    return true
  }

  /** For a window that has closed. */
  revokeOwner(window: object): void {
    const operation = this.byWindow.get(window)
    // Nobody waits here. A running operation leaves the map once its work has settled.
    if (operation !== undefined) void this.abort(operation)
  }

  /** A page that was reloaded cannot cancel what it has begun. */
  private async abortForsakenRequest(window: object): Promise<void> {
    const present = this.byWindow.get(window)
    // Only a running request blocks the window. One whose document is still there is left alone,
    // and the newcomer is then told 'busy'.
    if (present?.phase.kind === 'running' && !present.context.isDocumentCurrent()) await this.abort(present)
  }

  /** Nothing while the window has another request under way. */
  private join(operationId: string, context: OperationContext): Operation | undefined {
    const { window } = context
    const present = this.byWindow.get(window)
    // This holds for the same operation id as well: requests of one operation do not overlap.
    if (present?.phase.kind === 'running') return undefined
    // The same operation goes on with its count and its handlers, which remember earlier answers.
    if (present?.id === operationId) {
      present.context = context
      return present
    }
    // Another id gives up what the window had resolved but not fetched.
    if (present !== undefined) this.end(present)
    const operation: Operation = {
      id: operationId,
      controller: new AbortController(),
      handlers: this.openSources(),
      resolutions: 0,
      context,
      phase: { kind: 'idle' },
    }
    this.byWindow.set(window, operation)
    return operation
  }

  /** The refusal tells of a time limit that ended the work. */
  private async run<T, E>(
    operation: Operation,
    work: (signal: AbortSignal) => Promise<Result<T, E>>,
  ): Promise<{ readonly outcome: Result<T, E>; readonly refusal: RegistryRefusal | undefined }> {
    // A timer left from the previous request could otherwise drop the operation in the middle of
    // its work, for example after 30 seconds of a download that may take 300.
    clearTimeout(operation.expiry)
    const { requestSeconds: seconds } = this.limits
    // Made anew for each request and kept apart from the controller, so that it can be asked
    // afterwards whether time ran out.
    const deadline = AbortSignal.timeout(seconds * 1000)
    const finished = Promise.withResolvers<void>()
    // Set before the work begins, so a cancellation finds a promise to wait for.
    operation.phase = { kind: 'running', finished: finished.promise }
    try {
      const outcome = await work(AbortSignal.any([operation.controller.signal, deadline]))
      operation.phase = { kind: 'idle' }
      // An aborted controller cannot be used again, so the operation must not wait for another
      // request.
      if (operation.controller.signal.aborted) this.end(operation)
      else this.expireAfter(operation, BETWEEN_REQUESTS_MS)
      // The deadline may also have passed just as the work succeeded, so callers look at the
      // refusal only after a failure.
      return { outcome, refusal: deadline.aborted ? { kind: 'timeLimit', seconds } : undefined }
    } catch (error) {
      // Work that throws leaves no operation behind, and the window can begin a new one.
      this.end(operation)
      throw error
    } finally {
      // Comes after the phase and the map are up to date, so whoever waited for the end finds the
      // window free.
      finished.resolve()
    }
  }

  private async abort(operation: Operation): Promise<void> {
    // Running work is only told to stop here; run itself ends the operation when the work settles.
    // With nothing running, it is ended directly.
    operation.controller.abort()
    if (operation.phase.kind === 'running') await operation.phase.finished
    else this.end(operation)
  }

  private expireAfter(operation: Operation, milliseconds: number): void {
    clearTimeout(operation.expiry)
    // The timer does not keep the process alive.
    operation.expiry = setTimeout(() => this.end(operation), milliseconds).unref()
  }

  private end(operation: Operation): void {
    clearTimeout(operation.expiry)
    const { window } = operation.context
    // The window may already have a newer operation, which a late end of the old one must not
    // remove. That also makes a second call harmless.
    if (this.byWindow.get(window) === operation) this.byWindow.delete(window)
  }
}
