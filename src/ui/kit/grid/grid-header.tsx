// biome-ignore-all lint/a11y/useSemanticElements: a real table would measure all its rows
// biome-ignore-all lint/a11y/useFocusableInteractive: the field in the selected cell has the focus

import { memo, type PointerEvent, type ReactNode } from 'react'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { GridRow, TableColumn } from './grid-column.ts'
import { clampWidth, type DrawnWindow } from './grid-layout.ts'
import type { DrawnColumns } from './grid-row.tsx'

type GridHeaderProps<Row extends GridRow> = Pick<DrawnWindow, 'firstColumn' | 'endColumn'> & {
  readonly drawn: DrawnColumns<Row>
  readonly widths: readonly number[]
  readonly onResize: (column: TableColumn<Row>, width: number) => void
}

/** Titles of the columns, and the borders by which their widths are dragged. */
export const GridHeader = memo(function GridHeader<Row extends GridRow>(props: GridHeaderProps<Row>) {
  const t = useTranslate()
  const { drawn, firstColumn, endColumn } = props
  const title = (column: TableColumn<Row>, index: number) => (
    <div
      key={column.key}
      role="columnheader"
      aria-colindex={index + 2}
      className="grid-title"
      style={drawn.styles[index]}
    >
      {column.head ?? <span className="truncate">{column.title}</span>}
      <div
        aria-hidden="true"
        className="grid-resizer"
        onPointerDown={(event) => dragWidth(event, props.widths[index] ?? 0, (width) => props.onResize(column, width))}
      />
    </div>
  )
  return (
    <div role="row" aria-rowindex={1} className="grid-header">
      <div className="grid-pinned" style={drawn.pinnedStyle}>
        <div role="columnheader" aria-colindex={1} className="grid-number">
          <span className="sr-only">{t('common:grid.rowNumbers')}</span>
        </div>
        {drawn.columns.slice(0, drawn.pinnedCount).map(title)}
      </div>
      {drawn.columns.slice(firstColumn, endColumn).map((column, index) => title(column, firstColumn + index))}
    </div>
  )
}) as <Row extends GridRow>(props: GridHeaderProps<Row>) => ReactNode

function dragWidth(press: PointerEvent<HTMLElement>, startWidth: number, onWidth: (width: number) => void): void {
  if (press.button !== 0) return
  press.preventDefault()
  press.stopPropagation()
  const { currentTarget: border, clientX: startX, pointerId } = press
  border.setPointerCapture(pointerId)
  border.onpointermove = ({ clientX }) => onWidth(clampWidth(startWidth + clientX - startX))
  border.onlostpointercapture = () => {
    border.onpointermove = null
  }
}
