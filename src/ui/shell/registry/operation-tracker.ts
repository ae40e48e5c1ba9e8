import { invariantViolation } from '#core/values/invariant.ts'
import { requireHostBridge } from '#ui/shell/bridge.ts'

/** At most one registry operation runs in a window at a time. */
type OperationTracker = {
  /** False while another operation is active. */
  activate(operationId: string): boolean
  isActive(operationId: string): boolean
  /** The operation is over at once; the host is told and winds it down. */
  cancel(operationId: string): void
  complete(operationId: string): void
  /** Until then the host would take the next operation for a second one. Ends early when the signal aborts. */
  cancellationsSettled(signal?: AbortSignal): Promise<void>
  /** The version that the host has resolved last for the operation, which is the only one that it fetches. */
  bindResolution(operationId: string, resolutionId: string): void
  clearResolution(operationId: string): void
  resolutionOf(operationId: string): string | undefined
}

/** `cancelAtHost` resolves when the host has ended the operation. */
function createOperationTracker(cancelAtHost: (operationId: string) => Promise<unknown>): OperationTracker {
  let active: { readonly operationId: string; resolutionId?: string | undefined } | undefined
  const cancellations = new Set<Promise<unknown>>()
  const isActive = (operationId: string): boolean => active?.operationId === operationId
  const bind = (operationId: string, resolutionId: string | undefined): void => {
    if (!isActive(operationId)) invariantViolation('Invariant violation: only an active operation resolves')
    active = { operationId, resolutionId }
  }
  return {
    activate(operationId) {
      if (active !== undefined) return false
      active = { operationId }
      return true
    },
    isActive,
    cancel(operationId) {
      if (!isActive(operationId)) return
      active = undefined
      const cancellation = cancelAtHost(operationId).catch((reason) =>
        console.warn('The host could not cancel a registry operation:', reason),
      )
      cancellations.add(cancellation)
      cancellation.then(() => cancellations.delete(cancellation))
    },
    complete(operationId) {
      if (isActive(operationId)) active = undefined
    },
    async cancellationsSettled(signal) {
      const settled = Promise.all(cancellations)
      if (signal === undefined) return void (await settled)
      const aborted = Promise.withResolvers<void>()
      const onAbort = () => aborted.resolve()
      signal.addEventListener('abort', onAbort)
      if (signal.aborted) onAbort()
      await Promise.race([settled, aborted.promise])
      signal.removeEventListener('abort', onAbort)
    },
    bindResolution: bind,
    clearResolution: (operationId) => bind(operationId, undefined),
    resolutionOf: (operationId) => (isActive(operationId) ? active?.resolutionId : undefined),
  }
}

export const operations = createOperationTracker((operationId) =>
  requireHostBridge().registryCancelOperation({ operationId }),
)
