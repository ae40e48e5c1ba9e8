import type { ReactNode } from 'react'
import type { ViewerRow } from '#core/deploy/rows/views/viewer-rows.ts'
import { cellValueOf, gridCellText, textIn, textsOf } from '#core/editing/grid/clipboard/cell-text.ts'
import type { GridColumn } from '#core/editing/grid/grid-payload.ts'
import { isInapplicable } from '#core/editing/grid/planning/cell-lock.ts'
import type { Language } from '#core/messages/language.ts'
import type { Translate } from '#core/messages/translator.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { isStaticList, isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { KvxActionName } from '#core/values/names/catalog-names.ts'
import { isActionLiteralValue, isUnsetActionValue } from '#core/values/types/action-literal.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import type { RecordText } from './record-texts.ts'

/** The language shown now. */
export type CellReader = {
  readonly t: Translate
  readonly language: Language
  readonly numbers: Intl.NumberFormat
  readonly recordText: RecordText
  /** How many elements a list has. */
  readonly countText: (count: number) => string
}

export function cellReaderIn(language: Language, t: Translate, recordText: RecordText): CellReader {
  // To put together a text takes longer than to draw the rest of its row.
  const counts = new Map<number, string>()
  return {
    t,
    language,
    recordText,
    numbers: new Intl.NumberFormat(language, { maximumFractionDigits: 20 }),
    countText: (wanted) => cachedCompute(counts, wanted, (count) => t('pages:masterDataEditor.arrayCount', { count })),
  }
}

/** What a cell shows in words: what people search for, and what a spreadsheet would show. */
export function shownText(
  row: ViewerRow,
  column: GridColumn,
  { t, language, numbers, recordText, countText }: CellReader,
): string {
  const { propertyType: type } = column
  const present = cellValueOf(row, column)
  if (present === undefined || present === null || isInapplicable(column, row)) return ''
  if (isOfOtherForm(present, type)) return gridCellText({ propertyType: type, present, language })
  if (type.kind === 'localizedString')
    return textIn(language, present)?.text ?? Object.values(textsOf(present))[0] ?? ''
  if (typeof present === 'number') return isPlain(present) ? String(present) : numbers.format(present)
  if (type.kind === 'list') return isStaticList(present) && present.length > 0 ? countText(present.length) : ''
  if (type.kind === 'inline') return recordText(column, present)
  if (PropertyType.isAction(type)) return actionText(present, t)
  return gridCellText({ propertyType: type, present, language })
}

/** What has stood there since the property had another type is shown as it is stored. */
const isOfOtherForm = (present: StaticValue, type: GridColumn['propertyType']): boolean =>
  (type.kind === 'localizedString' && !isStaticObject(present)) || (type.kind === 'list' && !isStaticList(present))

/** Most numbers need no grouping, which takes long for thousands of rows. */
const isPlain = (value: number): boolean => Number.isInteger(value) && Math.abs(value) < 1000

function actionText(value: StaticValue, t: Translate): string {
  if (isUnsetActionValue(value)) return t('pages:masterDataEditor.actionNotSet')
  if (!isActionLiteralValue(value))
    return gridCellText({ propertyType: { kind: 'inline' }, present: value, language: 'en' })
  return KvxActionName.localName(KvxActionName.trusted(typeof value === 'string' ? value : value.action))
}

/** Contents only: the grid has one tip and one focus for all cells. */
export function drawCell(row: ViewerRow, column: GridColumn, reader: CellReader): ReactNode {
  const { propertyType: type } = column
  const present = cellValueOf(row, column)
  if (PropertyType.isBoolPrimitive(type) && typeof present === 'boolean' && !isInapplicable(column, row)) {
    return present ? '✓' : <span className="text-muted">✕</span>
  }
  const text = shownText(row, column, reader)
  // A text of another language only stands in for the one that is missing.
  const isStandIn = type.kind === 'localizedString' && textIn(reader.language, present) === undefined
  const isSummary = type.kind === 'list' || type.kind === 'inline' || PropertyType.isAction(type)
  return text !== '' && (isStandIn || isSummary) ? <span className="text-muted">{text}</span> : text
}
