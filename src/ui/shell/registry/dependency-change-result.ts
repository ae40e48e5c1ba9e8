import { type DependencyChange, dependencyChangeOf } from '#core/editing/packages/dependency-change.ts'
import type { RemoteChange, RemoteUpdate } from '#core/editing/packages/remote-change.ts'
import type { ProjectLockEntry } from '#core/model/package-sources/lock-entry.ts'
import type { Project } from '#core/model/project/project.ts'
import type { Diagnostic, DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import { DisplayError } from '#core/values/errors/display-error.ts'
import { Result } from '#core/values/result.ts'
import type { OperationOutcome } from './ipc-package-registry.ts'
import type { Cancelled, OperationFailure } from './registry-reply.ts'

type LockEntries = readonly ProjectLockEntry[]

type Changed<Change> = Result<Change, DisplayError | Cancelled>

/** An installation as it is committed, with what `pick` takes of its data for the caller. */
export function mapDiagnosticInstallResult<Data extends RemoteChange, Picked extends object>(
  before: Project,
  lockEntries: LockEntries,
  result: DiagnosticResult<Data, OperationFailure>,
  pick: (data: Data) => Picked,
): Changed<Picked & DependencyChange> {
  if (result.kind === 'failure') return shownFailure(result.error)
  const { data, diagnostics } = result.value
  return Result.success({ ...pick(data), ...changeOf(before, lockEntries, data, diagnostics) })
}

type UpdateOutcome =
  | {
      readonly kind: 'updated'
      readonly previousVersion?: string | undefined
      readonly lockEntry: ProjectLockEntry
    }
  | { readonly kind: 'alreadyCurrent'; readonly version: string }

/** An update as it is committed; one that finds nothing newer changes nothing. */
export function mapUpdateDependencyResult(
  before: Project,
  lockEntries: LockEntries,
  result: DiagnosticResult<RemoteUpdate, OperationFailure>,
): Changed<DependencyChange & { readonly outcome: UpdateOutcome }> {
  if (result.kind === 'failure') return shownFailure(result.error)
  const { data, diagnostics } = result.value
  if (data.kind === 'alreadyCurrent') {
    return Result.success({
      editedProject: before,
      lockEntries,
      warnings: diagnostics,
      broughtCode: [],
      newDependenciesNotInProject: [],
      outcome: data,
    })
  }
  const { previousVersion, lockEntry } = data
  const outcome = { kind: 'updated', previousVersion, lockEntry } as const
  return Result.success({ ...changeOf(before, lockEntries, data, diagnostics), outcome })
}

const changeOf = (
  before: Project,
  lockEntries: LockEntries,
  { project: after, lockEntry, dependencyLockEntries }: RemoteChange,
  diagnostics: readonly Diagnostic[],
): DependencyChange =>
  dependencyChangeOf({
    before,
    after,
    lockEntries,
    recordedLockEntries: [lockEntry, ...dependencyLockEntries],
    diagnostics,
  })

export const shownFailure = ({
  error,
  diagnostics,
}: {
  readonly error: OperationFailure
  readonly diagnostics: readonly Diagnostic[]
}) => Result.failure(error.kind === 'cancelled' ? error : DisplayError.withDiagnostics(error, diagnostics))

/** What an operation gives to be committed; null when it was cancelled, of which nobody is told. */
export function committableOutcome<Change>(
  outcome: OperationOutcome<Changed<Change>>,
): Result<Change, DisplayError> | null {
  const change = outcome.kind === 'success' ? outcome.value : outcome
  if (change.kind === 'success') return change
  return change.error.kind === 'cancelled' ? null : Result.failure(change.error)
}
