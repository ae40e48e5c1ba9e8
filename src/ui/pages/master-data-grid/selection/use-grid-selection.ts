import { type RefObject, useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import type { RowKey } from '#core/rows/identity/row-key.ts'
import type { GridHandle } from '#ui/kit/grid/grid.tsx'
import type { CellCoord, CellRange } from '#ui/kit/grid/grid-column.ts'
import { isMac } from '#ui/kit/is-mac.ts'
import { CellSelection } from './cell-navigation.ts'
import {
  followedSelection,
  type GridSelection,
  GridSelectionController,
  type SelectionInputs,
} from './selection-controller.ts'

type GridSelectionProps = Pick<SelectionInputs, 'rows' | 'columns' | 'startRow' | 'onCommand' | 'onSelect'> & {
  readonly grid: RefObject<GridHandle | null>
  /** Whether a row is there that a filter hides: it is selected again when the filter ends. */
  readonly isHidden?: (row: RowKey) => boolean
  /** As it was kept; rows and columns may have moved since. */
  readonly selection: GridSelection
}

/** What the grid draws of a selection, and how keys and pointer change it. */
export function useGridSelection({ grid, selection: kept, isHidden, ...given }: GridSelectionProps) {
  const { rows, columns, startRow, onSelect } = given
  const hasEmptyLine = startRow !== undefined
  const selection = useMemo(
    () => followedSelection(kept, rows, columns, hasEmptyLine),
    [kept, rows, columns, hasEmptyLine],
  )
  const latest = useRef({ ...given, selection })
  useLayoutEffect(() => {
    latest.current = { ...given, selection }
  })
  const controller = useMemo(
    () => new GridSelectionController(() => ({ ...latest.current, grid: grid.current, onMac: isMac() })),
    [grid],
  )
  useEffect(() => controller.endPointer, [controller])
  // A row that gets a new id later must be found where it is now.
  useEffect(() => {
    const { anchorRow } = kept
    if (selection !== kept && !(anchorRow && isHidden?.(anchorRow))) onSelect(selection)
  }, [selection, kept, isHidden, onSelect])
  const hasCells = rows.length > 0 && columns.length > 0
  const range = useMemo(
    (): CellRange | null => (hasCells && selection.rows.keys.size === 0 ? CellSelection.range(selection.cells) : null),
    [hasCells, selection],
  )
  return {
    selection,
    active: hasCells ? selection.cells.anchor : null,
    range,
    onKey: controller.onKey,
    onPress: controller.onPress,
    selectAll: controller.selectAll,
    /** For findings, searches and addresses that lead to a cell. */
    showCell(cell: CellCoord) {
      grid.current?.leaveEditor()
      controller.goTo(cell)
      grid.current?.focus()
      grid.current?.showTip()
    },
  }
}
