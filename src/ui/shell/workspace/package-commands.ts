import type { Catalog } from '#core/catalog/catalog.ts'
import type { ProjectEditReplay } from '#core/editing/journal/project-edit-journal.ts'
import {
  commitPackageMutation,
  type PackageCommand,
  type ProjectCommand,
} from '#core/model/project/edits/package-command.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { StoreMutationError } from './store-mutation-error.ts'
import { committedProjectEdit, writeActiveProject } from './write-active-project.ts'

/** Names the edit that a command takes back, when nothing else depends on that one. */
type RevertedVersion<Value> = (result: Value) => number | undefined

/** Edits the active project. A refused command, and one that changes nothing, leave the tab as it is. */
export function executeProjectCommand<Value, Refusal>(
  command: ProjectCommand<Value, Refusal>,
  revertedBy: RevertedVersion<Value> = () => undefined,
): Result<Value, Refusal | StoreMutationError> {
  let outcome: Result<Value, Refusal | StoreMutationError> = Result.failure(StoreMutationError.projectNotLoaded)
  writeActiveProject((tab) => {
    const { _project: before } = tab
    if (before === null) return undefined
    const applied = command({ project: before, catalog: useCatalogStore.getState().catalog })
    outcome = Result.map(applied, ({ result }) => result)
    if (applied.kind === 'failure' || applied.value.project === before) return undefined
    const { project, rename, result } = applied.value
    const reverts = revertedBy(result)
    const edit = { project, ...(rename && { rename }), ...(reverts && { reverts }), replay: replayOf(command) }
    return committedProjectEdit({ ...tab, _project: before }, edit)
  })
  return outcome
}

/** Made here, because the journal keeps it, and with it all that stands around the place where it is written. */
const replayOf =
  (command: ProjectCommand<unknown, unknown>): ProjectEditReplay =>
  (project, catalog) =>
    Result.map(command({ project, catalog }), (value) => value.project)

export const executePackageCommand = <Value, Refusal>(
  packageId: PackageId,
  command: PackageCommand<Value, Refusal>,
  revertedBy?: RevertedVersion<Value>,
): Result<Value, Refusal | StoreMutationError> => executeProjectCommand(inPackage(packageId, command), revertedBy)

/** Made here, for the journal keeps it. */
const inPackage =
  <Value, Refusal>(
    packageId: PackageId,
    command: PackageCommand<Value, Refusal>,
  ): ProjectCommand<Value, Refusal | StoreMutationError> =>
  ({ project, catalog }) =>
    applyPackageCommand({ project, packageId, command, catalog })

export function applyPackageCommand<Value, Refusal>({
  project,
  packageId,
  command,
  catalog,
}: {
  readonly project: Project
  readonly packageId: PackageId
  readonly command: PackageCommand<Value, Refusal>
  readonly catalog: Catalog
}): Result<{ readonly project: Project; readonly result: Value }, Refusal | StoreMutationError> {
  const pkg = project.getPackage(packageId)
  if (pkg === undefined) return Result.failure(StoreMutationError.packageNotFound(packageId))
  const applied = command({ project, pkg, catalog })
  if (applied.kind === 'failure') return applied
  const committed = commitPackageMutation(project, packageId, applied.value)
  if (committed.kind === 'failure') return Result.failure(StoreMutationError.projectEditRefused(committed.error))
  return Result.success({ project: committed.value, result: applied.value.result })
}
