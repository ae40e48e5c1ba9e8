/*
 * Takes a recorded change of rows back where the package still holds what the change left. A plan
 * picks the parts that still match, the created rows are removed, the ids move back, and only then
 * are deleted rows, values, overrides and suppressions written. What came of it is recorded as a
 * change of its own, so that the same code can take it back in turn.
 */
import { admitWholeRowWrite } from '#core/editing/grid/admission/admit-row-write.ts'
import { takenIdsOfMoves } from '#core/editing/grid/admission/move-refusals.ts'
import { noticesOfRowsEdit } from '#core/editing/grid/admission/removal-notices.ts'
import type { RowWriteEntry } from '#core/editing/grid/admission/row-write-entry.ts'
import type { InstanceRowsChange, RestoredInstanceRows } from '#core/editing/grid/grid-payload.ts'
import { authoredRowsById } from '#core/model/instances/instance-collections.ts'
import {
  type AuthoredDomainInstance,
  type AuthoredValueRowKey,
  InstanceValues,
  type OverlayDomainInstance,
} from '#core/model/instances/instance-records.ts'
import { EditablePackage, editablePackageFromPackage, overlayOf } from '#core/model/packages/editable-package.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { type RowMove, rowIdKey } from '#core/rows/composition/id-changes/id-changes.ts'
import type { OverlayRowTarget } from '#core/rows/identity/row-key.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import { StaticValue } from '#core/values/json/static-value.ts'
import type { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { recordInstanceRowsChange, renamedRowsOf } from './rows-change.ts'

/** "redo" takes back what an undo has changed. */
export type RestoreDirection = 'undo' | 'redo'

/**
 * The plan and the new record are read from `pkg`, while the edit goes through `project`, so both
 * have to show the same state of the package. The direction only decides which step the notices
 * offer for taking the result back.
 */
type Restore = {
  readonly pkg: Package
  readonly project: Project
  readonly change: InstanceRowsChange
  readonly direction: RestoreDirection
}

/** Takes a change of rows back, as far as its cells and rows still hold what it left there. */
export function restoreInstanceRowsInPackage({
  pkg,
  project,
  change,
  direction,
}: Restore): Result<RestoredInstanceRows, ApplicationError> {
  const editable = editablePackageFromPackage(pkg)
  if (editable.kind === 'failure') return editable
  // Planned on the package as it is before the removal, because the checks compare the created
  // rows and the holders of ids that are about to leave.
  const plan = planInstanceRowsRestore(pkg, change)
  // Created rows go first: the ids they hold may be needed by rows that are renamed back or return
  // from deletion.
  const edited = project.withUpdatedPackage(EditablePackage.removeInstances(editable.value, plan.removed))
  if (edited.kind === 'failure') return Result.failure(toApplicationError(edited.error))
  // Looked up after the removal, so that ids of removed rows no longer count. A rename found here
  // is left out of the write and counted as kept.
  const taken = takenIdsOfMoves(edited.value, pkg.id, plan.renames)
  const write = admitWholeRowWrite({
    packageId: pkg.id,
    before: project,
    edited: edited.value,
    entries: plan.entries,
    renames: plan.renames.filter(({ rowKey }) => !taken.has(rowKey)),
    staying: change.danglingHolders,
    keepingIds: change.fittingRows,
    leavesFollowers: true,
    allowsConflicts: true,
    afterMoves: (moved) => withRestoredContent(moved, pkg.id, plan),
  })
  return Result.map(write, ({ project: after, moves }): RestoredInstanceRows => {
    // Compares the real outcome instead of turning the old record round, so parts that were kept
    // do not appear in it. The moves keep values that merely followed an id out of the record.
    const made = recordInstanceRowsChange({ before: pkg, after: requirePackage(after, pkg.id).pkg, moves })
    const takeBack = direction === 'undo' ? 'redo' : 'undo'
    return {
      project: after,
      change: made,
      renamedRows: renamedRowsOf(made),
      notices: noticesOfRowsEdit({ before: project, after, change: made, moves, takeBack }),
      keptCount: plan.keptCount + taken.size,
    }
  })
}

/** The same as a command of the package: the journal runs it again. */
export const restoreRows =
  (
    request: Pick<Restore, 'change' | 'direction'>,
  ): PackageCommand<Omit<RestoredInstanceRows, 'project'>, ApplicationError> =>
  ({ project, pkg }) =>
    Result.map(restoreInstanceRowsInPackage({ project, pkg, ...request }), ({ project: restored, ...result }) => ({
      project: restored,
      result,
    }))

/** What of a change can be taken back. */
type RestorePlan = Pick<InstanceRowsChange, 'values' | 'overrides' | 'suppressions'> & {
  /** Rows that the change created. */
  readonly removed: readonly AuthoredValueRowKey[]
  /** Rows that it deleted. */
  readonly rows: readonly AuthoredDomainInstance[]
  /** Back to the ids that rows had. */
  readonly renames: readonly RowMove[]
  /**
   * What the write touches, for its admission. Renamed rows stand here under the ids they go back
   * to.
   */
  readonly entries: readonly RowWriteEntry[]
  /** How much stays, because somebody has changed it since. */
  readonly keptCount: number
}

/**
 * Matches rows by their row key, which a rename leaves alone, and overlays by type and source id.
 * A part that no longer matches is dropped by itself, and the rest is still taken back.
 */
function planInstanceRowsRestore(
  { authoredInstances, overlayInstances }: Package,
  change: InstanceRowsChange,
): RestorePlan {
  // Rows that are already gone are left out before counting. If 5 were created, 1 was deleted
  // since and 1 edited, this holds 4 and `removed` 3, so 1 counts as kept.
  const created = change.created.filter(({ rowKey }) => authoredInstances.get(rowKey) !== undefined)
  // A created row with another id or any other value by now stays as a whole.
  const removed = created.filter(({ id, rowKey, values }) => {
    const row = authoredInstances.get(rowKey)
    return row?.id === id && InstanceValues.equals(row.values, values)
  })
  // Turns the rename round: A to B becomes B to A, but only while the row still has the id B. If
  // it has become C since, it stays C.
  const renames = change.renames.flatMap(({ type, rowKey, oldId, newId }): RowMove[] =>
    authoredInstances.get(rowKey)?.id === newId ? [{ type, rowKey, oldId: newId, newId: oldId }] : [],
  )
  // The rows that give up their present id in this restore, by removal or by rename.
  const leaving = new Set([...removed, ...renames].map(({ rowKey }) => rowKey))
  // A deleted row returns only if its row key is unused and every present holder of its id is
  // leaving. If row A was deleted and B then renamed to A, the holder of A goes back to B, and the
  // deleted row can return.
  const rows = change.deleted.filter(({ type, id, rowKey }) => {
    const holders = authoredRowsById(authoredInstances.getByType(type)).get(id) ?? []
    return authoredInstances.get(rowKey) === undefined && holders.every((holder) => leaving.has(holder.rowKey))
  })
  const values = change.values.filter(({ rowKey, propertyId, after }) => {
    const row = authoredInstances.get(rowKey)
    return row !== undefined && StaticValue.equals(row.values.get(propertyId), after)
  })
  const overlayAt = ({ type, sourceInstanceId }: OverlayRowTarget): OverlayDomainInstance | undefined =>
    overlayInstances.get(type, sourceInstanceId)
  const overrides = change.overrides.filter(({ target, propertyId, after }) =>
    StaticValue.equals(overlayAt(target)?.overrides.get(propertyId), after),
  )
  // A row without an overlay counts as not suppressed.
  const suppressions = change.suppressions.filter(
    ({ target, after }) => (overlayAt(target)?.suppressed ?? false) === after,
  )
  // Lets a changed value be admitted under the id its row goes back to: with A renamed to B, the
  // entry names A.
  const ids = new Map(renames.map(({ rowKey, newId }) => [rowKey, newId]))
  const rowEntry = ({ type, id, rowKey }: Pick<AuthoredDomainInstance, 'type' | 'id' | 'rowKey'>): RowWriteEntry => ({
    type,
    rowId: id,
    changes: 'row',
    rowKey,
  })
  return {
    removed: removed.map(({ rowKey }) => rowKey),
    rows,
    renames,
    values,
    overrides,
    suppressions,
    entries: [
      ...[...removed, ...rows].map(rowEntry),
      ...renames.map(({ type, rowKey, newId: id }) => rowEntry({ type, id, rowKey })),
      ...values.flatMap(({ rowKey, propertyId }): RowWriteEntry[] => {
        const row = authoredInstances.get(rowKey)
        const rowId = ids.get(rowKey) ?? row?.id
        return row && rowId ? [{ type: row.type, rowId, changes: 'value', rowKey, propertyId }] : []
      }),
      ...overrides.map(
        ({ target: { type, sourceInstanceId: rowId }, propertyId }): RowWriteEntry => ({
          type,
          rowId,
          changes: 'value',
          propertyId,
        }),
      ),
      ...suppressions.map(
        ({ target: { type, sourceInstanceId: rowId } }): RowWriteEntry => ({
          type,
          rowId,
          changes: 'row',
        }),
      ),
    ],
    keptCount:
      created.length -
      removed.length +
      (change.renames.length - renames.length) +
      (change.deleted.length - rows.length) +
      (change.values.length - values.length) +
      (change.overrides.length - overrides.length),
  }
}

/** Values as they were name other rows by the ids that these had, so that they are written once the ids are back. */
function withRestoredContent(project: Project, packageId: PackageId, plan: RestorePlan): Project {
  // Reads the package again from the moved project, since the one that the plan was made of still
  // has the ids from before the moves.
  const { pkg } = requirePackage(project, packageId)
  // Each touched row starts from a copy of all its present values, and its restored cells are
  // gathered in that one map.
  const values = new Map<AuthoredValueRowKey, Map<PropertyId, StaticValue>>()
  for (const { rowKey, propertyId, before } of plan.values) {
    const row = pkg.authoredInstances.get(rowKey)
    if (row !== undefined)
      restoreValue(
        entryOf(values, rowKey, () => new Map(row.values)),
        propertyId,
        before,
      )
  }
  // One working copy for each row, shared by overrides and suppressions. The overrides are copied,
  // so that writing into them leaves the package as it is.
  const overlays = new Map<string, OverlayDomainInstance & { readonly overrides: Map<PropertyId, StaticValue> }>()
  const overlayAt = (target: OverlayRowTarget) =>
    entryOf(overlays, rowIdKey(target.type, target.sourceInstanceId), () => {
      const overlay = overlayOf(pkg, target)
      return { ...overlay, overrides: new Map(overlay.overrides) }
    })
  for (const { target, propertyId, before } of plan.overrides) {
    restoreValue(overlayAt(target).overrides, propertyId, before)
  }
  // Uses the working copies themselves as keys, which works because `overlayAt` returns the same
  // object for the same row. It also adds the rows that have a suppression but no override to
  // `overlays`, so it has to run before that map is read below. A recorded change always flips the
  // flag, so `!after` is the earlier state.
  const shown = new Map(plan.suppressions.map(({ target, after }) => [overlayAt(target), !after]))
  const edit = Result.flatMap(editablePackageFromPackage(pkg), (editable) =>
    Result.map(EditablePackage.updateInstanceValuesByRowKey(editable, values), (withValues) =>
      EditablePackage.restoreInstanceRows(withValues, {
        rows: plan.rows,
        removed: [],
        overlays: Array.from(overlays.values(), (overlay) => ({
          ...overlay,
          suppressed: shown.get(overlay) ?? overlay.suppressed,
        })),
      }),
    ),
  )
  // A failure here counts as a broken invariant and is not handed to the caller as a result.
  return Result.unwrapInvariant(
    Result.flatMap(edit, (revision) => project.withUpdatedPackage(revision)),
    'the rows of an edited package can be written again',
  )
}

/**
 * No earlier value means that the change added the cell, so the property is deleted and not set to
 * undefined.
 */
function restoreValue(values: Map<PropertyId, StaticValue>, propertyId: PropertyId, before?: StaticValue): void {
  if (before === undefined) values.delete(propertyId)
  else values.set(propertyId, before)
}
