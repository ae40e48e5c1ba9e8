import type { ViewerRow } from '#core/deploy/rows/views/viewer-rows.ts'
import type { GridCellRefusal, GridColumn } from '#core/editing/grid/grid-payload.ts'
import { typedInstanceId } from '#core/editing/grid/planning/instance-ids.ts'
import type { Language } from '#core/messages/language.ts'
import { COMPOSITE_KEY_DELIMITER } from '#core/model/domain-types/identity/composite-id-order.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { cellValueOf, gridCellText, isSameCellText } from './cell-text.ts'

export type PastedTable = {
  readonly cells: readonly (readonly string[])[]
  readonly startRow: number
  readonly startCol: number
  /** Those that are displayed, in their order, then those that a filter hides. */
  readonly rows: readonly ViewerRow[]
  readonly displayedCount: number
  readonly columns: readonly GridColumn[]
  /** Positions of the rows that were selected as a whole; only these are written. */
  readonly targetRowIndices?: readonly number[] | undefined
  /** Of the type. */
  readonly keyMembers: readonly PropertyId[]
  readonly language: Language
  /** Cells for which the type has no column. */
  readonly leftOut?: readonly GridCellRefusal[]
}

/** Which row a pasted line means. */
type LinePlace =
  | { readonly kind: 'row'; readonly index: number }
  /** A new row, below the line before. */
  | { readonly kind: 'new' }
  /** Nothing stands in the line. */
  | { readonly kind: 'blank' }
  | { readonly kind: 'refused'; readonly refusal: GridCellRefusal }

type PastedLinePlaces = {
  readonly places: readonly LinePlace[]
  /** Positions of the rows that got a line by their name and not by its place. */
  readonly movedTo: readonly number[]
}

/**
 * A table that names its rows and says more of them goes by these names: it may have been sorted since it was copied.
 * Any other one goes by place.
 */
export function placePastedLines(table: PastedTable): PastedLinePlaces {
  const names = isBelowRows(table) ? undefined : nameColumnsOf(table)
  return names === undefined ? { places: placesInOrder(table), movedTo: [] } : placesByName(table, names)
}

/** What is pasted below the last row adds rows, whatever they are called. An empty table has no such place. */
export const isBelowRows = ({ startRow, displayedCount }: Pick<PastedTable, 'startRow' | 'displayedCount'>): boolean =>
  displayedCount > 0 && startRow >= displayedCount

const isBlank = (line: readonly string[]): boolean => line.every((text) => text.trim() === '')

function placesInOrder({
  cells,
  startRow,
  displayedCount,
  targetRowIndices,
}: Omit<PastedTable, 'rows'>): readonly LinePlace[] {
  return cells.map((line, position): LinePlace => {
    const index = targetRowIndices === undefined ? startRow + position : targetRowIndices[position]
    if (index !== undefined && index < displayedCount) return { kind: 'row', index }
    if (isBlank(line)) return { kind: 'blank' }
    return index === undefined ? { kind: 'refused', refusal: { kind: 'lineOutsideSelection' } } : { kind: 'new' }
  })
}

type PastedColumn = {
  readonly column: GridColumn
  /** Within the line. */
  readonly position: number
}

type NameColumns = {
  readonly names: readonly PastedColumn[]
  readonly others: readonly PastedColumn[]
}

/** The ids of the rows, or all values that make them up. */
function nameColumnsOf({ cells, columns, startCol, keyMembers }: PastedTable): NameColumns | undefined {
  const width = Math.max(...cells.map(({ length }) => length))
  const pasted = columns.slice(startCol, startCol + width).map((column, position) => ({ column, position }))
  const id = pasted.filter(({ column }) => column.key === RESERVED_ID)
  const members = pasted.filter(({ column }) => keyMembers.includes(column.key))
  const names = id.length > 0 ? id : members.length > 0 && members.length === keyMembers.length ? members : undefined
  const others = pasted.filter((each) => !names?.includes(each))
  return names === undefined || others.length === 0 ? undefined : { names, others }
}

function placesByName(table: PastedTable, { names, others }: NameColumns): PastedLinePlaces {
  const { cells, rows, startRow, displayedCount, language } = table
  const textOf = (row: ViewerRow, { column }: PastedColumn): string =>
    gridCellText({ propertyType: column.propertyType, present: cellValueOf(row, column), language })
  const nameOf = (line: readonly string[]): string => names.map(({ position }) => line[position]?.trim()).join('\n')
  const rowsByName = new Map<string, number[]>()
  for (const [index, row] of rows.entries()) {
    entryOf(rowsByName, names.map((name) => textOf(row, name).trim()).join('\n'), () => []).push(index)
  }
  const rowsCalled = (line: readonly string[]): number[] => {
    const name = nameOf(line)
    return rowsByName.get(name) ?? rowsByName.get(typedInstanceId(name)) ?? []
  }
  // Rows can share a name for a while, as after a change of the key: then the place tells them apart.
  const standing = cells.map((line, position) => {
    const called = rowsCalled(line)
    const index = called.indexOf(startRow + position)
    return index === -1 ? undefined : called.splice(index, 1)[0]
  })
  const known = cells.map((line, position) => standing[position] ?? rowsCalled(line).shift())
  const taken = new Set(known)
  const newNames = new Set<string>()
  const movedTo: number[] = []
  const places = cells.map((line, position): LinePlace => {
    const index = known[position]
    const inPlace = startRow + position
    if (index !== undefined) {
      if (index !== inPlace) movedTo.push(index)
      return { kind: 'row', index }
    }
    if (isBlank(line)) return { kind: 'blank' }
    const name = nameOf(line)
    const isNamed = name.trim() !== ''
    if (isNamed && (rowsByName.has(name) || newNames.has(name))) {
      return { kind: 'refused', refusal: { kind: 'idPastedTwice', id: name.replaceAll('\n', COMPOSITE_KEY_DELIMITER) } }
    }
    const rowInPlace = inPlace < displayedCount ? rows[inPlace] : undefined
    const isRenamed =
      rowInPlace !== undefined &&
      !taken.has(inPlace) &&
      others.every((other) => isSameCellText(line[other.position] ?? '', textOf(rowInPlace, other)))
    if (isRenamed) {
      taken.add(inPlace)
      return { kind: 'row', index: inPlace }
    }
    if (isNamed) newNames.add(name)
    return { kind: 'new' }
  })
  return { places, movedTo }
}
