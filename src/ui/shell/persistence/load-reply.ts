import { LOAD_FAILURE_KINDS } from '#core/contract/failure-kinds.ts'
import type { FetchMissingReply, LoadFailure, LoadReply } from '#core/contract/project-channels.ts'
import type { LoadedProject } from '#core/editing/packages/project-commands.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { Project } from '#core/model/project/project.ts'
import { ProjectSnapshotCodec } from '#core/model/project/project-snapshot-codec.ts'
import { ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { type Diagnostic, DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import { joinMessages } from '#core/values/errors/diagnostic-texts.ts'
import type { PlainDisplayError } from '#core/values/errors/display-error.ts'
import type { RestorePath } from '#core/values/errors/restore-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import { hostContractBroken } from '#ui/shell/host-reply.ts'
import { restoreProjectWithContext } from './restore-project.ts'
import { restoreFailedFromIpc, restoreFetchedAtByPackageId } from './restore-reply.ts'

/** The project comes with the problems that it was read with. `present` is what the window has of it. */
export async function readLoadReply(
  projectId: string,
  reply: LoadReply,
  present?: Project,
): Promise<DiagnosticResult<LoadedProject, PlainDisplayError>> {
  const diagnostics = [
    ...reply.errors.map((failure) => diagnosticOf(failure, 'error')),
    ...reply.warnings.map((failure) => diagnosticOf(failure, 'warning')),
  ]
  switch (reply.kind) {
    case 'loaded':
      return readLoadedProject(reply, present, diagnostics)
    case 'failed':
      return DiagnosticResult.failure(
        failureFromWire(projectId, reply.errors),
        // A restore failure tells more than its message does.
        diagnostics.filter((_, index) => reply.errors[index]?.restore === undefined),
      )
    default:
      return assertNever(reply)
  }
}

async function readLoadedProject(
  reply: Extract<LoadReply, { readonly kind: 'loaded' }>,
  present: Project | undefined,
  diagnostics: readonly Diagnostic[],
): Promise<DiagnosticResult<LoadedProject, PlainDisplayError>> {
  const lockEntries = ProjectSnapshotCodec.restoreHostLockEntries(reply.lockEntries)
  if (lockEntries.kind === 'failure') return brokenAt('lockEntries', lockEntries.error.path)
  const fetchedAt = restoreFetchedAtByPackageId(reply.remoteCacheFetchedAtByPackageId)
  if (fetchedAt.kind === 'failure') return DiagnosticResult.failure(fetchedAt.error)
  const project = await restoreProjectWithContext(reply.project, present)
  // The host has restored the same project, so that the fault is not in its files.
  if (project.kind === 'failure') return brokenAt('project', project.error.frame.path)
  const loaded = {
    project: project.value,
    lockEntries: lockEntries.value,
    remoteCacheFetchedAtByPackageId: fetchedAt.value,
    hasUnsavedLockEntries: reply.hasUnsavedLockEntries,
  }
  return DiagnosticResult.success(loaded, diagnostics)
}

const brokenAt = (part: keyof Extract<LoadReply, { readonly kind: 'loaded' }>, path: RestorePath) =>
  DiagnosticResult.failure(hostContractBroken('loadProject', [part, ...path]))

type FetchedPackages = {
  /** Pins of the packages that were fetched, among others. */
  readonly lockEntries: readonly ProjectLockEntry[]
  /** Why others could not be had. */
  readonly problems: readonly Diagnostic[]
}

export function readFetchMissingReply(reply: FetchMissingReply): Result<FetchedPackages, PlainDisplayError> {
  const lockEntries = ProjectSnapshotCodec.restoreHostLockEntries(reply.lockEntries)
  if (lockEntries.kind === 'failure') {
    return Result.failure(hostContractBroken('fetchMissingPackages', ['lockEntries', ...lockEntries.error.path]))
  }
  const problems = reply.errors.map((failure) => diagnosticOf(failure, 'error'))
  return Result.success({ lockEntries: lockEntries.value, problems })
}

/** The metadata also names the file. */
function diagnosticOf(failure: LoadFailure, severity: Diagnostic['severity']): Diagnostic {
  const { kind: code, message, file, localization } = failure
  return {
    code,
    severity,
    message,
    ...(localization && { messageKey: localization.messageKey }),
    metadata: { ...(file !== undefined && { file }), ...localization?.params },
  }
}

/** The one error that stands for all problems of a load that failed. */
export function failureFromWire(projectId: string, failures: readonly LoadFailure[]): PlainDisplayError {
  const judged = failures.map((failure) => ({ failure, ...LOAD_FAILURE_KINDS[failure.kind] }))
  const message = joinMessages(failures.map((failure) => failure.message))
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
