import type { GridColumn } from '#core/editing/grid/grid-payload.ts'
import type { PastedTable } from './paste-places.ts'

type PastedCells = Pick<PastedTable, 'cells' | 'columns' | 'startCol'>

/**
 * Tables of spreadsheets often begin with the titles of their columns, which are no row. Where the type has all of them,
 * they say to which columns the values go, in whatever order they stand. Any other first line is a row: its values are
 * written or refused like those below.
 */
export function followPastedTitles(pasted: PastedCells): PastedCells {
  const { columns, startCol } = pasted
  const [titles = [], ...cells] = pasted.cells
  const named = titles.flatMap((title) => columns.find((column) => isTitleOf(column, title)) ?? [])
  // One word alone may also be a value that looks like the title of some other column.
  const areTitles = titles.length === 1 ? named[0] === columns[startCol] : new Set(named).size === titles.length
  return areTitles && cells.length > 0 && named.length > 0 ? { cells, columns: named, startCol: 0 } : pasted
}

const isTitleOf = ({ name, labels = [] }: GridColumn, title: string): boolean =>
  [name, ...labels].some((each) => each.toLowerCase() === title.trim().toLowerCase())
