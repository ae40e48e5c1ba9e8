/**
 * How a typed cell gets its value and findings. The field in the selected cell hands its text to `rowEdits`.
 * `planGridCell` says what it means there, the same for a pasted table, whose lines `placePastedLines` brings to their
 * rows. After the edit the rows are judged again in the same task, which takes little, because only what changed is
 * looked at (`row-findings.ts`); the first time it is done in slices. `orderGridDisplayRows` then gives the grid the
 * same objects for all rows but the changed ones, and React draws these.
 */

import type { ViewerRow } from '#core/deploy/rows/views/viewer-rows.ts'
import type { GridClipboardSelection } from '#core/editing/grid/clipboard/clipboard-selection.ts'
import { isBelowRows, type PastedTable } from '#core/editing/grid/clipboard/paste-places.ts'
import { planGridClearCellChanges } from '#core/editing/grid/clipboard/plan-clear.ts'
import { keptCellsOf, planGridCell, planGridPaste } from '#core/editing/grid/clipboard/plan-paste.ts'
import {
  type GridCellRefusal,
  type GridColumn,
  type GridCommandDiagnostic,
  type GridCommandPayload,
  type GridCommandResult,
  type GridNotice,
  GridRowOperationTarget,
  type InstanceRowsChange,
  type KeptCell,
  type PlacedRow,
  type RenamedRow,
} from '#core/editing/grid/grid-payload.ts'
import { confirmRowLocally } from '#core/editing/grid/planning/confirm-row.ts'
import { deleteSelectionDisplayError, resolveGridDeleteSelection } from '#core/editing/grid/planning/delete-rows.ts'
import type { ResolvedGridContext } from '#core/editing/grid/planning/editing-context.ts'
import {
  isCountedId,
  planAddition,
  planCopiedRowsAfter,
  planStartedRow,
  type RowAbove,
} from '#core/editing/grid/planning/new-rows.ts'
import { partialEditError } from '#core/editing/grid/planning/partial-edits.ts'
import { buildGridSetCellValueCommand } from '#core/editing/grid/planning/set-cell.ts'
import type { RestoreDirection } from '#core/editing/grid/undo/restore-rows.ts'
import type { Language } from '#core/messages/language.ts'
import type { TextKey } from '#core/messages/text-key.ts'
import type { InstanceValues, OverlayDomainInstance } from '#core/model/instances/instance-records.ts'
import { type DisplayError, ROW_EDIT_CODES } from '#core/values/errors/display-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { ShownError } from '#ui/kit/notices/toasts.tsx'
import type { LateText } from '#ui/kit/status/error-wording-context.tsx'
import { cellRefusalText } from '#ui/pages/master-data-grid/cells/entry-refusals.ts'
import { StoreMutationError } from '#ui/shell/workspace/store-mutation-error.ts'
import { applyGridCommandResult, type RowEditFailure, type RowEditHooks } from './command-results.ts'
import type { MasterRow } from './display-order.ts'
import { type EditedTable, editRows, restoreRowsOf } from './edited-table.ts'
import { isEmptyLine } from './empty-line.ts'
import { addedRowsText, noticeText, pastedRowsText, removedRowsText } from './notice-text.ts'

/** A cell that an edit leads to, by what its row was stored as. */
export type EditedPlace = {
  readonly isRow: (row: MasterRow) => boolean
  readonly propertyId?: string | undefined
}

export type RowEditsInput = Omit<RowEditHooks, 'onNotices'> & {
  readonly table: EditedTable
  readonly context: ResolvedGridContext
  readonly language: Language
  /** In their order, also those that a filter hides. */
  readonly allRows: readonly MasterRow[]
  /** Of the table. */
  readonly typeName: string
  readonly onPlace: (place: EditedPlace) => void
}

/** One thing to do next, offered beside what was said. */
export type OfferedStep = { readonly label: TextKey; readonly take: () => void }

/** Says what became of an edit, and offers a step that goes on from there. */
export type RowEditTeller = {
  readonly success: (text: LateText, offer?: OfferedStep) => void
  readonly warning: (text: LateText, offer?: OfferedStep) => void
  readonly error: (error: DisplayError) => void
  /** What was left out, with the cells that kept their values. */
  readonly leftOut: (error: ShownError, cells: readonly KeptCell[]) => void
  readonly formerIds: (renamed: readonly RenamedRow[]) => void
  /** Another edit begins: what was offered before would take that one back. */
  readonly withdrawOffer: () => void
  readonly forgetLeftOut: () => void
}

/** All that people do to the rows of a table. What is left out is told, and why. */
export function rowEdits(
  { table, context, language, allRows, typeName, onPlace, ...taken }: RowEditsInput,
  tell: RowEditTeller,
) {
  const onRowKeyRename = (renamed: readonly RenamedRow[]) => {
    taken.onRowKeyRename(renamed)
    tell.formerIds(renamed)
  }

  const run = (payload: GridCommandPayload) => {
    tell.withdrawOffer()
    return applyGridCommandResult(editRows(table, payload), {
      ...taken,
      onRowKeyRename,
      onNotices: (notices) => tellNotices(notices, payload),
    })
  }

  /** Each with the step that brings back what was lost. */
  const tellNotices = (notices: readonly GridNotice[], payload?: GridCommandPayload) => {
    const deleted = payload?.type === 'DELETE_ROWS' ? payload.rows : []
    for (const notice of notices) {
      const takeBack = notice.kind === 'referencesLost' ? notice.takeBack : undefined
      tell.warning(noticeText(notice, typeName, deleted), takeBack && offerOf(takeBack))
    }
  }

  const offerOf = (direction: RestoreDirection): OfferedStep => ({
    label: `common:menu.${direction}`,
    take: () => restore(direction),
  })

  const fail = (failure: RowEditFailure) => tell.error(displayErrorOf(failure))

  /** One message for what the plan and the command have left out. Gives what was done, if anything was. */
  const runInParts = (
    code: Parameters<typeof partialEditError>[0]['code'],
    payload: GridCommandPayload | undefined,
    refusals: readonly GridCellRefusal[] = [],
    cellsOf: (refused: readonly GridCommandDiagnostic[]) => readonly KeptCell[] = () => [],
  ): GridCommandResult | undefined => {
    const outcome = payload && run(payload)
    const refused: readonly GridCommandDiagnostic[] | undefined =
      outcome?.kind !== 'failure'
        ? (outcome?.value.diagnostics ?? [])
        : outcome.error.kind === 'allRefused'
          ? outcome.error.diagnostics
          : undefined
    if (refused === undefined) {
      if (outcome?.kind === 'failure') fail(outcome.error)
      return undefined
    }
    if (refused.length + refusals.length > 0) {
      tell.leftOut((t, words) => {
        const plannedReasons = refusals.map((refusal) => cellRefusalText(refusal, t))
        return partialEditError({ code, diagnostics: refused, plannedReasons }, words.errorAlert)
      }, cellsOf(refused))
    }
    return outcome?.kind === 'success' ? outcome.value : undefined
  }

  const add = (payload: Extract<GridCommandPayload, { readonly type: 'ADD_ROWS' }>, propertyId?: PropertyId) => {
    const done = runInParts(ROW_EDIT_CODES.partialInsert, payload)
    if (done !== undefined) leadTo(done.created, propertyId)
    return done
  }

  const leadTo = ([first]: readonly PlacedRow[], propertyId?: PropertyId) =>
    first && onPlace({ isRow: ({ row }) => isStoredAs(row.sourceTarget, first.target.rowKey), propertyId })

  const write = (row: ViewerRow, propertyId: PropertyId, value: StaticValue): LateText | undefined => {
    if (isEmptyLine(row) && value === null) return undefined
    const target = GridRowOperationTarget.of(row)
    const payload =
      isEmptyLine(row) && row.origin === 'local'
        ? planStartedRow(context, { rowKey: row.sourceTarget.rowKey, propertyId, value }, allRows.at(-1)?.row)
        : buildGridSetCellValueCommand({ instanceId: row.id, propertyId, value, target })
    const outcome = payload && run(payload)
    if (outcome?.kind !== 'failure') return undefined
    const error = displayErrorOf(outcome.error)
    return (_, words) => {
      const { headline, details } = words.errorParts(error)
      return details[0] ?? headline
    }
  }

  const insertCopies = (above: RowAbove, [first, ...others]: readonly InstanceValues[]) =>
    first && add(planCopiedRowsAfter(context, above, [first, ...others]))

  /** Takes a paste back that went to the copied rows themselves, and adds their copies. */
  const offerCopies = (above: RowAbove, copied: readonly InstanceValues[], hasChanged: boolean): OfferedStep => ({
    label: 'pages:masterDataEditor.insertCopiedRows',
    take() {
      tell.withdrawOffer()
      if (hasChanged) restore('undo')
      insertCopies(above, copied)
    },
  })

  const restore = (direction: RestoreDirection) => {
    tell.withdrawOffer()
    const outcome = restoreRowsOf(table, direction)
    if (outcome === undefined) return
    if (outcome.kind === 'failure') return fail(outcome.error)
    const { renamedRows, notices, keptCount, places, change, hasLaterEdits } = outcome.value
    onRowKeyRename(renamedRows)
    taken.onInsertions(places)
    // Who meant an edit of another page sees what went instead. What the undo broke is told in its place.
    if (direction === 'undo' && hasLaterEdits) {
      tell.warning((t) => t('pages:masterDataEditor.notice.undoneHere', { type: typeName }), offerOf('redo'))
    }
    tellNotices(notices)
    if (keptCount > 0) tell.warning((t) => t('pages:masterDataEditor.keptSince', { count: keptCount }))
    const place = placeOfChange(change)
    if (place !== undefined) onPlace(place)
  }

  return {
    /** Writes a typed text, or gives back why it cannot be written. */
    commit({ row }: MasterRow, column: GridColumn, text: string): LateText | undefined {
      if (isEmptyLine(row) && text.trim() === '') return undefined
      const planned = planGridCell(row, column, text, language)
      if (planned.kind === 'failure') return (t) => cellRefusalText(planned.error, t)
      return planned.value && write(row, column.key, planned.value.newValue)
    },

    /** The same for a value that was not typed into the cell; null takes it away. */
    write: ({ row }: MasterRow, propertyId: PropertyId, value: StaticValue) => write(row, propertyId, value),

    clear(rows: readonly MasterRow[], columns: readonly GridColumn[], selection: GridClipboardSelection) {
      const { changes, refusals } = planGridClearCellChanges({
        rows: rows.map(({ row }) => row),
        columns,
        selection,
        rowIdLock: context.rowIdLock,
      })
      runInParts(
        ROW_EDIT_CODES.partialClear,
        changes.length === 0 ? undefined : { type: 'BATCH_UPDATE', changes },
        refusals,
      )
    },

    /** Own rows are deleted, others hidden. */
    remove(selected: readonly MasterRow[]) {
      const planned = resolveGridDeleteSelection(
        allRows.map(({ row }) => row),
        selected.map(({ rowKey }) => rowKey),
      )
      if (planned.kind === 'failure') return tell.error(deleteSelectionDisplayError(planned.error))
      const outcome = run(planned.value)
      if (outcome.kind === 'failure') return fail(outcome.error)
      const { noop, notices } = outcome.value
      // A toast about lost references offers the same step.
      const isOffered = notices.some(({ kind }) => kind === 'referencesLost')
      if (!noop && !isOffered) tell.success(removedRowsText(selected), offerOf('undo'))
    },

    /** The first cell to fill is then selected: the id, unless it follows from the rows. */
    addRow(above: MasterRow | undefined, [id, firstValue]: readonly GridColumn[]) {
      const [member] = context.view.compositeKey ?? []
      const isNamed = context.rowIdLock.fixedId !== undefined || (above !== undefined && isCountedId(above.id))
      add(planAddition(context, undefined, above?.row), member ?? (isNamed ? firstValue?.key : id?.key))
    },

    insertCopies(above: RowAbove, copied: readonly InstanceValues[]) {
      insertCopies(above, copied)
    },

    /** `copied` are the rows of this type from which the table was made, if it was. */
    paste(
      pasted: Omit<PastedTable, 'language' | 'keyMembers'> & Partial<Pick<PastedTable, 'language'>>,
      copied: readonly InstanceValues[],
    ) {
      const last = allRows.at(-1)?.row
      const isBelow = isBelowRows(pasted)
      tell.forgetLeftOut()
      if (isBelow && copied.length > 0 && last !== undefined) {
        const { created = [] } = insertCopies(last, copied) ?? {}
        if (created.length > 0) tell.success(addedRowsText(created), offerOf('undo'))
        return
      }
      const keyMembers = context.view.compositeKey ?? []
      const planned = planGridPaste(context, { language, ...pasted, keyMembers })
      const { payload, refusals, movedCount, changedElsewhere } = planned
      const done = runInParts(ROW_EDIT_CODES.partialPaste, payload, refusals, (refused) =>
        payload === undefined ? planned.keptCells : keptCellsOf(payload, planned, refused),
      )
      const { created = [] } = done ?? {}
      if (isBelow) leadTo(created)
      const above = isBelow ? undefined : pasted.rows[pasted.startRow]
      const canInsert = copied.length > 0 && context.isEditable && !context.isSingleEntryFull
      const copies = canInsert && above !== undefined ? offerCopies(above, copied, done !== undefined) : undefined
      if (done !== undefined && changedElsewhere.length + created.length > 0) {
        tell.success(pastedRowsText(changedElsewhere, created), copies ?? offerOf('undo'))
      } else if (payload === undefined && refusals.length === 0 && movedCount + copied.length > 0) {
        tell.success((t) => t('pages:masterDataEditor.notice.nothingPasted'), copies)
      }
    },

    showAgain({ row }: MasterRow) {
      if (row.origin === 'local' || row.overlayTarget === undefined) return
      const outcome = run({ type: 'UNSUPPRESS_ROW', overlayTarget: row.overlayTarget })
      if (outcome.kind === 'failure') fail(outcome.error)
    },

    /** Without a property all values of the row. */
    useOriginal({ row }: MasterRow, propertyId?: PropertyId) {
      if (row.origin === 'local' || row.overlayTarget === undefined) return
      const { overlayTarget } = row
      const outcome = run(
        propertyId === undefined
          ? { type: 'RESET_ALL_OVERRIDES', overlayTarget }
          : { type: 'BATCH_UPDATE', changes: [{ type: 'RESET_OVERRIDE', overlayTarget, propertyId }] },
      )
      if (outcome.kind === 'failure') fail(outcome.error)
    },

    /** Takes away what the package changes in these rows, whether they exist or not. */
    deleteChanges(changed: readonly OverlayDomainInstance[]) {
      const overlayTargets = changed.map(
        ({ type, sourceInstanceId }) => ({ kind: 'overlay', type, sourceInstanceId }) as const,
      )
      const outcome = run({ type: 'DELETE_CHANGES', overlayTargets })
      if (outcome.kind === 'failure') fail(outcome.error)
    },

    keepVersion({ row }: MasterRow) {
      if (row.origin !== 'conflict') return
      const payload = confirmRowLocally(
        context,
        row,
        allRows.map((shown) => shown.row),
      )
      const outcome = run(payload)
      if (outcome.kind === 'failure') fail(outcome.error)
    },

    restore,
  }
}

export type RowEdits = ReturnType<typeof rowEdits>

const displayErrorOf = (failure: RowEditFailure): DisplayError =>
  failure.kind === 'missingTypeId'
    ? invariantViolation('Invariant violation: an edit of a table names its rows')
    : StoreMutationError.mapCommandFailure(failure)

const isStoredAs = (target: MasterRow['row']['sourceTarget'], rowKey: string): boolean =>
  target.kind === 'authored' && target.rowKey === rowKey

/** The first cell or row that a change touches. */
function placeOfChange({
  values,
  overrides,
  renames,
  created,
  suppressions,
}: InstanceRowsChange): EditedPlace | undefined {
  const [own] = [...values, ...renames, ...created]
  if (own !== undefined) {
    return {
      isRow: ({ row }) => isStoredAs(row.sourceTarget, own.rowKey),
      propertyId: 'propertyId' in own ? own.propertyId : undefined,
    }
  }
  const [other] = [...overrides, ...suppressions]
  return (
    other && {
      isRow: ({ row }) => row.origin !== 'local' && row.id === other.target.sourceInstanceId,
      propertyId: 'propertyId' in other ? other.propertyId : undefined,
    }
  )
}
