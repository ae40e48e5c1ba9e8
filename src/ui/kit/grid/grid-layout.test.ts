/*
 * Checks the geometry of the grid as pure arithmetic, without rendering anything. One column
 * layout and one scroll view are shared by the tests and never changed: a case that needs another
 * scroll place spreads the view into a new object. Expected values are written out in pixels, so
 * they depend on the row height of 28, the title height of 32 and the column widths below.
 */
import { describe, expect, test } from 'vitest'
import {
  canPinColumns,
  drawnWindow,
  framePieces,
  type GridView,
  hitAt,
  isSameWindow,
  layOutColumns,
  nearestCell,
  scrollToShow,
} from './grid-layout.ts'

/** Row numbers take 60, the two pinned columns 100 and 140, the others 200 each. */
const COLUMNS = [
  { width: 100, isPinned: true },
  { width: 140, isPinned: true },
  ...Array.from({ length: 8 }, () => ({ width: 200 })),
]
/**
 * The left edges come out as 60, 160, 300, 500 and so on in steps of 200 up to 1700, and the
 * content ends at 1900.
 */
const layout = layOutColumns(COLUMNS, true)
/** Ten rows below the titles. */
const view: GridView = { left: 0, top: 0, width: 1000, height: 32 + 280 }

test('columns are pinned only while they leave half of the width to the others', () => {
  // Row numbers and pinned columns take 60 + 100 + 140 = 300, which is exactly half of 600 but
  // more than 299.5.
  expect([600, 599].map((width) => canPinColumns(COLUMNS, width))).toEqual([true, false])
  expect(layout).toMatchObject({ pinnedCount: 2, pinnedWidth: 300, width: 1900 })
  expect(layOutColumns(COLUMNS, false)).toMatchObject({ pinnedCount: 0, pinnedWidth: 60, width: 1900 })
  // With no scrolled column left, there is no next left edge to read, so the pinned width falls
  // back to the whole width.
  expect(layOutColumns([{ width: 100, isPinned: true }], true)).toMatchObject({ pinnedCount: 1, pinnedWidth: 160 })
})

test('what is drawn changes in steps and always covers what is in sight', () => {
  // With 500 rows the end is never cut off by the row count, as the last window here ends at row
  // 56.
  const windows = Array.from({ length: 1000 }, (_, top) => drawnWindow(layout, { ...view, top }, 500))
  windows.forEach(({ firstRow, endRow }, top) => {
    expect(firstRow * 28).toBeLessThanOrEqual(top)
    expect(endRow * 28).toBeGreaterThanOrEqual(top + 280)
  })
  const changes = windows.filter((drawn, top) => top > 0 && !isSameWindow(drawn, windows[top - 1] ?? drawn))
  expect(changes.length).toBeLessThan(20)
  expect(drawnWindow(layout, view, 3)).toEqual({ firstRow: 0, endRow: 3, firstColumn: 2, endColumn: 7 })
  // Pinned columns cover content up to 900 + 300 = 1200, so column 6, which ends at 1300, is the
  // first in sight; one more is drawn before it.
  expect(drawnWindow(layout, { ...view, left: 900 }, 3)).toMatchObject({ firstColumn: 5, endColumn: 10 })
})

describe('the cell under a point', () => {
  test.each([
    ['the first cell', 0, { x: 60, y: 32 }, { kind: 'cell', cell: { row: 0, col: 0 } }],
    [
      'a border belongs to the cell that begins there',
      0,
      { x: 160, y: 60 },
      { kind: 'cell', cell: { row: 1, col: 1 } },
    ],
    [
      'a pinned column covers what is scrolled below it',
      700,
      { x: 290, y: 32 },
      { kind: 'cell', cell: { row: 0, col: 1 } },
    ],
    ['a scrolled column', 700, { x: 300, y: 32 }, { kind: 'cell', cell: { row: 0, col: 5 } }],
    ['a row number', 700, { x: 59, y: 70 }, { kind: 'rowNumber', row: 1 }],
    ['the corner', 0, { x: 10, y: 10 }, { kind: 'corner' }],
    ['a title', 0, { x: 100, y: 10 }, undefined],
    ['below the last row', 0, { x: 100, y: 32 + 28 * 5 }, undefined],
    ['right of the last column', 950, { x: 980, y: 40 }, undefined],
  ])('%s', (_, left, point, hit) => {
    expect(hitAt(layout, { ...view, left }, 5, point)).toEqual(hit)
  })

  test('is the nearest one while something is dragged outside', () => {
    expect(nearestCell(layout, view, 5, { x: -50, y: -50 })).toEqual({ row: 0, col: 0 })
    // The point is first clamped to the view, giving content x 1900 and row 10, then to the last
    // column and row.
    expect(nearestCell(layout, { ...view, left: 900 }, 5, { x: 5000, y: 5000 })).toEqual({ row: 4, col: 9 })
  })
})

test.each([
  ['a cell in sight moves nothing', { left: 0, top: 0 }, { row: 3, col: 4 }, { left: 0, top: 0 }],
  ['below: the row comes to the lower edge', { left: 0, top: 0 }, { row: 10, col: 2 }, { left: 0, top: 28 }],
  ['above: to the upper edge', { left: 0, top: 280 }, { row: 2, col: 2 }, { left: 0, top: 56 }],
  ['right of it', { left: 0, top: 0 }, { row: 0, col: 6 }, { left: 300, top: 0 }],
  ['hidden behind the pinned columns', { left: 500, top: 0 }, { row: 0, col: 3 }, { left: 200, top: 0 }],
  ['a pinned cell is always in sight', { left: 500, top: 0 }, { row: 0, col: 1 }, { left: 500, top: 0 }],
])('scrolling to %s', (_, place, cell, expected) => {
  // For column 6 the right edge decides: 1300 - 1000 = 300. For column 3 it is the left edge, less
  // the pinned width: 500 - 300 = 200.
  expect(scrollToShow(layout, { ...view, ...place }, cell)).toEqual(expected)
})

test('a range over pinned and scrolled columns has its frame in two pieces', () => {
  const rows = { startRow: 1, endRow: 2 }
  expect(framePieces(layout, { ...rows, startColumn: 1, endColumn: 3 })).toEqual({
    pinned: { left: 160, top: 60, width: 140, height: 56 },
    scrolled: { left: 300, top: 60, width: 400, height: 56 },
  })
  // Keys are compared because `toEqual` would also accept a piece that is present but undefined.
  expect(Object.keys(framePieces(layout, { ...rows, startColumn: 0, endColumn: 1 }))).toEqual(['pinned'])
  expect(Object.keys(framePieces(layout, { ...rows, startColumn: 2, endColumn: 2 }))).toEqual(['scrolled'])
})
