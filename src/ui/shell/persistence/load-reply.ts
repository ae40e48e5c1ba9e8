import { LOAD_FAILURE_KINDS, type LoadFailureKind } from '#core/contract/failure-kinds.ts'
import type { MessageLocalization } from '#core/contract/project-channels.ts'
import type { LoadedProject } from '#core/editing/packages/project-commands.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { Project } from '#core/model/project/project.ts'
import { ProjectSnapshotCodec } from '#core/model/project/project-snapshot-codec.ts'
import { ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { type Diagnostic, DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import type { PlainDisplayError } from '#core/values/errors/display-error.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { Result } from '#core/values/result.ts'
import { brokenReply, hostContractBroken, isMessageLocalization } from '#ui/shell/host-reply.ts'
import { restoreProjectWithContext } from './restore-project.ts'
import { type ReceivedRestoreFailure, restoreFailedFromIpc, restoreFetchedAtByPackageId } from './restore-reply.ts'

/** A problem of a load, as the host sent it; its kind has not been looked at. */
type ReceivedLoadFailure = ReceivedRestoreFailure & {
  readonly kind: string
  /** English. */
  readonly message: string
  readonly localization?: MessageLocalization
}

/** The project comes with the problems that it was read with. `present` is what the window has of it. */
export async function readLoadReply(
  projectId: string,
  reply: unknown,
  present?: Project,
): Promise<DiagnosticResult<LoadedProject, PlainDisplayError>> {
  if (!isPlainObject(reply)) return brokenReply('the load result')
  const errors = receivedFailures(reply.errors)
  if (errors === undefined) return brokenReply('the load errors')
  const warnings = receivedFailures(reply.warnings)
  if (warnings === undefined) return brokenReply('the load warnings')
  const diagnostics = [
    ...errors.map((failure) => diagnosticOf(failure, 'error')),
    ...warnings.map((failure) => diagnosticOf(failure, 'warning')),
  ]
  switch (reply.kind) {
    case 'loaded':
      return readLoadedProject(reply, present, diagnostics)
    case 'failed':
      if (errors.length === 0) return brokenReply('the load failures')
      return DiagnosticResult.failure(
        failureFromWire(projectId, errors),
        // A restore failure tells more than its message does.
        diagnostics.filter((_, index) => errors[index]?.restore === undefined),
      )
    default:
      return brokenReply('the load result kind', reply.kind)
  }
}

async function readLoadedProject(
  reply: Readonly<Record<string, unknown>>,
  present: Project | undefined,
  diagnostics: readonly Diagnostic[],
): Promise<DiagnosticResult<LoadedProject, PlainDisplayError>> {
  const { hasUnsavedLockEntries } = reply
  if (typeof hasUnsavedLockEntries !== 'boolean') return brokenReply('hasUnsavedLockEntries')
  const lockEntries = ProjectSnapshotCodec.restoreHostLockEntries(reply.lockEntries)
  if (lockEntries.kind === 'failure') return brokenReply('the lock entries', lockEntries.error.path)
  const fetchedAt = restoreFetchedAtByPackageId(reply.remoteCacheFetchedAtByPackageId)
  if (fetchedAt.kind === 'failure') return DiagnosticResult.failure(fetchedAt.error)
  const project = await restoreProjectWithContext(reply.project, present)
  // The host has restored the same project, so that the fault is not in its files.
  if (project.kind === 'failure') return brokenReply('the project', project.error.frame.path)
  const loaded = {
    project: project.value,
    lockEntries: lockEntries.value,
    remoteCacheFetchedAtByPackageId: fetchedAt.value,
    hasUnsavedLockEntries,
  }
  return DiagnosticResult.success(loaded, diagnostics)
}

export type FetchedPackages = {
  /** Pins of the packages that were fetched, among others. */
  readonly lockEntries: readonly ProjectLockEntry[]
  /** Why others could not be had. */
  readonly problems: readonly Diagnostic[]
}

export function readFetchMissingReply(reply: unknown): Result<FetchedPackages, PlainDisplayError> {
  if (!isPlainObject(reply)) return Result.failure(hostContractBroken('the fetched packages'))
  const errors = receivedFailures(reply.errors)
  if (errors === undefined) return Result.failure(hostContractBroken('the errors of fetched packages'))
  const lockEntries = ProjectSnapshotCodec.restoreHostLockEntries(reply.lockEntries)
  if (lockEntries.kind === 'failure') return Result.failure(hostContractBroken('the pins of fetched packages'))
  const problems = errors.map((failure) => diagnosticOf(failure, 'error'))
  return Result.success({ lockEntries: lockEntries.value, problems })
}

const isReceivedFailure = (value: unknown): value is ReceivedLoadFailure =>
  isPlainObject(value) &&
  typeof value.kind === 'string' &&
  typeof value.message === 'string' &&
  (value.file === undefined || typeof value.file === 'string') &&
  (value.localization === undefined || isMessageLocalization(value.localization))

const receivedFailures = (value: unknown): readonly ReceivedLoadFailure[] | undefined =>
  Array.isArray(value) && value.every(isReceivedFailure) ? value : undefined

/** The metadata also names the file. */
function diagnosticOf(failure: ReceivedLoadFailure, severity: Diagnostic['severity']): Diagnostic {
  const { kind: code, message, file, localization } = failure
  return {
    code,
    severity,
    message,
    ...(localization && { messageKey: localization.messageKey }),
    metadata: { ...(file !== undefined && { file }), ...localization?.params },
  }
}

const isLoadFailureKind = (kind: string): kind is LoadFailureKind => Object.hasOwn(LOAD_FAILURE_KINDS, kind)

/** The one error that stands for all problems of a load that failed. */
export function failureFromWire(projectId: string, failures: readonly ReceivedLoadFailure[]): PlainDisplayError {
  const judged = []
  for (const failure of failures) {
    if (!isLoadFailureKind(failure.kind)) return hostContractBroken('the load failure kind', failure.kind)
    judged.push({ failure, ...LOAD_FAILURE_KINDS[failure.kind] })
  }
  const message = failures.map((failure) => failure.message).join('; ')
  const categories = new Set(judged.map(({ category }) => category))
  if (categories.has('authorization')) return typedValidationError({ code: 'localDependencyAuthorizationRequired' })
  if (categories.has('serialization')) {
    const damaged = judged.filter(({ category, critical }) => category === 'serialization' || critical)
    return restoreFailedFromIpc(
      message,
      damaged.map(({ failure }) => failure),
    )
  }
  const isMissing = categories.size === 1 && categories.has('missingReference')
  return isMissing ? ApplicationError.notFound('Project', projectId) : ApplicationError.storageError(message)
}
