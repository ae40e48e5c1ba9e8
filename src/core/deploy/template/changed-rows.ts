import type { ChangedRow } from '#core/contract/deploy-channels.ts'

/** A named member of a list, or the whole resource, with what it says besides the rows inside it. */
type TextRow = {
  readonly outer: TextRow | undefined
  /** Of its dash. */
  readonly column: number
  /** The list in which it stands. */
  readonly list: string
  name: string | undefined
  text: string
  readonly rows: TextRow[]
}

/**
 * The rows in which two texts of one resource differ. Both are as `writeYaml` writes them: reading them as YAML would take
 * seconds. What stands inside a new or a deleted row is not listed.
 */
export const changedRowsOf = (held: string, next: string): readonly ChangedRow[] =>
  changesBetween(rowsIn(held), rowsIn(next), { path: [], place: '' })

type RowPlace = Pick<ChangedRow, 'path' | 'place'>

function changesBetween(held: TextRow, next: TextRow, outer: RowPlace): readonly ChangedRow[] {
  const heldRows = byPlace(held, outer)
  const nextRows = byPlace(next, outer)
  const placeOf = (place: string, { name = '' }: TextRow): RowPlace => ({ path: [...outer.path, name], place })
  const present = Array.from(nextRows).flatMap(([key, row]): readonly ChangedRow[] => {
    const place = placeOf(key, row)
    const before = heldRows.get(key)
    if (before === undefined) return [{ operation: 'create', ...place }]
    const inside = changesBetween(before, row, place)
    return before.text === row.text ? inside : [{ operation: 'update', ...place }, ...inside]
  })
  const gone = Array.from(heldRows).filter(([key]) => !nextRows.has(key))
  return [...present, ...gone.map(([key, row]): ChangedRow => ({ operation: 'delete', ...placeOf(key, row) }))]
}

const byPlace = ({ rows }: TextRow, { place }: RowPlace): ReadonlyMap<string, TextRow> =>
  new Map(rows.map((row) => [`${place}/${row.list}/${row.name}`, row]))

/** Indentation, the dash of a list, a key and its value. */
const LINE = /^( *)(- )?(?:([\w.$/-]+):(?: (.*))?$)?/
const BEGINS_TEXT_OF_LINES = /(?:: |- )\|2?[+-]?$/

function rowsIn(text: string): TextRow {
  const resource: TextRow = { outer: undefined, column: -1, list: '', name: '', text: '', rows: [] }
  let row = resource
  /** The last key in each column. */
  const keys: string[] = []
  /** A text of several lines goes on as long as these stand behind it. */
  let textColumn = Number.POSITIVE_INFINITY
  for (const line of text.split('\n')) {
    const [, { length: column } = '', dash, key, value] = LINE.exec(line) ?? []
    if (column <= textColumn && line !== '') {
      while (row.outer !== undefined && row.column >= column) row = closed(row, row.outer)
      if (dash !== undefined) row = rowWithin(row, column, keys[column - 2])
      const keyColumn = dash === undefined ? column : column + 2
      if (key !== undefined) keys[keyColumn] = key
      if (key === 'name' && row.column === keyColumn - 2) row.name = quotedText(value)
      const beginsText = BEGINS_TEXT_OF_LINES.test(line)
      textColumn = beginsText ? (key === undefined ? column : keyColumn) : Number.POSITIVE_INFINITY
    }
    row.text += `${line}\n`
  }
  while (row.outer !== undefined) row = closed(row, row.outer)
  return resource
}

const rowWithin = (outer: TextRow, column: number, list = ''): TextRow => ({
  outer,
  column,
  list,
  name: undefined,
  text: '',
  rows: [],
})

/** What has no name belongs to the row around it. */
function closed(row: TextRow, outer: TextRow): TextRow {
  if (row.name !== undefined) {
    outer.rows.push(row)
  } else {
    outer.text += row.text
    outer.rows.push(...row.rows)
  }
  return outer
}

function quotedText(value = ''): string | undefined {
  try {
    const text: unknown = JSON.parse(value)
    return typeof text === 'string' ? text : undefined
  } catch {
    // Other tools write names in other ways.
    return undefined
  }
}
