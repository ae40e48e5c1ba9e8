import type { ResolvedVersion } from '#core/contract/package-channels.ts'
import { registryFailureReason } from '#core/contract/registry-failure.ts'
import type { FetchedPackage } from '#core/editing/packages/package-registry.ts'
import { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import { restorePackage } from '#core/model/packages/package-snapshot.ts'
import {
  ApplicationError,
  type TypedValidationError,
  typedValidationError,
} from '#core/values/errors/application-error.ts'
import { type Diagnostic, DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import type { PlainDisplayError } from '#core/values/errors/display-error.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { Result } from '#core/values/result.ts'
import { brokenReply, hostContractBroken, isMessageLocalization } from '#ui/shell/host-reply.ts'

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

export function operationRefusal(refusal: unknown): PlainDisplayError {
  if (!isPlainObject(refusal)) return hostContractBroken('the registry refusal')
  const { kind, limit, seconds, minutes } = refusal
  switch (kind) {
    case 'busy':
      return registryBusy
    case 'resolutionLimit':
      return typeof limit === 'number'
        ? refused('remotePackage.registryResolutionLimit', { limit: String(limit) })
        : hostContractBroken('the registry limit', limit)
    case 'timeLimit':
      return typeof seconds === 'number'
        ? refused('remotePackage.registryTimeLimit', { seconds: String(seconds) })
        : hostContractBroken('the registry time limit', seconds)
    case 'resolutionExpired':
      return typeof minutes === 'number'
        ? refused('remotePackage.registryResolutionExpired', { minutes: String(minutes) })
        : hostContractBroken('the registry expiry', minutes)
    default:
      return hostContractBroken('the registry refusal kind', kind)
  }
}

export function readResolutionReply(reply: unknown): Result<ResolvedVersion, PlainDisplayError> {
  if (!isPlainObject(reply)) return Result.failure(hostContractBroken('the registry result'))
  switch (reply.kind) {
    case 'refused':
      return Result.failure(operationRefusal(reply.refusal))
    case 'failure':
      return Result.failure(registryErrorFrom(reply.error))
    case 'success':
      return isResolvedVersion(reply.versionInfo)
        ? Result.success(reply.versionInfo)
        : Result.failure(hostContractBroken('the resolved version'))
    default:
      return Result.failure(hostContractBroken('the registry result kind', reply.kind))
  }
}

const isResolvedVersion = (value: unknown): value is ResolvedVersion =>
  isPlainObject(value) &&
  typeof value.resolutionId === 'string' &&
  typeof value.version === 'string' &&
  (value.commitSha === undefined || typeof value.commitSha === 'string')

function registryErrorFrom(error: unknown): PlainDisplayError {
  if (!isPlainObject(error) || typeof error.message !== 'string') return hostContractBroken('the registry failure')
  const { message, reason: given } = error
  if (given === undefined) return ApplicationError.registryError(message)
  const reason = registryFailureReason.safeParse(given)
  return reason.success
    ? ApplicationError.registryError(message, reason.data)
    : hostContractBroken('the registry failure reason', given)
}

export function readFetchReply(reply: unknown): DiagnosticResult<FetchedPackage, OperationFailure> {
  if (!isPlainObject(reply)) return brokenReply('the fetch result')
  switch (reply.kind) {
    case 'cancelled':
      return DiagnosticResult.failure(CANCELLED)
    case 'refused':
      return DiagnosticResult.failure(operationRefusal(reply.refusal))
    case 'fetched':
    case 'failed':
      break
    default:
      return brokenReply('the fetch result kind', reply.kind)
  }
  if (!isProblemList(reply.warnings)) return brokenReply('the fetch warnings')
  const warnings = reply.warnings.map((warning) => diagnosticOf(warning, 'warning'))
  return reply.kind === 'failed' ? fetchFailure(reply.errors, warnings) : fetchedPackage(reply, warnings)
}

/** All messages, with the reason of the first failure. Without a reason each is told in the user's language. */
function fetchFailure(errors: unknown, warnings: readonly Diagnostic[]) {
  if (!isProblemList(errors) || errors.length === 0) return brokenReply('the fetch errors')
  const message = errors.map((error) => error.message).join('; ')
  const told = errors[0]?.reason === undefined ? errors.map((error) => diagnosticOf(error, 'error')) : []
  return DiagnosticResult.failure(registryErrorFrom({ ...errors[0], message }), [...told, ...warnings])
}

function fetchedPackage(
  reply: Readonly<Record<string, unknown>>,
  warnings: readonly Diagnostic[],
): DiagnosticResult<FetchedPackage, PlainDisplayError> {
  const restored = restorePackage(reply.package)
  if (restored.kind === 'failure') return brokenReply('the fetched package', restored.error.path)
  const [rejection] = restored.rejections
  if (rejection !== undefined) return brokenReply('the fetched package', rejection.path)
  const lockEntry = ProjectLockEntry.restore(reply.lockEntry)
  if (lockEntry.kind === 'failure') return brokenReply('the lock entry of the fetched package', lockEntry.error.path)
  return DiagnosticResult.success({ package: restored.value, lockEntry: lockEntry.value }, warnings)
}

type Problem = { readonly message: string; readonly [member: string]: unknown }

const isProblemList = (value: unknown): value is readonly Problem[] =>
  Array.isArray(value) && value.every((problem) => isPlainObject(problem) && typeof problem.message === 'string')

const diagnosticOf = ({ message, localization }: Problem, severity: Diagnostic['severity']): Diagnostic => ({
  code: 'remotePackage.fetch',
  severity,
  message,
  ...(isMessageLocalization(localization) && {
    messageKey: localization.messageKey,
    metadata: localization.params,
  }),
})
