import type { ViewerRow } from '#core/deploy/rows/views/viewer-rows.ts'
import type { GridCellRefusal, GridColumn } from '#core/editing/grid/grid-payload.ts'
import type { Language } from '#core/messages/language.ts'
import { assertNever } from '#core/values/invariant.ts'
import { isStaticObject, StaticValue } from '#core/values/json/static-value.ts'
import { RESERVED_ID } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { parsePrimitiveText } from '#core/values/types/primitive-text.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { PropertyValue } from '#core/values/types/property-value.ts'
import { parseTimestamp } from '#core/values/types/timestamp.ts'

type CellValue = {
  readonly propertyType: PropertyType
  /** What the cell holds now. */
  readonly present?: StaticValue | undefined
  /** Of localized texts, a cell shows and takes only this one. */
  readonly language: Language
}

/** Null takes the value away. */
type ParsedCell = Result<StaticValue, GridCellRefusal>

/**
 * What a text means in a cell, whether it was typed or pasted. The text that the cell shows already means the value
 * that it holds, so that a table that comes back changes nothing.
 */
export function parseGridCellValue({ value: text, ...cell }: CellValue & { readonly value: string }): ParsedCell {
  const { propertyType: type, present = null, language } = cell
  if (isSameCellText(text, gridCellText(cell))) return Result.success(meantValue(type, present))
  switch (type.kind) {
    case 'primitive': {
      const { primitiveType } = type
      if (primitiveType === 'string') return Result.success(text)
      if (text.trim() === '') return Result.success(null)
      return Result.mapError(
        Result.map(parsePrimitiveText(text, primitiveType), (value) =>
          isSameInstant(value, present) ? present : value,
        ),
        (kind): GridCellRefusal =>
          kind === 'textUnreadable' ? { kind, value: text, primitiveType } : { kind, value: text },
      )
    }
    case 'enum': {
      const plain = text.normalize('NFKC').trim()
      const value = type.values.find((each) => each === text) ?? type.values.find((each) => each === plain)
      if (plain === '') return Result.success(null)
      return value === undefined ? Result.failure({ kind: 'invalidEnum', value: text }) : Result.success(value)
    }
    case 'ref':
      return Result.success(text.trim() === '' ? null : text.trim())
    case 'localizedString':
      return Result.success(withTextIn(language, present, text))
    case 'list':
      return Result.failure({
        kind: PropertyType.isInlineElementList(type) ? 'inlineListNotPastable' : 'listNotPastable',
      })
    case 'inline':
      return Result.failure({ kind: 'inlineNotPastable' })
    case 'verifyAction':
    case 'consumeAction':
    case 'acquireAction':
      return Result.failure({ kind: 'actionNotPastable', actionKind: type.kind })
    default:
      return assertNever(type)
  }
}

/** Spreadsheets write dates in a form of their own. */
function isSameInstant(a: StaticValue, b: StaticValue): boolean {
  const [one, other] = [parseTimestamp(a), parseTimestamp(b)]
  return one.kind === 'success' && other.kind === 'success' && one.value === other.value
}

/** A column that held texts before may hold the text "5", which whoever types it again means as a number. */
function meantValue(type: PropertyType, present: StaticValue): StaticValue {
  if (typeof present !== 'string' || type.kind !== 'primitive' || type.primitiveType === 'timestamp') return present
  return Result.valueOrUndefined(parsePrimitiveText(present, type.primitiveType)) ?? present
}

/** What a cell is edited and copied with. A value of another type than the column's is given as JSON. */
export function gridCellText({ propertyType: type, present, language }: CellValue): string {
  if (present === undefined || present === null) return ''
  if (type.kind === 'localizedString' && isStaticObject(present)) return textIn(language, present)?.text ?? ''
  if (PropertyType.isTimestampPrimitive(type) && typeof present === 'string') return readableTimestamp(present)
  return typeof present === 'string' && !isHiddenText(type, present) ? present : JSON.stringify(present)
}

/** In the cell of a number an empty text would look as if there were no value, and nobody would see what is wrong. */
const isHiddenText = (type: PropertyType, present: string): boolean =>
  present.trim() === '' && !PropertyValue.isUnsetStoredCell(type, present)

/** Spreadsheets change line breaks and write some blanks as others. */
export const isSameCellText = (a: string, b: string): boolean => a === b || plainText(a) === plainText(b)

const plainText = (text: string): string => text.replaceAll('\r\n', '\n').replaceAll('\u00a0', ' ')

export const gridCellValuesEqual = (a: StaticValue | undefined, b: StaticValue | undefined): boolean =>
  StaticValue.equals(a ?? null, b ?? null)

/** The value of a row in a column, the id among them. */
export const cellValueOf = (row: Pick<ViewerRow, 'id' | 'values'>, { key }: Pick<GridColumn, 'key'>) =>
  key === RESERVED_ID ? row.id : row.values.get(key)

/** "2026-08-01 15:00", in UTC: the form is read the same way everywhere, and read back. */
export function readableTimestamp(stored: string): string {
  const instant = parseTimestamp(stored)
  if (instant.kind === 'failure') return stored
  const text = new Date(instant.value).toISOString().replace('T', ' ')
  return text.replace(/(:00)?\.000Z$|Z$/, '')
}

type TaggedText = {
  /** Such as "ja-JP". */
  readonly tag: string
  readonly text: string
}

export function textIn(language: Language, value: StaticValue | undefined): TaggedText | undefined {
  // Asked for every cell that is drawn.
  const text = isStaticObject(value) ? value[language] : undefined
  if (typeof text === 'string') return { tag: language, text }
  const texts = textsOf(value)
  const tag = Object.keys(texts).find((each) => each.startsWith(`${language}-`))
  return tag === undefined ? undefined : { tag, text: texts[tag] ?? '' }
}

/** Of a localized value; none for anything else. */
export const textsOf = (value: StaticValue | undefined): Readonly<Record<string, string>> =>
  isStaticObject(value)
    ? Object.fromEntries(
        Object.entries(value).flatMap(([tag, text]) => (typeof text === 'string' ? [[tag, text] as const] : [])),
      )
    : {}

/** The other languages stay, and all keep their places: a team then sees only the changed text. */
function withTextIn(language: Language, present: StaticValue, text: string): StaticValue {
  const { tag = language } = textIn(language, present) ?? {}
  const { [tag]: _replaced, ...others } = textsOf(present)
  const texts = text.trim() === '' ? others : { ...textsOf(present), [tag]: text }
  return Object.keys(texts).length === 0 ? null : texts
}
