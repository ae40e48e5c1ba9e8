import { type RefObject, useCallback, useEffect, useMemo, useState } from 'react'
import { resolveGridClipboardSelection } from '#core/editing/grid/clipboard/clipboard-selection.ts'
import { nextRowKey } from '#core/editing/grid/planning/new-rows.ts'
import type { RowKey } from '#core/rows/identity/row-key.ts'
import type { GridHandle } from '#ui/kit/grid/grid.tsx'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { usePageState } from '#ui/shell/workspace/page-state.ts'
import type { MasterCell } from './panes/use-side-pane.ts'
import type { MasterRow } from './rows/display-order.ts'
import type { EditedTable } from './rows/edited-table.ts'
import { emptyLineOf, isEmptyLine } from './rows/empty-line.ts'
import { gridClipboard } from './rows/grid-clipboard.ts'
import type { EditedPlace, RowEditsInput } from './rows/row-edits.ts'
import { useRowEdits } from './rows/use-row-edits.ts'
import { useCellFocusRequest } from './selection/cell-focus-request.ts'
import type { GridKeyCommand } from './selection/clipboard-keys.ts'
import { followRenamedRows } from './selection/row-selection.ts'
import { selectedRowsOf, stepToPlace } from './selection/selected-rows.ts'
import { EMPTY_GRID_SELECTION } from './selection/selection-controller.ts'
import { useGridSelection } from './selection/use-grid-selection.ts'
import type { RowTable } from './use-row-table.ts'

const NO_ROWS: ReadonlyMap<RowKey, MasterRow> = new Map()

/** What is selected in a table, and all that keys, clipboard and menus do with it. */
export function useTableEditing(
  grid: RefObject<GridHandle | null>,
  {
    editPkg,
    context,
    scope,
    language,
    allRows,
    rows,
    columns,
    properties,
    filter,
    reveal,
    ensure,
  }: RowTable & Pick<EditedTable, 'ensure'>,
  onInsertions: RowEditsInput['onInsertions'],
  /** Somebody is led to an element inside a cell. */
  onElement: (cell: MasterCell, elementPath: readonly string[]) => void,
) {
  const { tabId } = useProjectPage()
  const { type, view, definition } = context
  const hasEmptyLine = context.isEditable && !context.isSingleEntryFull && rows.length > 0
  const [kept, setKept] = usePageState(`${scope}/selection`, EMPTY_GRID_SELECTION)
  /** An edit leads to a cell that is drawn only after it. */
  const [place, setPlace] = useState<EditedPlace>()

  const edited = useMemo(
    (): EditedTable => ({
      tabId,
      edited: { packageId: editPkg.id, type },
      ensure,
      definition: {
        definitionDomainTypeId: definition.domainTypeId,
        definitionPackageId: definition.definitionPackageId,
      },
    }),
    [tabId, editPkg.id, type, ensure, definition.domainTypeId, definition.definitionPackageId],
  )
  const edits = useRowEdits({
    table: edited,
    context,
    language,
    allRows,
    typeName: view.name,
    onRowKeyRename: (renamed) => setKept((present) => ({ ...present, rows: followRenamedRows(present.rows, renamed) })),
    onInsertions,
    onPlace: setPlace,
  })

  const hiddenRows = useMemo(
    () =>
      filter.hidden.size === 0
        ? NO_ROWS
        : new Map(allRows.flatMap((row) => (filter.hidden.has(row.key) ? [[row.rowKey, row] as const] : []))),
    [allRows, filter],
  )
  const { active, range, selection, onKey, onPress, selectAll, showCell } = useGridSelection({
    grid,
    rows,
    columns,
    startRow: hasEmptyLine ? () => nextRowKey(context) : undefined,
    selection: kept,
    isHidden: useCallback((row: RowKey) => hiddenRows.has(row), [hiddenRows]),
    onSelect: setKept,
    onCommand: (command) => onCommand(command),
  })
  const { startedRow } = selection
  const emptyLine = useMemo(
    () => (hasEmptyLine ? emptyLineOf(type, startedRow) : undefined),
    [hasEmptyLine, type, startedRow],
  )
  const activeRow = active === null ? undefined : (rows[active.row] ?? emptyLine)
  const rowAbove = activeRow === undefined || isEmptyLine(activeRow) ? allRows.at(-1) : activeRow
  const selectedRows = (): readonly MasterRow[] => selectedRowsOf(rows, selection.rows.keys, range)
  const clipboard = gridClipboard({
    type,
    rows,
    hiddenRows: () => [...hiddenRows.values()],
    columns: properties,
    selected: () => resolveGridClipboardSelection(rows, columns.length, range, selection.rows.keys),
    language,
    edits,
  })
  const addRowBelow = () => edits.addRow(rowAbove, properties)
  const onCommand = (command: GridKeyCommand) => {
    if (command === 'undo' || command === 'redo') edits.restore(command)
    else if (command === 'addRow') addRowBelow()
    else if (command === 'delete' && selection.rows.keys.size > 0) edits.remove(selectedRows())
    else if (command === 'delete') clipboard.clear()
  }

  useEffect(() => {
    if (place === undefined) return
    const step = stepToPlace(place, { allRows, rows, columns, column: kept.cells.anchor.col })
    if (step.kind === 'reveal') return reveal(step.row)
    setPlace(undefined)
    if (step.kind === 'show') showCell(step.cell)
  }, [place, allRows, rows, columns, kept, reveal, showCell])

  const showRow = ({ key }: MasterRow, propertyId?: string) => setPlace({ isRow: (row) => row.key === key, propertyId })
  useCellFocusRequest({
    rows: allRows,
    columns,
    onCell({ row, col }, elementPath) {
      const [target, column] = [allRows[row], columns[col]]
      if (target === undefined) return
      showRow(target, column?.key)
      if (column !== undefined && elementPath.length > 0) onElement({ row: target, column }, elementPath)
    },
  })

  return {
    edits,
    clipboard,
    selection,
    active,
    activeRow,
    /** Behind a filter that hides it. */
    hiddenActiveRow: kept.anchorRow && hiddenRows.get(kept.anchorRow),
    emptyLine,
    range,
    onKey,
    onPress,
    onCommand,
    selectAll,
    selectedRows,
    addLastRow: () => edits.addRow(allRows.at(-1), properties),
    addRowBelow,
    showRow,
  }
}
