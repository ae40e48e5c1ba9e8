import type { GridColumn } from '#core/editing/grid/grid-payload.ts'
import type { Language } from '#core/messages/language.ts'
import { lettersOf } from '#core/messages/localized-entry.ts'
import type { PastedTable } from './paste-places.ts'

type PastedCells = Pick<PastedTable, 'cells' | 'columns' | 'startCol' | 'leftOut'> & {
  /** Of the titles: a table shows texts in the same one. */
  readonly language?: Language
}

/**
 * Tables of spreadsheets often begin with the titles of their columns, which are no row. They say to which columns the
 * values go, in whatever order they stand. Columns that the type lacks, such as one for notes, are left out. A first line
 * that names fewer than two columns, or mostly others, is a row: its values are written or refused like those below.
 */
export function followPastedTitles(pasted: PastedCells): PastedCells {
  const { columns, startCol } = pasted
  const [titles = [], ...cells] = pasted.cells
  // One word alone may also be a value that looks like the title of some other column.
  const isAlone = titles.length === 1
  const { named, language } = columnsCalled(titles, isAlone ? columns.slice(startCol, startCol + 1) : columns)
  const known = named.filter((column) => column !== undefined)
  const isKnown = (position: number): boolean => named[position] !== undefined
  const areTitles = known.length >= (isAlone ? 1 : Math.max(2, titles.length / 2))
  if (!areTitles || cells.length === 0) return pasted
  return {
    cells: cells.map((line) => line.filter((_, position) => isKnown(position))),
    columns: known,
    startCol: 0,
    ...(language !== undefined && { language }),
    leftOut: cells.flatMap((line) =>
      line.flatMap((text, position) =>
        isKnown(position) || text.trim() === '' ? [] : { kind: 'unknownColumn', title: titles[position] ?? '' },
      ),
    ),
  }
}

type NamedColumns = readonly (GridColumn | undefined)[]

type TitleReading = Pick<PastedCells, 'language'> & { readonly named: NamedColumns }

/**
 * A table shows all its titles in one language, or all as code calls them. So they are read together: alone, one may be
 * the name of another column, and columns with the same title are told apart by their order. People also type titles of
 * their own, with or without a unit.
 */
function columnsCalled(titles: readonly string[], columns: readonly GridColumn[]): TitleReading {
  const kinds = columns.find((column) => column.titles !== undefined)?.titles ?? []
  const readings: readonly [...TitleReading[], TitleReading] = [
    ...kinds.map(({ language }, kind) => ({
      language,
      named: distinctColumns(titles, columns, [({ name, titles: shown }) => [shown?.[kind]?.text ?? name]]),
    })),
    {
      named: distinctColumns(titles, columns, [
        ({ name, labels = [] }) => [name, ...labels],
        ({ titles: shown = [] }) => shown.map(({ text }) => text),
      ]),
    },
  ]
  const countOf = ({ named }: TitleReading) => named.filter((column) => column !== undefined).length
  return readings.reduce((best, reading) => (countOf(reading) > countOf(best) ? reading : best))
}

/** For each title a column that no title before it has; the first kind of names by which there is one counts. */
function distinctColumns(
  titles: readonly string[],
  columns: readonly GridColumn[],
  kinds: readonly ((column: GridColumn) => readonly string[])[],
): NamedColumns {
  const free = new Set(columns)
  return titles.map((title) => {
    const text = plainTitle(title)
    for (const namesOf of kinds) {
      const found = [...free].find((column) => namesOf(column).some((name) => plainTitle(name) === text))
      if (found === undefined) continue
      free.delete(found)
      return found
    }
    return undefined
  })
}

/** Spreadsheets break long titles into lines, and input methods write wide brackets. */
const plainTitle = (title: string): string => lettersOf(title.normalize('NFKC'))
