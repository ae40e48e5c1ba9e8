/** The texts of the first table in copied HTML, with the line breaks inside its cells; none without a table. */
export function cellsOfHtmlTable(html: string): readonly (readonly string[])[] {
  if (!html.includes('<table')) return []
  // Such a document runs and loads nothing.
  const table = new DOMParser().parseFromString(html, 'text/html').querySelector('table')
  return Array.from(table?.rows ?? [], ({ cells }) => Array.from(cells, textOf))
}

/** Line breaks of the source are blanks. */
function textOf(cell: Node): string {
  if (cell instanceof Text) return cell.data.replaceAll(/[\r\n]/g, ' ')
  return cell.nodeName === 'BR' ? '\n' : Array.from(cell.childNodes, textOf).join('')
}
