import { type AdmittedWrite, admitRowWrite, admitWholeRowWrite } from '#core/editing/grid/admission/admit-row-write.ts'
import { takenIdError } from '#core/editing/grid/admission/free-ids.ts'
import { admitLargestRowWrite } from '#core/editing/grid/admission/largest-admissible.ts'
import { readRename } from '#core/editing/grid/admission/rename-admission.ts'
import { type MadeMoves, NO_MOVES } from '#core/editing/grid/admission/row-moves.ts'
import type { RowWriteEntry } from '#core/editing/grid/admission/row-write-entry.ts'
import type {
  GridCommandDiagnostic,
  GridCommandFailure,
  GridCommandPayload,
  GridCommandScope,
  GridNewRow,
  GridNewRows,
  GridRename,
  PlacedRow,
} from '#core/editing/grid/grid-payload.ts'
import { parseInstanceId } from '#core/editing/grid/planning/instance-ids.ts'
import { createdRowPlacements } from '#core/editing/grid/planning/row-placements.ts'
import { refusedRow } from '#core/editing/grid/row-refusals.ts'
import { createInstance } from '#core/editing/grid/values/create-instance.ts'
import { rowTypeForUpdate } from '#core/editing/grid/values/row-type-errors.ts'
import type { AuthoredDomainInstance } from '#core/model/instances/instance-records.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { OverlayRowTarget } from '#core/rows/identity/row-key.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { StepRefusal } from '#core/values/errors/display-error.ts'
import type { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** What a step of a command gave; the next one begins with its project. */
type GridStep = {
  readonly project: Project
  readonly moves: MadeMoves
  readonly diagnostics: readonly GridCommandDiagnostic[]
  readonly created: readonly PlacedRow[]
  readonly deleted: readonly PlacedRow[]
}

export type GridStepResult = Result<GridStep, GridCommandFailure>

export const appliedGridStep = (step: Pick<GridStep, 'project'> & Partial<GridStep>): GridStep => ({
  moves: NO_MOVES,
  diagnostics: [],
  created: [],
  deleted: [],
  ...step,
})

/** Nothing at all was done; each row or cell has its reason. */
export const allRefused = (
  diagnostics: readonly GridCommandDiagnostic[],
  single: boolean,
): StepRefusal<GridCommandDiagnostic> => ({ kind: 'allRefused', scope: 'step', single, diagnostics })

export function renameInstance({ definition, pkg }: GridCommandScope, rename: GridRename): GridStepResult {
  const { project } = definition
  return Result.flatMap(readRename(definition, rename), (move): GridStepResult => {
    if (move.newId === move.oldId) return Result.success(appliedGridStep({ project }))
    const { type, rowKey, newId: rowId } = move
    const entries = [{ type, rowId, changes: 'row', rowKey }] as const
    const write = { packageId: pkg.id, before: project, edited: project, entries, renames: [move] }
    return Result.map(admitWholeRowWrite(write), appliedGridStep)
  })
}

/** Creates as many of the rows as can be created. Two of them never get one id. */
export function addRows({ definition, pkg, type }: GridCommandScope, { rows }: GridNewRows): GridStepResult {
  const { project } = definition
  const context = rowTypeForUpdate(definition, type)
  if (context.kind === 'failure') return context
  const takenError = takenIdError({ project, packageId: pkg.id, type })
  const claimed = new Set<DomainTypeInstanceId>()
  const created: AuthoredDomainInstance[] = []
  const diagnostics: Extract<GridCommandDiagnostic, { readonly kind: 'row' }>[] = []
  const create = (id: DomainTypeInstanceId, { rowKey, values }: GridNewRow) => {
    const error = claimed.has(id) ? refusedRow({ kind: 'rowIdTaken', type, rowId: id }) : takenError(id)
    return error ? Result.failure(error) : createInstance({ context: context.value, type, id, rowKey, values })
  }
  for (const row of rows) {
    const { instanceId, rowKey } = row
    const instance = Result.flatMap(parseInstanceId(instanceId), (id) => create(id, row))
    if (instance.kind === 'failure') {
      diagnostics.push({ kind: 'row', rowKey, error: instance.error })
      continue
    }
    claimed.add(instance.value.id)
    created.push(instance.value)
  }
  const written = admitLargestRowWrite(created, (instances) =>
    Result.flatMap(
      edited(project, pkg, (editable) => withNewRows(editable, instances)),
      (revision) =>
        admitRowWrite({
          packageId: pkg.id,
          before: project,
          edited: revision,
          entries: instances.map(rowEntry),
        }),
    ),
  )
  if (written.kind === 'failure') return written
  const { write, admitted, refused } = written.value
  diagnostics.push(...refused.map(({ item: { rowKey }, error }) => ({ kind: 'row', rowKey, error }) as const))
  if (write === undefined) return Result.failure(allRefused(diagnostics, rows.length === 1))
  const targets = new Map(admitted.map(({ id, rowKey }) => [rowKey, { kind: 'authored', type, id, rowKey } as const]))
  return Result.success(appliedGridStep({ ...write, diagnostics, created: createdRowPlacements(rows, targets) }))
}

/** What the package changed in the row of another one has no effect any more, once it writes the row itself. */
const withNewRows = (
  pkg: EditablePackage,
  rows: readonly AuthoredDomainInstance[],
): ReturnType<typeof EditablePackage.addInstances> =>
  Result.map(EditablePackage.addInstances(pkg, rows), (added) => {
    const overlaid = rows.map(({ type, id }) => ({ type, sourceInstanceId: id }))
    return withoutChanges(added, overlaid)
  })

function withoutChanges(
  pkg: EditablePackage,
  rows: readonly Pick<OverlayRowTarget, 'type' | 'sourceInstanceId'>[],
): EditablePackage {
  const overlays = rows.flatMap(({ type, sourceInstanceId }) => {
    const overlay = pkg.overlayInstances.get(type, sourceInstanceId)
    return overlay === undefined ? [] : [{ ...overlay, overrides: new Map(), suppressed: false }]
  })
  return EditablePackage.restoreInstanceRows(pkg, { rows: [], removed: [], overlays })
}

/** Rows that are gone already are passed over: somebody else may have deleted them. */
export function deleteRows(
  { definition, pkg }: GridCommandScope,
  { rows, suppress = [] }: Extract<GridCommandPayload, { readonly type: 'DELETE_ROWS' }>,
): GridStepResult {
  const { project } = definition
  const deleted = rows.flatMap(({ target, ...place }): PlacedRow[] => {
    const row = pkg.authoredInstances.get(target.rowKey)
    return row === undefined ? [] : [{ target: { ...target, id: row.id }, ...place }]
  })
  const entries = [...deleted.map(({ target }) => rowEntry(target)), ...suppress.map(overlaidRowEntry)]
  const write = Result.flatMap(
    edited(project, pkg, (editable) =>
      Result.success(
        EditablePackage.removeInstances(
          EditablePackage.setOverlaySuppressed(editable, suppress, true),
          deleted.map(({ target }) => target.rowKey),
        ),
      ),
    ),
    (revision) => admitWholeRowWrite({ packageId: pkg.id, before: project, edited: revision, entries }),
  )
  return Result.map(write, (admitted) => appliedGridStep({ ...admitted, deleted }))
}

export const setRowSuppressed = (
  scope: GridCommandScope,
  target: OverlayRowTarget,
  suppressed: boolean,
): GridStepResult =>
  changeOverlaidRows(scope, [target], (editable) =>
    EditablePackage.setOverlaySuppressed(editable, [target], suppressed),
  )

export const deleteChanges = (scope: GridCommandScope, targets: readonly OverlayRowTarget[]): GridStepResult =>
  changeOverlaidRows(scope, targets, (editable) => withoutChanges(editable, targets))

const changeOverlaidRows = (
  { definition: { project }, pkg }: GridCommandScope,
  targets: readonly OverlayRowTarget[],
  change: (editable: EditablePackage) => EditablePackage,
): GridStepResult =>
  Result.map(
    Result.flatMap(
      edited(project, pkg, (editable) => Result.success(change(editable))),
      (revision): Result<AdmittedWrite, ApplicationError> =>
        admitWholeRowWrite({
          packageId: pkg.id,
          before: project,
          edited: revision,
          entries: targets.map(overlaidRowEntry),
        }),
    ),
    appliedGridStep,
  )

const rowEntry = ({ type, id, rowKey }: Pick<AuthoredDomainInstance, 'type' | 'id' | 'rowKey'>): RowWriteEntry => ({
  type,
  rowId: id,
  changes: 'row',
  rowKey,
})

const overlaidRowEntry = ({ type, sourceInstanceId }: OverlayRowTarget): RowWriteEntry => ({
  type,
  rowId: sourceInstanceId,
  changes: 'row',
})

/** The project with an edit of the package, which has to be one that can be edited. */
const edited = (
  project: Project,
  pkg: Package,
  edit: (editable: EditablePackage) => Result<EditablePackage, Parameters<typeof toApplicationError>[0]>,
): Result<Project, ApplicationError> =>
  Result.mapError(
    Result.flatMap(Result.flatMap(editablePackageFromPackage(pkg), edit), (revision) =>
      project.withUpdatedPackage(revision),
    ),
    toApplicationError,
  )
