import { useEffect, useRef } from 'react'
import { useSearchParams } from 'react-router'
import type { CellCoord } from '#ui/kit/grid/grid-column.ts'
import { showWarning } from '#ui/kit/notices/toasts.tsx'

/** A cell to which another page leads, as the address names it. */
type CellFocusRequest = {
  readonly propertyId?: string
  /** Of a row that another package writes; else the key under which the row is stored. */
  readonly rowInstanceId?: string
  /** Steps into lists inside the cell, one "list:index" each. */
  readonly elementPath: readonly string[]
}

type ResolvedCellFocus =
  | { readonly kind: 'columnMissing' }
  /** `cell` is the nearest that can be shown. */
  | { readonly kind: 'cell' | 'rowMissing'; readonly cell: CellCoord }

type NamedRow = { readonly id: string; readonly key: string }

/** Without a row it leads to the column, without a property to the row. */
export function resolveCellFocusRequest(
  { propertyId, rowInstanceId }: CellFocusRequest,
  rows: readonly NamedRow[],
  columns: readonly { readonly key: string }[],
): ResolvedCellFocus {
  const col = propertyId === undefined ? 0 : columns.findIndex(({ key }) => key === propertyId)
  if (col === -1) return { kind: 'columnMissing' }
  const row =
    rowInstanceId === undefined ? 0 : rows.findIndex(({ id, key }) => key === rowInstanceId || id === rowInstanceId)
  return row === -1 ? { kind: 'rowMissing', cell: { row: 0, col } } : { kind: 'cell', cell: { row, col } }
}

/** The parameters of an address that leads to a cell. */
const PARAMETERS = ['row', 'property', 'element'] as const

function requestIn(parameters: URLSearchParams): CellFocusRequest | undefined {
  const propertyId = parameters.get('property')
  const rowInstanceId = parameters.get('row')
  if (propertyId === null && rowInstanceId === null) return undefined
  return {
    ...(propertyId !== null && { propertyId }),
    ...(rowInstanceId !== null && { rowInstanceId }),
    elementPath: parameters.getAll('element'),
  }
}

type CellFocusTarget = {
  readonly rows: readonly NamedRow[]
  readonly columns: readonly { readonly key: string }[]
  readonly onCell: (cell: CellCoord, elementPath: readonly string[]) => void
}

/** Leads once to the cell that the address names, and takes it out of the address, so that "Back" does not come again. */
export function useCellFocusRequest({ rows, columns, onCell }: CellFocusTarget): void {
  const [parameters, setParameters] = useSearchParams()
  const applied = useRef<string>(undefined)
  useEffect(() => {
    const request = requestIn(parameters)
    if (request === undefined) applied.current = undefined
    if (request === undefined) return
    // The address changes only after the next drawing.
    const text = parameters.toString()
    if (applied.current === text) return
    applied.current = text
    const resolved = resolveCellFocusRequest(request, rows, columns)
    if (resolved.kind === 'columnMissing') showWarning((t) => t('pages:masterDataEditor.cellFocus.columnMissing'))
    else onCell(resolved.cell, resolved.kind === 'cell' ? request.elementPath : [])
    if (resolved.kind === 'rowMissing') showWarning((t) => t('pages:masterDataEditor.cellFocus.rowMissing'))
    const others = new URLSearchParams(parameters)
    for (const name of PARAMETERS) others.delete(name)
    setParameters(others, { replace: true })
  }, [parameters, setParameters, rows, columns, onCell])
}
