import { type KeyboardEvent, type RefObject, useCallback, useMemo, useState } from 'react'
import { cellValueOf } from '#core/editing/grid/clipboard/cell-text.ts'
import { diagnosticsOfCell } from '#core/editing/grid/diagnostic-index.ts'
import { cellLockOf } from '#core/editing/grid/planning/cell-lock.ts'
import type { GridHandle } from '#ui/kit/grid/grid.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { MasterColumn } from '#ui/pages/master-data-grid/cells/build-grid-columns.tsx'
import { lockText } from '#ui/pages/master-data-grid/cells/entry-refusals.ts'
import type { MasterRow } from '#ui/pages/master-data-grid/rows/display-order.ts'
import { cellFinding } from '#ui/pages/master-data-grid/rows/error-summary.ts'
import type { RowTable } from '#ui/pages/master-data-grid/use-row-table.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { usePageState } from '#ui/shell/workspace/page-state.ts'
import { localesOfColumn } from './column-locales.ts'
import { paneFindingOf } from './pane-findings.ts'
import type { PaneCell, PaneFocus } from './side-pane.tsx'

export type MasterCell = { readonly row: MasterRow; readonly column: Pick<MasterColumn, 'key'> }

/** Stays while the row and the property do. */
const keyOfCell = ({ row, column }: MasterCell): string => `${row.key}/${column.key}`

/** Whether the pane stands open, and who gets the keyboard in it. */
export function useSidePane(grid: RefObject<GridHandle | null>, scope: string) {
  const [isOpen, setOpen] = usePageState(`${scope}/pane`, false)
  const [focus, setFocus] = useState<PaneFocus>()
  const open = useCallback(
    (cell: MasterCell, elementPath: readonly string[] = [], isTyped = false) => {
      setOpen(true)
      setFocus({ cellKey: keyOfCell(cell), elementPath, isTyped })
    },
    [setOpen],
  )
  const close = () => {
    setOpen(false)
    grid.current?.focus()
  }
  return {
    isOpen,
    focus,
    open,
    close,
    onFocused: useCallback(() => setFocus(undefined), []),
    /** Escape in the grid closes the pane too. */
    onGridKey(event: KeyboardEvent): boolean {
      if (!isOpen || event.key !== 'Escape') return false
      event.preventDefault()
      setOpen(false)
      return true
    },
  }
}

/** The selected cell as the pane shows it. */
export function usePaneCell(
  { context: { view }, editPkg, allRows }: RowTable,
  row: MasterRow | undefined,
  column: MasterColumn | undefined,
): PaneCell | undefined {
  const t = useTranslate()
  const { findingLine } = useFindingWording()
  return useMemo(() => {
    if (row === undefined || column === undefined) return undefined
    const { property } = column
    const held = view.heldProperties.find((each) => each.property.id === property.key)
    const lock = cellLockOf(property, row.row)
    const subject = { kind: 'domainType', packageId: editPkg.id, domainTypeId: view.id } as const
    return {
      key: keyOfCell({ row, column }),
      rowId: row.id,
      propertyId: property.key,
      propertyName: column.title,
      type: held?.property.type ?? { kind: 'primitive', primitiveType: 'string' },
      declaringPackageId: held?.declaration.packageId ?? editPkg.id,
      value: cellValueOf(row.row, property),
      text: column.text(row),
      findings: diagnosticsOfCell(row.findings, property.key).map((source) =>
        paneFindingOf(source, findingLine(cellFinding(source, subject))),
      ),
      lock: lock && lockText(lock, t),
      locales: held?.property.type.kind === 'localizedString' ? localesOfColumn(allRows, property) : [],
    }
  }, [row, column, view, editPkg.id, allRows, findingLine, t])
}
