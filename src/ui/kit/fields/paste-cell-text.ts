import type { ClipboardEvent } from 'react'
import { withLineBreaks } from '#core/editing/grid/clipboard/tsv.ts'
import { cellsOfHtmlTable } from './html-table-cells.ts'

/**
 * Spreadsheets end the text of a copied cell with a line break, which would become a part of the value, and some write
 * blanks for those inside it.
 */
export function pasteCellText(event: ClipboardEvent<HTMLTextAreaElement>): void {
  const text = event.clipboardData.getData('text/plain')
  const cells = cellsOfHtmlTable(event.clipboardData.getData('text/html'))
  if (cells.length === 0) return
  const plain = text.replace(/\r?\n$/, '')
  const cellText = withLineBreaks([[plain]], cells)[0]?.[0] ?? plain
  if (cellText === text) return
  event.preventDefault()
  // The browser's own command, so that its "Undo" knows the text.
  document.execCommand('insertText', false, cellText)
}
