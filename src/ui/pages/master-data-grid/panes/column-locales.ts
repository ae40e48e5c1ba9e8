/*
 * Collects the language keys stored in one column across a set of rows, sorted in ordinal order
 * and cached for that set and column.
 */
import { cellValueOf, textsOf } from '#core/editing/grid/clipboard/cell-text.ts'
import type { GridColumn } from '#core/editing/grid/grid-payload.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { MasterRow } from '#ui/pages/master-data-grid/rows/display-order.ts'

const locales = new WeakMap<readonly MasterRow[], Map<PropertyId, readonly string[]>>()

/** The languages in which any row has a text. */
export const localesOfColumn = (rows: readonly MasterRow[], column: GridColumn): readonly string[] =>
  cachedComputeTwoLevel(locales, rows, column.key, () => {
    // Rows holding en and en, ja give two entries, since the set drops repeats.
    const found = new Set(rows.flatMap(({ row }) => Object.keys(textsOf(cellValueOf(row, column)))))
    return [...found].sort(compareIdentifierOrdinal)
  })
