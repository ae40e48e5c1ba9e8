/*
 * Applies a batch of value changes to a project and reports which of them could not be made. The
 * changes are first folded into cells; then sets of cells are tried until the admission step
 * settles on what can be written. A try edits the package, derives new ids for own rows whose key
 * members changed, and hands both projects to the admission. Each try starts from the project of
 * the scope, so a rejected one leaves nothing behind. Findings go back to the positions of the
 * original changes.
 */
import { type AdmittedWrite, admitRowWrite } from '#core/editing/grid/admission/admit-row-write.ts'
import { rowIdComposer } from '#core/editing/grid/admission/composed-id.ts'
import {
  type Attempt,
  admitLargestRowWrite,
  type RefusedEntry,
} from '#core/editing/grid/admission/largest-admissible.ts'
import { takenIdsOfMoves } from '#core/editing/grid/admission/move-refusals.ts'
import { type MadeMoves, NO_MOVES } from '#core/editing/grid/admission/row-moves.ts'
import type { RowWriteEntry } from '#core/editing/grid/admission/row-write-entry.ts'
import type {
  GridCommandDiagnostic,
  GridCommandScope,
  ResetOverrideChange,
  SetValueChange,
} from '#core/editing/grid/grid-payload.ts'
import { refusedRow } from '#core/editing/grid/row-refusals.ts'
import type { AuthoredValueRowKey, InstanceValues } from '#core/model/instances/instance-records.ts'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import type { InstanceIdRequest, RowMove } from '#core/rows/composition/id-changes/id-changes.ts'
import { CompositeKeyFailureDetail } from '#core/rows/identity/keys/composite-key-failure.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type CellWrite, readCellWrites } from './cell-writes.ts'
import { rowTypeForUpdate } from './row-type-errors.ts'

/**
 * The project is always usable: with nothing written it is the one that came in.
 */
type BatchRun = {
  readonly project: Project
  readonly moves: MadeMoves
  /** Whether any cell was written. */
  readonly accepted: boolean
  readonly diagnostics: readonly GridCommandDiagnostic[]
}

/**
 * Writes as many of the cells as can be written, in own rows and in those of other packages together. A row whose key
 * changes gets the id that follows from it, unless that is taken: then the finding of the row says so.
 */
export function applyValueBatch(
  scope: GridCommandScope,
  changes: readonly (SetValueChange | ResetOverrideChange)[],
): BatchRun {
  const { project } = scope.definition
  // For errors that concern the batch as a whole: one diagnostic carries the position of every
  // change, so three changes give 0, 1 and 2.
  const refuseAll = (error: ApplicationError): BatchRun => ({
    project,
    moves: NO_MOVES,
    accepted: false,
    diagnostics: [{ kind: 'cell', error, originalIndices: changes.map((_, index) => index) }],
  })
  const context = rowTypeForUpdate(scope.definition, scope.type)
  if (context.kind === 'failure') return refuseAll(context.error)
  const { resolved } = context.value.snapshot
  const { cells, diagnostics } = readCellWrites(scope, context.value, changes)
  // The callback must depend on its items alone, since it may run again with fewer cells.
  const written = admitLargestRowWrite(cells, (items) => writeCells(scope, resolved, items))
  // A failure here belongs to no single cell, so it replaces the diagnostics read so far and
  // covers all changes.
  if (written.kind === 'failure') return refuseAll(written.error)
  const { write, admitted, refused } = written.value
  return {
    project: write?.project ?? project,
    moves: write?.moves ?? NO_MOVES,
    accepted: admitted.length > 0,
    diagnostics: [
      ...diagnostics,
      ...refused.map(({ item: { originalIndices }, error }) => ({ kind: 'cell', error, originalIndices }) as const),
    ],
  }
}

/**
 * Makes one try. A failed result ends the whole batch, whereas a successful result of the kind
 * refused names the cells at fault by their index in this list.
 */
function writeCells(
  { definition: { project }, pkg, type }: GridCommandScope,
  resolved: ResolvedType,
  cells: readonly CellWrite[],
): Result<Attempt<AdmittedWrite>, ApplicationError> {
  const rows = editedRows(cells)
  const others = cells.flatMap((cell) =>
    cell.kind === 'other' ? [{ ...cell.target, propertyId: cell.propertyId, value: cell.value }] : [],
  )
  // Own rows come first, then overrides are removed, then set. Undefined removes an override; null
  // is passed on as a value to set, so the two must not be merged.
  const edit = Result.flatMap(editablePackageFromPackage(pkg), (editable) =>
    Result.flatMap(EditablePackage.updateInstanceValuesByRowKey(editable, rows), (withValues) =>
      EditablePackage.setOverlayInstanceOverride(
        EditablePackage.removeOverlayInstanceOverride(
          withValues,
          others.filter(({ value }) => value === undefined),
        ),
        others.flatMap(({ value, ...cell }) => (value === undefined ? [] : [{ ...cell, value }])),
      ),
    ),
  )
  const edited = Result.flatMap(edit, (revision) => project.withUpdatedPackage(revision))
  if (edited.kind === 'failure') return Result.failure(toApplicationError(edited.error))
  // Ids are composed against the edited project, so the edit has to succeed first.
  const { renames, refused } = renamesOfKeys(edited.value, { pkg, type, resolved }, cells, rows)
  if (refused.length > 0) return Result.success({ kind: 'refused', refused })
  const newIds = new Map(renames.map(({ rowKey, newId }) => [rowKey, newId]))
  // One entry per cell in the same order, so that an index into the entries is also an index into
  // the cells.
  const entries = cells.map((cell): RowWriteEntry => {
    const { propertyId } = cell
    if (cell.kind === 'other') return { type, rowId: cell.target.sourceInstanceId, changes: 'value', propertyId }
    const { id, rowKey } = cell.row
    const newId = newIds.get(rowKey)
    // Once a row gets a new id, all its cells are entered under that id as a change of the row,
    // even those outside the key.
    return { type, rowId: newId ?? id, changes: newId === undefined ? 'value' : 'row', propertyId, rowKey }
  })
  return admitRowWrite({ packageId: pkg.id, before: project, edited: edited.value, entries, renames })
}

type EditedRows = ReadonlyMap<AuthoredValueRowKey, InstanceValues>

/**
 * Gives the full values of each edited own row, not just the changed ones, so untouched properties
 * survive the update.
 */
function editedRows(cells: readonly CellWrite[]): EditedRows {
  const rows = new Map<AuthoredValueRowKey, Map<PropertyId, StaticValue>>()
  for (const cell of cells) {
    if (cell.kind === 'other') continue
    const { row, propertyId, value = null } = cell
    // The copy is made at the first cell of a row and shared by its later ones; the row in the
    // scope stays as it was.
    const values = entryOf(rows, row.rowKey, () => new Map(row.values))
    if (value === null) values.delete(propertyId)
    else values.set(propertyId, value)
  }
  return rows
}

type KeyedRows = Pick<GridCommandScope, 'pkg' | 'type'> & { readonly resolved: ResolvedType }

/** The ids that follow from edited keys, as far as they are free, and the cells that give none. */
function renamesOfKeys(
  edited: Project,
  { pkg, type, resolved }: KeyedRows,
  cells: readonly CellWrite[],
  rows: EditedRows,
): { readonly renames: readonly InstanceIdRequest[]; readonly refused: readonly RefusedEntry[] } {
  const members = new Set(resolved.identity.compositeKey)
  // Keeps the index into the full list of cells, because a refusal must point there and not into
  // this shorter list.
  const written = cells.flatMap((cell, index) =>
    cell.kind === 'own' && members.has(cell.propertyId) ? [{ row: cell.row, propertyId: cell.propertyId, index }] : [],
  )
  if (written.length === 0) return { renames: [], refused: [] }
  const compose = rowIdComposer(edited, pkg.id, resolved)
  const moves: RowMove[] = []
  const refused: RefusedEntry[] = []
  // Groups by row object, so cells of one row must carry the same object. A row with two edited
  // key members is composed once.
  for (const [{ id: oldId, rowKey }, ofRow] of Map.groupBy(written, ({ row }) => row)) {
    const newId = compose(rows.get(rowKey) ?? new Map())
    if (newId.kind === 'success') {
      // Without an id to compose, or with the same id as before, the row stays where it is.
      if (newId.value !== undefined && newId.value !== oldId) moves.push({ type, rowKey, oldId, newId: newId.value })
      continue
    }
    const failure = CompositeKeyFailureDetail.from(newId.error)
    const { member } = newId.error
    // When another member is at fault, that one is to be mended next.
    const fault = member === undefined ? ofRow[0] : ofRow.find(({ propertyId }) => propertyId === member.propertyId)
    // Without a fault among the edited cells there is no refusal. If the key is a and b, only a
    // was edited and b is invalid, a is written and the row keeps its id.
    if (fault) refused.push({ index: fault.index, error: refusedRow({ kind: 'rowKeyValueInvalid', failure }) })
  }
  const taken = takenIdsOfMoves(edited, pkg.id, moves)
  // A row whose new id is taken loses only the rename; its new values stay in the edited project.
  return { renames: moves.filter(({ rowKey }) => !taken.has(rowKey)), refused }
}
