import type { ClipboardEvent } from 'react'

/** Spreadsheets end the text of a copied cell with a line break, which would become a part of the value. */
export function pasteCellText(event: ClipboardEvent<HTMLTextAreaElement>): void {
  const text = event.clipboardData.getData('text/plain')
  const cellText = text.replace(/\r?\n$/, '')
  if (cellText === text || !event.clipboardData.getData('text/html').includes('<table')) return
  event.preventDefault()
  // The browser's own command, so that its "Undo" knows the text.
  document.execCommand('insertText', false, cellText)
}
