export type TableCell = {
  readonly text: string
  /** Else a spreadsheet may read it as a number. */
  readonly isText: boolean
}

/**
 * The same table once more, for spreadsheets: from plain text alone they turn the id "1-3" into a date and "007" into
 * 7. Some know texts by their style, others by the attribute.
 */
export const serializeToHtmlTable = (lines: readonly (readonly TableCell[])[]): string =>
  `<meta charset="utf-8"><table>${lines.map((line) => `<tr>${line.map(cellElement).join('')}</tr>`).join('')}</table>`

const cellElement = ({ text, isText }: TableCell): string =>
  isText ? `<td style="mso-number-format:'\\@'" sdnum="1033;0;@">${escaped(text)}</td>` : `<td>${escaped(text)}</td>`

const ENTITIES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

/** A further blank would be lost, and a plain line break would begin another row. */
const escaped = (text: string): string =>
  text
    .replace(/[&<>"]/g, (character) => ENTITIES[character] ?? character)
    .replace(/(?<=^| ) | $/gm, '&nbsp;')
    .replace(/\r?\n/g, '<br style="mso-data-placement:same-cell">')
