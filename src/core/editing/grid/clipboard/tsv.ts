/** Lines of cells, as spreadsheets write a table as text. A quoted cell may hold tabs and line breaks. */
export function parseTSV(text: string): readonly (readonly string[])[] {
  if (text === '') return []
  // A line break alone is one empty cell, as spreadsheets copy it.
  const table = text.replace(/\r?\n$/, '')
  const lines: string[][] = []
  let line: string[] = []
  let field = ''
  let isAtStart = true
  const endField = () => {
    line.push(field)
    field = ''
    isAtStart = true
  }
  for (let index = 0; index < table.length; index += 1) {
    const character = table[index]
    const quoted = character === '"' && isAtStart ? quotedAt(table, index) : undefined
    if (quoted !== undefined) {
      field = quoted.replaceAll('""', '"')
      index += quoted.length + 1
      isAtStart = false
    } else if (character === '\t') endField()
    else if (character === '\n' || (character === '\r' && table[index + 1] === '\n')) {
      if (character === '\r') index += 1
      endField()
      lines.push(line)
      line = []
    } else {
      field += character
      isAtStart = false
    }
  }
  endField()
  lines.push(line)
  return lines
}

/**
 * The cells of a text with the line breaks that they have in the HTML of the same table: some spreadsheets write blanks
 * for them into the text. All else is as the text has it, and a table of another form says nothing about it.
 */
export function withLineBreaks(
  cells: readonly (readonly string[])[],
  inHtml: readonly (readonly string[])[],
): readonly (readonly string[])[] {
  const isSameForm =
    cells.length === inHtml.length && cells.every((line, index) => line.length === inHtml[index]?.length)
  if (!isSameForm) return cells
  return cells.map((line, row) => line.map((text, column) => brokenAs(text, inHtml[row]?.[column] ?? '')))
}

function brokenAs(text: string, inHtml: string): string {
  const isSame = inHtml.includes('\n') && inHtml.replaceAll(/\s/g, ' ') === text.replaceAll(/\s/g, ' ')
  return isSame && !text.includes('\n')
    ? text.replaceAll(/ /g, (blank, at: number) => (inHtml[at] === '\n' ? '\n' : blank))
    : text
}

/**
 * What stands between the quotes, if they are there for the table. Spreadsheets quote a cell only when something in it
 * would end it; all other quotes are a part of its text, such as those of somebody who speaks.
 */
function quotedAt(table: string, start: number): string | undefined {
  let end = table.indexOf('"', start + 1)
  while (end !== -1 && table[end + 1] === '"') end = table.indexOf('"', end + 2)
  const quoted = table.slice(start + 1, end)
  return end !== -1 && (quoted === '' || /["\t\n\r]/.test(quoted)) ? quoted : undefined
}

export function serializeToTSV(lines: readonly (readonly string[])[]): string {
  const text = lines.map((line) => line.map(quoted).join('\t')).join('\n')
  // An empty cell at the end would be lost with the line break before it.
  return lines.at(-1)?.join('\t') === '' ? `${text}\n` : text
}

const quoted = (text: string): string => (/[\t\n\r]|^"/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)
