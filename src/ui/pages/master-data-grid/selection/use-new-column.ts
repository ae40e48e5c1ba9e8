import { type RefObject, useEffect } from 'react'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { GridHandle } from '#ui/kit/grid/grid.tsx'
import { usePageState } from '#ui/shell/workspace/page-state.ts'

/** The column that somebody has just added to the rows of a type, until their table has shown it. */
export const useNewColumn = (type: PackageTypeKey) =>
  usePageState<PropertyId | undefined>(`rows/newColumn/${PackageTypeKey.toKeyString(type)}`, undefined)

/** Brings the new column into sight, which stands behind all others. */
export function useNewColumnInSight(
  grid: RefObject<GridHandle | null>,
  type: PackageTypeKey,
  columns: readonly { readonly key: string }[],
  activeRow: number,
): void {
  const [newColumn, setNewColumn] = useNewColumn(type)
  useEffect(() => {
    if (newColumn === undefined) return
    const col = columns.findIndex(({ key }) => key === newColumn)
    if (col !== -1) grid.current?.scrollToCell({ row: activeRow, col })
    setNewColumn(undefined)
  }, [grid, newColumn, setNewColumn, columns, activeRow])
}
