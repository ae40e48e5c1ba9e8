/**
 * How the window edits a project. A page calls a hook, which runs a pure command of `core/editing` on the active tab's
 * project and commits the new value together with how to make the edit again. Saves and reloads of one project wait
 * for each other, edits wait for neither: a save marks as saved only what it has written, and a reload makes the
 * unsaved edits again on top of what the folder holds now, in slices (`persistence/reload-project.ts`). Where one of
 * them would be lost, nothing is taken in before the user has chosen. What fetches something first
 * (`async-project-command.ts`) commits in the task of its last check, or not at all.
 *
 * An edit for the journal is made in `core/editing` from plain data, never inside a component or hook: the journal
 * would keep all that was drawn there.
 */

import type { Catalog } from '#core/catalog/catalog.ts'
import type { StoredTransformEdit } from '#core/editing/action-transforms/transform-commands.ts'
import type { InstanceRowsChange } from '#core/editing/grid/grid-payload.ts'
import { sizeOfRowsChange } from '#core/editing/grid/undo/change-size.ts'
import type { ProjectEditReplay } from '#core/editing/journal/project-edit-journal.ts'
import { replayOfResourceEdit, type StoredResourceEdit } from '#core/editing/resources/resource-commands.ts'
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
import type { ProjectState } from './tab-snapshot.ts'
import { committedProjectEdit, writeActiveProject } from './write-active-project.ts'

type CommitOptions<Value, Refusal> = {
  /** Names the edit that the command takes back, when nothing else depends on that one. */
  readonly revertedBy?: (result: Value) => number | undefined
  /** Of a command that changes one resource and nothing else. */
  readonly resourceEdit?: (result: Value) => StoredResourceEdit
  /** Of a command that changes one action transform and nothing else. */
  readonly transformEdit?: (result: Value) => StoredTransformEdit
  /** Of a command that changes rows. */
  readonly rowsChange?: (result: Value) => InstanceRowsChange | undefined
  /** An edit of its own that has to come first. It is made only when the command changes something. */
  readonly preparing?: ProjectCommand<unknown, Refusal> | undefined
}

type LoadedState = ProjectState & { readonly _project: Project }

/** Edits the active project. A refused command, and one that changes nothing, leave the tab as it is. */
export function executeProjectCommand<Value, Refusal>(
  command: ProjectCommand<Value, Refusal>,
  { preparing, ...told }: CommitOptions<Value, Refusal> = {},
): Result<Value, Refusal | StoreMutationError> {
  let outcome: Result<Value, Refusal | StoreMutationError> = Result.failure(StoreMutationError.projectNotLoaded)
  writeActiveProject((tab) => {
    const { _project } = tab
    if (_project === null) return undefined
    const loaded = { ...tab, _project }
    const prepared = preparing === undefined ? undefined : committed(loaded, preparing)
    const begun = prepared?.kind === 'success' ? prepared.value.state : loaded
    const applied = prepared?.kind === 'failure' ? prepared : committed(begun, command, told)
    outcome = Result.map(applied, ({ result }) => result)
    return applied.kind === 'failure' || applied.value.state === begun ? undefined : applied.value.state
  })
  return outcome
}

/** The state after a command; the given one when it changes nothing. */
function committed<Value, Refusal>(
  state: LoadedState,
  command: ProjectCommand<Value, Refusal>,
  { revertedBy, resourceEdit, transformEdit, rowsChange }: Omit<CommitOptions<Value, Refusal>, 'preparing'> = {},
): Result<{ readonly state: LoadedState; readonly result: Value }, Refusal> {
  const applied = command({ project: state._project, catalog: useCatalogStore.getState().catalog })
  return Result.map(applied, ({ project, rename, result }) => {
    const reverts = revertedBy?.(result)
    // What others have written too may be there already, and still has to be left out when the edits are made again.
    const isReverted = state.editJournal.some(({ dirtyVersion }) => dirtyVersion === reverts)
    if (project === state._project && !isReverted) return { state, result }
    const resource = resourceEdit?.(result)
    const transform = transformEdit?.(result)
    const rows = rowsChange?.(result)
    const edit = {
      project,
      ...(rename && { rename }),
      ...(reverts && { reverts }),
      ...(resource && { resource }),
      ...(transform && { transform }),
      ...(rows && { rows: { packageId: rows.packageId, size: sizeOfRowsChange(rows) } }),
      replay: resource ? replayOfResourceEdit(resource) : replayOf(command),
    }
    return { state: { ...committedProjectEdit(state, edit), _project: project }, result }
  })
}

/** Made here, because the journal keeps it, and with it all that stands around the place where it is written. */
const replayOf =
  (command: ProjectCommand<unknown, unknown>): ProjectEditReplay =>
  (project, catalog) =>
    Result.map(command({ project, catalog }), (value) => value.project)

type PackageCommitOptions<Value, Refusal> = Omit<CommitOptions<Value, Refusal>, 'preparing'> & {
  readonly preparing?: PackageCommand<unknown, Refusal> | undefined
}

export const executePackageCommand = <Value, Refusal>(
  packageId: PackageId,
  command: PackageCommand<Value, Refusal>,
  { preparing, ...options }: PackageCommitOptions<Value, Refusal> = {},
): Result<Value, Refusal | StoreMutationError> =>
  executeProjectCommand<Value, Refusal | StoreMutationError>(inPackage(packageId, command), {
    ...options,
    preparing: preparing && inPackage(packageId, preparing),
  })

/** Made here, for the journal keeps it. */
const inPackage =
  <Value, Refusal>(
    packageId: PackageId,
    command: PackageCommand<Value, Refusal>,
  ): ProjectCommand<Value, Refusal | StoreMutationError> =>
  ({ project, catalog }) =>
    applyPackageCommand({ project, packageId, command, catalog })

function applyPackageCommand<Value, Refusal>({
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
