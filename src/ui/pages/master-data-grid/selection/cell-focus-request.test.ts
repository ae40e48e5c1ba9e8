import { expect, test } from 'vitest'
import { resolveCellFocusRequest } from './cell-focus-request.ts'

test.each([
  ['a cell', { propertyId: 'price', rowInstanceId: '1-2' }, { kind: 'cell', cell: { row: 1, col: 1 } }],
  ['a column', { propertyId: 'price' }, { kind: 'cell', cell: { row: 0, col: 1 } }],
  ['a row by its key', { rowInstanceId: 'row_2' }, { kind: 'cell', cell: { row: 1, col: 0 } }],
  ['a row', { rowInstanceId: '1-2' }, { kind: 'cell', cell: { row: 1, col: 0 } }],
  ['a row that is gone', { propertyId: 'price', rowInstanceId: '9' }, { kind: 'rowMissing', cell: { row: 0, col: 1 } }],
  ['a property that is gone', { propertyId: 'cost', rowInstanceId: '1-2' }, { kind: 'columnMissing' }],
])('an address can lead to %s', (_, request, focus) => {
  const rows = [
    { id: '1-1', key: 'row_1' },
    { id: '1-2', key: 'row_2' },
  ]
  const columns = [{ key: 'id' }, { key: 'price' }]
  expect(resolveCellFocusRequest({ elementPath: [], ...request }, rows, columns)).toEqual(focus)
})
