import { cellValueOf, textsOf } from '#core/editing/grid/clipboard/cell-text.ts'
import type { GridColumn } from '#core/editing/grid/grid-payload.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { MasterRow } from '#ui/pages/master-data-grid/rows/display-order.ts'

/** The languages in which any row has a text. */
export function localesOfColumn(rows: readonly Pick<MasterRow, 'row'>[], column: GridColumn): readonly string[] {
  const locales = new Set(rows.flatMap(({ row }) => Object.keys(textsOf(cellValueOf(row, column)))))
  return [...locales].sort(compareIdentifierOrdinal)
}
