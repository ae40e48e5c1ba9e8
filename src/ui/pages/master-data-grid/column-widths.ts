import { useCallback, useMemo } from 'react'
import { usePageState } from '#ui/shell/workspace/page-state.ts'

type SizedColumn = { readonly key: string; readonly width?: number }

const NO_WIDTHS: Readonly<Record<string, number>> = {}

/** Columns as wide as the user has dragged them, as long as the tab is open. `scope` names the rows that they show. */
export function useGridColumnWidths<Column extends SizedColumn>(scope: string, columns: readonly Column[]) {
  const [widths, setWidths] = usePageState(`${scope}/widths`, NO_WIDTHS)
  const resolvedColumns = useMemo(
    () =>
      widths === NO_WIDTHS
        ? columns
        : columns.map((column) => {
            const width = widths[column.key]
            return width === undefined ? column : { ...column, width }
          }),
    [columns, widths],
  )
  const onColumnResize = useCallback(
    ({ key }: SizedColumn, width: number) => setWidths((present) => ({ ...present, [key]: width })),
    [setWidths],
  )
  return { resolvedColumns, onColumnResize }
}
