import type { GridColumn } from '#core/editing/grid/grid-payload.ts'
import type { Language } from '#core/messages/language.ts'
import { parseGridCellValue } from './cell-text.ts'
import type { PastedTable } from './paste-places.ts'

type PastedCells = Pick<PastedTable, 'cells' | 'columns' | 'startCol'> & {
  /** A first line that was taken for titles that no column has. */
  readonly unknownTitles?: readonly string[]
}

type TitleContext = { readonly language: Language; readonly hasRows: boolean }

/**
 * Tables of spreadsheets often begin with the titles of their columns, which are no row. Those that the type has too
 * say to which columns the values go, in whatever order they stand.
 */
export function followPastedTitles(pasted: PastedCells, { language, hasRows }: TitleContext): PastedCells {
  const { columns, startCol } = pasted
  const [titles = [], ...cells] = pasted.cells
  if (cells.length === 0) return pasted
  const named = titles.flatMap((title) => columns.find((column) => isTitleOf(column, title)) ?? [])
  // One word alone may also be a value that looks like the title of some other column.
  const isNamed = titles.length === 1 ? named[0] === columns[startCol] : new Set(named).size === titles.length
  if (isNamed && named.length > 0) return { cells, columns: named, startCol: 0 }
  const isValue = (position: number, text = ''): boolean => {
    const column = columns[startCol + position]
    if (column === undefined || text.trim() === '') return true
    return parseGridCellValue({ value: text, propertyType: column.propertyType, language }).kind === 'success'
  }
  const areTitles = titles.some(
    (title, position) => !isValue(position, title) && cells.every((line) => isValue(position, line[position])),
  )
  // Below rows that are there already a faulty value is told, and no line is left out.
  return areTitles && !hasRows ? { cells, columns, startCol, unknownTitles: titles } : pasted
}

const isTitleOf = ({ name, labels = [] }: GridColumn, title: string): boolean =>
  [name, ...labels].some((each) => each.toLowerCase() === title.trim().toLowerCase())
