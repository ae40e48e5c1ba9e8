// biome-ignore-all lint/a11y/useSemanticElements: a real table would measure all its rows
// biome-ignore-all lint/a11y/useFocusableInteractive: the field in the selected cell has the focus

import { Plus } from 'lucide-react'
import { type CSSProperties, memo, type ReactNode } from 'react'
import type { GridMark, GridRow, TableColumn } from './grid-column.ts'
import { type DrawnWindow, HEADER_HEIGHT, ROW_HEIGHT } from './grid-layout.ts'

/** Columns as the rows draw them. */
export type DrawnColumns<Row extends GridRow> = {
  readonly columns: readonly TableColumn<Row>[]
  readonly styles: readonly CSSProperties[]
  readonly pinnedCount: number
  readonly pinnedStyle: CSSProperties
}

/** With other functions than before, all rows are drawn again. */
export type GridRowLook<Row extends GridRow> = {
  readonly drawRowNumber?: ((row: Row, index: number) => ReactNode) | undefined
  readonly rowMarks?: ((row: Row) => readonly GridMark[] | undefined) | undefined
}

type GridRowViewProps<Row extends GridRow> = GridRowLook<Row> &
  Pick<DrawnWindow, 'firstColumn' | 'endColumn'> & {
    readonly row: Row
    readonly index: number
    readonly isEmptyLine: boolean
    readonly drawn: DrawnColumns<Row>
    readonly isSelected: boolean
    /** The selected cell, which is drawn wherever the grid is scrolled to. */
    readonly activeColumn?: number | undefined
    readonly field?: ReactNode
  }

/** Drawn again only when the row, the columns or the selected cell in it change. */
export const GridRowView = memo(function GridRowView<Row extends GridRow>(props: GridRowViewProps<Row>) {
  const { row, index, isEmptyLine, drawn, isSelected, activeColumn, drawRowNumber, rowMarks } = props
  const { pinnedCount, pinnedStyle } = drawn
  return (
    <div
      role="row"
      data-active={activeColumn !== undefined || undefined}
      // What is no row has no number among them.
      aria-rowindex={isEmptyLine ? undefined : index + 2}
      aria-selected={isSelected || undefined}
      className={isEmptyLine ? 'grid-empty-line' : marked('grid-row', rowMarks?.(row))}
      style={{ top: HEADER_HEIGHT + index * ROW_HEIGHT }}
    >
      <div className="grid-pinned" style={pinnedStyle}>
        {isEmptyLine ? (
          // A header without a word would head nothing.
          <div role="gridcell" aria-colindex={1} className="grid-number">
            <Plus aria-hidden="true" size={14} />
          </div>
        ) : (
          <div role="rowheader" aria-colindex={1} className="grid-number">
            {drawRowNumber === undefined ? index + 1 : drawRowNumber(row, index)}
          </div>
        )}
        {cellsOf(props, range(0, pinnedCount))}
      </div>
      {cellsOf(props, scrolledColumns(props))}
    </div>
  )
}) as <Row extends GridRow>(props: GridRowViewProps<Row>) => ReactNode

const range = (first: number, end: number): readonly number[] =>
  Array.from({ length: end - first }, (_, index) => first + index)

/** The selected cell is drawn wherever the grid is scrolled to, in one list with the others: so it stays as it is. */
function scrolledColumns<Row extends GridRow>(props: GridRowViewProps<Row>): readonly number[] {
  const { firstColumn, endColumn, activeColumn, drawn } = props
  const columns = range(firstColumn, endColumn)
  if (activeColumn === undefined || activeColumn < drawn.pinnedCount || columns.includes(activeColumn)) return columns
  return activeColumn < firstColumn ? [activeColumn, ...columns] : [...columns, activeColumn]
}

const cellsOf = <Row extends GridRow>(
  { row, drawn: { columns, styles }, activeColumn, field }: GridRowViewProps<Row>,
  indexes: readonly number[],
): readonly ReactNode[] =>
  indexes.map((index) => {
    const column = columns[index]
    if (column === undefined) return null
    const isActive = index === activeColumn
    return (
      <div
        key={column.key}
        role="gridcell"
        aria-colindex={index + 2}
        aria-selected={isActive || undefined}
        className={marked('grid-cell', column.marks?.(row))}
        style={styles[index]}
      >
        {column.draw(row)}
        {isActive && field}
      </div>
    )
  })

const marked = (className: string, marks: readonly GridMark[] | undefined): string =>
  marks === undefined ? className : `${className} ${marks.join(' ')}`
