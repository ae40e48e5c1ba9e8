import type { ReactNode } from 'react'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'

/** What the grid needs of a row: a key that stays while the row exists. The same object is not drawn again. */
export type GridRow = { readonly key: string }

/** Class names that mark a cell, or all cells of a row when a row has them. */
export type GridMark =
  | 'cell-error'
  | 'cell-warning'
  /** Marked by what takes longer than an edit, and dimmed until it is known anew. */
  | 'cell-built'
  | 'cell-changed'
  /** Packages disagree on it. */
  | 'cell-disputed'
  | 'cell-muted'
  | 'cell-struck'
  /** No value counts here. */
  | 'cell-inapplicable'

export type TableColumn<Row extends GridRow> = {
  readonly key: string
  /** Plain text, for screen readers too. */
  readonly title: string
  /** Stands in place of the title, such as a title with a filter. */
  readonly head?: ReactNode
  readonly width?: number
  /** Pinned columns come first and stay in sight. */
  readonly isPinned?: boolean
  readonly isRightAligned?: boolean
  /** What a cell shows: contents only, without a tip or a focus of their own. */
  readonly draw: (row: Row) => ReactNode
  /** The whole value: what the editor opens with and what the tip shows when the cell cuts it off. */
  readonly text: (row: Row) => string
  /** "none" for values that are edited beside the grid, or not at all. */
  readonly input: 'text' | 'choice' | 'none'
  readonly choices?: (row: Row) => readonly SearchableOption[]
  readonly isReadOnly?: (row: Row) => boolean
  /** What Space writes, for a value that it switches. */
  readonly toggled?: (row: Row) => string
  readonly marks?: (row: Row) => readonly GridMark[] | undefined
  /** Findings and other notes in words. The tip shows them and a screen reader says them after the value. */
  readonly notes?: (row: Row) => string | undefined
  /** What the text stands for, when that is not to be seen from it. Only the tip shows it. */
  readonly meaning?: (row: Row) => string | undefined
  /** A pane beside the grid edits or shows the value. */
  readonly hasPane?: boolean
}

/** Both count from 0; the column of row numbers does not count. */
export type CellCoord = { readonly row: number; readonly col: number }

/** With both ends. */
export type CellRange = {
  readonly startRow: number
  readonly endRow: number
  readonly startColumn: number
  readonly endColumn: number
}

/** What lies under the pointer. */
export type GridHit =
  | { readonly kind: 'cell'; readonly cell: CellCoord }
  | { readonly kind: 'rowNumber'; readonly row: number }
  | { readonly kind: 'corner' }

export const rowOfHit = (hit: Exclude<GridHit, { readonly kind: 'corner' }>): number =>
  hit.kind === 'cell' ? hit.cell.row : hit.row
