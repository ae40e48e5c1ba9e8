import type { GridRow, TableColumn } from '#ui/kit/grid/grid-column.ts'
import { type DrawnWindow, drawnWindow, HEADER_HEIGHT, layOutColumns, ROW_HEIGHT } from '#ui/kit/grid/grid-layout.ts'

/**
 * Draws the same texts as the grid and nothing else: the least work against which the grid is measured. Texts only, no
 * React, no selection, and a text field that stands in the first cell.
 */
export function drawPlainGrid<Row extends GridRow>(
  box: HTMLElement,
  rows: readonly Row[],
  columns: readonly TableColumn<Row>[],
): () => void {
  const layout = layOutColumns(columns, true)
  const content = elementOf('grid-content', { width: layout.width, height: HEADER_HEIGHT + rows.length * ROW_HEIGHT })
  const drawn = new Map<number, HTMLElement>()
  const windowNow = () =>
    drawnWindow(
      layout,
      { left: box.scrollLeft, top: box.scrollTop, width: box.clientWidth, height: box.clientHeight },
      rows.length,
    )
  const rowElement = (index: number, { firstColumn, endColumn }: DrawnWindow): HTMLElement => {
    const element = elementOf('grid-row', { top: HEADER_HEIGHT + index * ROW_HEIGHT })
    const pinned = elementOf('grid-pinned', { width: layout.pinnedWidth })
    const number = elementOf('grid-number', {})
    number.textContent = `${index + 1}`
    pinned.append(number)
    element.append(pinned)
    const addCell = (parent: HTMLElement, column: number) => {
      const cell = elementOf('grid-cell', { left: layout.lefts[column], width: layout.widths[column] })
      const row = rows[index]
      cell.textContent = row === undefined ? '' : String(columns[column]?.draw(row) ?? '')
      parent.append(cell)
    }
    for (let column = 0; column < layout.pinnedCount; column += 1) addCell(pinned, column)
    for (let column = firstColumn; column < endColumn; column += 1) addCell(element, column)
    return element
  }
  const draw = () => {
    const next = windowNow()
    for (const [index, element] of drawn) {
      if (index >= next.firstRow && index < next.endRow) continue
      element.remove()
      drawn.delete(index)
    }
    for (let index = next.firstRow; index < next.endRow; index += 1) {
      if (drawn.has(index)) continue
      const element = rowElement(index, next)
      drawn.set(index, element)
      content.append(element)
    }
  }
  draw()
  const field = document.createElement('textarea')
  field.className = 'grid-field'
  field.dataset.editing = ''
  drawn.get(0)?.querySelector('.grid-cell')?.append(field)
  box.append(content)
  field.focus()
  box.addEventListener('scroll', draw)
  return () => {
    box.removeEventListener('scroll', draw)
    content.remove()
  }
}

function elementOf(className: string, style: Readonly<Record<string, number | undefined>>): HTMLElement {
  const element = document.createElement('div')
  element.className = className
  for (const [name, value] of Object.entries(style)) element.style.setProperty(name, `${value}px`)
  return element
}
