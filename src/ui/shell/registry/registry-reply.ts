import type {
  FetchReply,
  PackageFetchFailure,
  RegistryRefusal,
  ResolutionReply,
  ResolvedVersion,
} from '#core/contract/package-channels.ts'
import type { FetchedPackage } from '#core/editing/packages/package-registry.ts'
import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { restorePackage } from '#core/model/packages/package-snapshot.ts'
import {
  ApplicationError,
  type TypedValidationError,
  typedValidationError,
} from '#core/values/errors/application-error.ts'
import { type Diagnostic, DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import { joinMessages } from '#core/values/errors/diagnostic-texts.ts'
import type { PlainDisplayError } from '#core/values/errors/display-error.ts'
import type { RestorePath } from '#core/values/errors/restore-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import { hostContractBroken } from '#ui/shell/host-reply.ts'

/** The user or the window has ended the operation; nobody is told. */
export type Cancelled = { readonly kind: 'cancelled' }

export const CANCELLED: Cancelled = { kind: 'cancelled' }

/** Why a step of a registry operation gave nothing. */
export type OperationFailure = PlainDisplayError | Cancelled

export const registryBusy: TypedValidationError = refused('remotePackage.registryBusy')

function refused(
  code: Extract<TypedValidationError['code'], `remotePackage.registry${string}`>,
  context?: Readonly<Record<string, string>>,
): TypedValidationError {
  return typedValidationError({ field: 'registry', code, ...(context && { context }) })
}

export function operationRefusal(refusal: RegistryRefusal): PlainDisplayError {
  switch (refusal.kind) {
    case 'busy':
      return registryBusy
    case 'resolutionLimit':
      return refused('remotePackage.registryResolutionLimit', { limit: String(refusal.limit) })
    case 'timeLimit':
      return refused('remotePackage.registryTimeLimit', { seconds: String(refusal.seconds) })
    case 'resolutionExpired':
      return refused('remotePackage.registryResolutionExpired', { minutes: String(refusal.minutes) })
    default:
      return assertNever(refusal)
  }
}

export function readResolutionReply(reply: ResolutionReply): Result<ResolvedVersion, PlainDisplayError> {
  switch (reply.kind) {
    case 'refused':
      return Result.failure(operationRefusal(reply.refusal))
    case 'failure':
      return Result.failure(ApplicationError.registryError(reply.error.message, reply.error.reason))
    case 'success':
      return Result.success(reply.versionInfo)
    default:
      return assertNever(reply)
  }
}

export function readFetchReply(reply: FetchReply): DiagnosticResult<FetchedPackage, OperationFailure> {
  switch (reply.kind) {
    case 'cancelled':
      return DiagnosticResult.failure(CANCELLED)
    case 'refused':
      return DiagnosticResult.failure(operationRefusal(reply.refusal))
    case 'failed':
      return fetchFailure(reply.errors, warningsOf(reply))
    case 'fetched':
      return fetchedPackage(reply, warningsOf(reply))
    default:
      return assertNever(reply)
  }
}

const warningsOf = ({ warnings }: { readonly warnings: readonly PackageFetchFailure[] }): readonly Diagnostic[] =>
  warnings.map((warning) => diagnosticOf(warning, 'warning'))

/** All messages, with the reason of the first failure. Without a reason each is told in the user's language. */
function fetchFailure(errors: readonly PackageFetchFailure[], warnings: readonly Diagnostic[]) {
  const message = joinMessages(errors.map((error) => error.message))
  const reason = errors[0]?.reason
  const told = reason === undefined ? errors.map((error) => diagnosticOf(error, 'error')) : []
  return DiagnosticResult.failure(ApplicationError.registryError(message, reason), [...told, ...warnings])
}

function fetchedPackage(
  reply: Extract<FetchReply, { readonly kind: 'fetched' }>,
  warnings: readonly Diagnostic[],
): DiagnosticResult<FetchedPackage, PlainDisplayError> {
  const restored = restorePackage(reply.package)
  const refusal = restored.kind === 'failure' ? restored.error : restored.rejections[0]
  if (restored.kind === 'failure' || refusal !== undefined) return brokenAt('package', refusal?.path)
  const lockEntry = ProjectLockEntry.restore(reply.lockEntry)
  if (lockEntry.kind === 'failure') return brokenAt('lockEntry', lockEntry.error.path)
  return DiagnosticResult.success({ package: restored.value, lockEntry: lockEntry.value }, warnings)
}

const brokenAt = (part: 'package' | 'lockEntry', path: RestorePath = []) =>
  DiagnosticResult.failure(hostContractBroken('registryFetchPackage', [part, ...path]))

const diagnosticOf = (
  { message, localization }: PackageFetchFailure,
  severity: Diagnostic['severity'],
): Diagnostic => ({
  code: 'remotePackage.fetch',
  severity,
  message,
  ...(localization && { messageKey: localization.messageKey, metadata: localization.params }),
})
