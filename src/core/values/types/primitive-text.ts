import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import { PrimitiveType } from './primitive-type.ts'
import { parseTimestamp, utcTextOfOffsetTimestamp } from './timestamp.ts'

export type PrimitiveTextRefusal =
  | 'textUnreadable'
  /** "1,5" is not 15. */
  | 'decimalComma'
  /** A spreadsheet has cut digits off, or JavaScript would round the number. */
  | 'wholeNumberInexact'
  /** A whole number that needs more than 32 bits. */
  | 'wholeNumberTooLarge'
  /** "8/1/2026" is another day in each country. */
  | 'dateOrderUnclear'

type PrimitiveText = Result<string | number | boolean, PrimitiveTextRefusal>

const UNREADABLE: PrimitiveText = Result.failure('textUnreadable')

/** Reads a value as people type it or as a spreadsheet writes it, also with full-width characters. */
export function parsePrimitiveText(text: string, type: PrimitiveType): PrimitiveText {
  if (type === 'string') return Result.success(text)
  const plain = text.normalize('NFKC').trim()
  const value = readAs(type, plain)
  if (value.kind === 'failure') return value
  if (PrimitiveType.validateValue(value.value, type) === undefined) return value
  return type === 'int32' && Number.isInteger(value.value) ? Result.failure('wholeNumberTooLarge') : UNREADABLE
}

function readAs(type: Exclude<PrimitiveType, 'string'>, text: string): PrimitiveText {
  switch (type) {
    case 'bool':
      return YES.test(text) || NO.test(text) ? Result.success(YES.test(text)) : UNREADABLE
    case 'int32':
    case 'int64':
      return readWholeNumber(text)
    case 'float32':
    case 'float64':
      return readNumber(text)
    case 'timestamp':
      return readTimestamp(text)
    default:
      return assertNever(type)
  }
}

/** As people answer, and as they mark columns of spreadsheets. */
const YES = /^(true|yes|y|はい|예|네|[✓✔○〇])$/i
const NO = /^(false|no|n|いいえ|아니요|아니오|[✕✗×])$/i

const NUMBER = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i
/** Commas that part thousands. */
const GROUPED = /^[+-]?\d{1,3}(,\d{3})+(\.\d*)?$/
/** In many countries "1.000" is a thousand, and nobody writes a whole number with three decimals. */
const POINT_PARTS_THOUSANDS = /^[+-]?[1-9]\d{0,2}\.\d{3}$/

function readNumber(typed: string): Result<number, PrimitiveTextRefusal> {
  const text = typed.replace(/^\u2212/, '-')
  if (GROUPED.test(text)) return Result.success(Number(text.replaceAll(',', '')))
  if (/^[+-]?\d*,\d+$/.test(text)) return Result.failure('decimalComma')
  return NUMBER.test(text) ? Result.success(Number(text)) : Result.failure('textUnreadable')
}

function readWholeNumber(text: string): PrimitiveText {
  if (POINT_PARTS_THOUSANDS.test(text)) return UNREADABLE
  const number = readNumber(text)
  if (number.kind === 'failure' || !Number.isInteger(number.value)) return number
  if (!Number.isSafeInteger(number.value)) return Result.failure('wholeNumberInexact')
  return /e/i.test(text) ? UNREADABLE : number
}

/** A date that begins with the year, and a time unless it is midnight. */
const DATE = /^(\d{4})([-/.])(\d{1,2})\2(\d{1,2})(?:[ T](\d{1,2}):(\d{2})(?::(\d{2})(\.\d+)?)?)?$/

/** Japanese and Korean spreadsheets write "2026年8月1日" and "2026. 8. 1 오후 3:00". */
const asDate = (text: string): string =>
  text
    .replace(/^(\d{4})(?:\.|年|년) ?(\d{1,2})(?:\.|月|월) ?(\d{1,2})[.日일]?(?= |$)/, '$1-$2-$3')
    .replace(/(午前|午後|오전|오후) ?(\d{1,2})(?=:)/, (_, half: string, hour: string) =>
      String((Number(hour) % 12) + (half === '午後' || half === '오후' ? 12 : 0)),
    )

/** Dates are in UTC, unless an offset stands behind them. */
function readTimestamp(typed: string): PrimitiveText {
  const text = asDate(typed)
  const stored = utcTextOfOffsetTimestamp(text) ?? text
  if (parseTimestamp(stored).kind === 'success') return Result.success(stored)
  const [, year, , month = '', day = '', hour = '0', minute = '00', second = '00', fraction = ''] =
    DATE.exec(text) ?? []
  if (year === undefined) {
    return /^\d{1,2}[-/.]\d{1,2}[-/.]\d{2,4}\b/.test(text) ? Result.failure('dateOrderUnclear') : UNREADABLE
  }
  const [paddedMonth, paddedDay, paddedHour] = [month, day, hour].map((part) => part.padStart(2, '0'))
  return Result.success(`${year}-${paddedMonth}-${paddedDay}T${paddedHour}:${minute}:${second}${fraction}Z`)
}
