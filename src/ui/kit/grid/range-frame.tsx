/*
 * Splits the selected range into a piece over the pinned columns and one over the scrolled
 * columns, and draws a frame for each that exists.
 */
import type { CellRange } from './grid-column.ts'
import { type FramePiece, framePieces, type GridLayout } from './grid-layout.ts'

/** The frame of the selected range, drawn over the cells without taking the pointer. */
export function RangeFrame({ layout, range }: { readonly layout: GridLayout; readonly range: CellRange }) {
  const { pinned, scrolled } = framePieces(layout, range)
  const isSingle = range.startRow === range.endRow && range.startColumn === range.endColumn
  const piece = (place: FramePiece, isCut: 'left' | 'right' | undefined) => (
    <div className="grid-frame" data-single={isSingle || undefined} data-cut={isCut} style={place} />
  )
  // Where both exist, each is marked as cut where they meet: the scrolled piece at its left, the
  // pinned one at its right.
  const isParted = pinned !== undefined && scrolled !== undefined
  return (
    <>
      {scrolled !== undefined && piece(scrolled, isParted ? 'left' : undefined)}
      {pinned !== undefined && <div className="grid-pinned-frame">{piece(pinned, isParted ? 'right' : undefined)}</div>}
    </>
  )
}
