/*
 * Checks `selectedRowsOf` and `stepToPlace` with tables of cases over three shared rows, a, b and
 * c.
 */
import { expect, test } from 'vitest'
import type { RowKey } from '#core/rows/identity/row-key.ts'
import { selectedRowsOf, stepToPlace } from './selected-rows.ts'

const [A, B, C] = ['a', 'b', 'c'].map((key) => ({ rowKey: key as RowKey }))
/**
 * The filter only narrows the type: destructured items may count as undefined.
 */
const ROWS = [A, B, C].filter((row) => row !== undefined)

test.each([
  ['rows that are selected as a whole', ['c', 'a'], { startRow: 1, endRow: 1 }, [A, C]],
  ['the rows of selected cells', [], { startRow: 1, endRow: 2 }, [B, C]],
  ['none', [], null, []],
])('what is done to rows is done to %s', (_, keys, range, selected) => {
  // `toEqual` also checks the order: keys c and a give rows a and c, in table order.
  expect(selectedRowsOf(ROWS, new Set(keys as RowKey[]), range)).toEqual(selected)
})

test.each([
  ['a shown row leads to its cell', 'c', 'price', { kind: 'show', cell: { row: 1, col: 1 } }],
  ['without a property the column stays', 'c', undefined, { kind: 'show', cell: { row: 1, col: 2 } }],
  ['a column that is gone keeps the present one', 'a', 'cost', { kind: 'show', cell: { row: 0, col: 2 } }],
  ['a hidden row comes back first', 'b', 'price', { kind: 'reveal', row: B }],
  ['a row that is gone leads nowhere', 'd', 'price', { kind: 'none' }],
])('%s', (_, key, propertyId, step) => {
  const columns = ['id', 'price', 'note'].map((column) => ({ key: column }))
  // Row b is in `allRows` but not in `rows`, so c is at index 1 among the shown rows. Column 2 is
  // the fallback when no column has the property's key.
  const table = { allRows: ROWS, rows: ROWS.filter((row) => row !== B), columns, column: 2 }
  expect(stepToPlace({ isRow: ({ rowKey }) => rowKey === key, propertyId }, table)).toEqual(step)
})
