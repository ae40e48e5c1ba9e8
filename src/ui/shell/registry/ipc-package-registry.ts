import type { HostBridge } from '#core/contract/channels.ts'
import type { ResolutionReply, ResolvedVersion } from '#core/contract/package-channels.ts'
import type { PackageRegistry } from '#core/editing/packages/package-registry.ts'
import { ProjectSnapshotCodec } from '#core/model/project/project-snapshot-codec.ts'
import type { TypedValidationError } from '#core/values/errors/application-error.ts'
import { DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { hostFailure } from '#ui/shell/host-reply.ts'
import { operations } from './operation-tracker.ts'
import {
  CANCELLED,
  type Cancelled,
  type OperationFailure,
  readFetchReply,
  readResolutionReply,
  registryBusy,
} from './registry-reply.ts'

export type OperationOutcome<Value> = Result<Value, TypedValidationError | Cancelled>

type IpcPackageRegistry = {
  /** Runs all that `body` does with its registry as one operation, which ends with the signal. */
  runOperation<Value>(
    body: (registry: PackageRegistry<OperationFailure>) => Promise<Value>,
    signal?: AbortSignal,
  ): Promise<OperationOutcome<Value>>
}

/** Package sources as the host reaches them. */
export const createIpcPackageRegistry = (): IpcPackageRegistry => ({
  async runOperation(body, signal) {
    if (signal?.aborted) return Result.failure(CANCELLED)
    const operationId = crypto.randomUUID()
    if (!operations.activate(operationId)) return Result.failure(registryBusy)
    const cancel = () => operations.cancel(operationId)
    signal?.addEventListener('abort', cancel, { once: true })
    try {
      await operations.cancellationsSettled(signal)
      if (!operations.isActive(operationId)) return Result.failure(CANCELLED)
      const value = await body(operationRegistry(requireHostBridge(), operationId))
      return operations.isActive(operationId) ? Result.success(value) : Result.failure(CANCELLED)
    } finally {
      signal?.removeEventListener('abort', cancel)
      operations.complete(operationId)
    }
  },
})

const operationRegistry = (bridge: HostBridge, operationId: string): PackageRegistry<OperationFailure> => ({
  resolveVersion: (source, range) =>
    resolveThroughMain(operationId, () =>
      bridge.registryResolveVersion({ source, ...(range !== undefined && { range }), operationId }),
    ),

  resolveDeclared({ packageId, source, versionRange }) {
    const range = versionRange?.trim() ?? ''
    return resolveThroughMain(operationId, () =>
      bridge.registryResolveDeclared({ source, packageId, ...(range !== '' && { range }), operationId }),
    )
  },

  resolveLocked(pinned) {
    const [lockEntry] = ProjectSnapshotCodec.toHostLockEntries([pinned])
    if (lockEntry === undefined) return invariantViolation('Invariant violation: lock entry snapshot missing')
    return resolveThroughMain(operationId, () => bridge.registryResolveLocked({ lockEntry, operationId }))
  },

  async fetchPackage({ resolutionId }, keepPinned) {
    if (!operations.isActive(operationId)) return DiagnosticResult.failure(CANCELLED)
    if (operations.resolutionOf(operationId) !== resolutionId) {
      return invariantViolation('Invariant violation: only the version that was resolved last is fetched')
    }
    return fetchPackageThroughMain(bridge, operationId, {
      resolutionId,
      keepPinned: ProjectSnapshotCodec.toHostLockEntries(keepPinned),
    })
  },
})

/** What the host answers once the operation is over no longer matters, whatever it is. */
async function resolveThroughMain(
  operationId: string,
  call: () => Promise<ResolutionReply>,
): Promise<Result<ResolvedVersion, OperationFailure>> {
  if (!operations.isActive(operationId)) return Result.failure(CANCELLED)
  operations.clearResolution(operationId)
  let reply: ResolutionReply
  try {
    reply = await call()
  } catch (thrown) {
    return Result.failure(operations.isActive(operationId) ? hostFailure(thrown) : CANCELLED)
  }
  if (!operations.isActive(operationId)) return Result.failure(CANCELLED)
  const resolved = readResolutionReply(reply)
  if (resolved.kind === 'success') operations.bindResolution(operationId, resolved.value.resolutionId)
  return resolved
}

async function fetchPackageThroughMain(
  bridge: HostBridge,
  operationId: string,
  request: Parameters<HostBridge['registryFetchPackage']>[0],
) {
  try {
    const reply = await bridge.registryFetchPackage(request)
    return operations.isActive(operationId) ? readFetchReply(reply) : DiagnosticResult.failure(CANCELLED)
  } catch (thrown) {
    return DiagnosticResult.failure(operations.isActive(operationId) ? hostFailure(thrown) : CANCELLED)
  }
}
