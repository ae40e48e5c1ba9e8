import { mapIfChanged } from '#core/values/collections/collection.ts'
import { assertNever } from '#core/values/invariant.ts'
import { type JsonValueTypeName, jsonValueTypeName } from '#core/values/json/json-kind.ts'
import { isStaticList, type StaticValue } from '#core/values/json/static-value.ts'
import { parseTimestamp, type TimestampIssue, utcTextOfOffsetTimestamp } from './timestamp.ts'

const KINDS = ['string', 'int32', 'int64', 'float32', 'float64', 'bool', 'timestamp'] as const

/** Type of a single value in a domain property or a catalog field. */
export type PrimitiveType = (typeof KINDS)[number]

type FloatType = 'float32' | 'float64'

export type PrimitiveValueIssue =
  | { readonly kind: 'typeMismatch'; readonly expected: PrimitiveType; readonly actualType: JsonValueTypeName }
  | { readonly kind: 'int32ExpectedInteger' }
  | { readonly kind: 'int32OutOfRange'; readonly min: number; readonly max: number }
  | { readonly kind: 'int64ExpectedInteger' }
  | { readonly kind: 'int64UnsafeInteger' }
  | { readonly kind: 'floatNaN'; readonly primitiveType: FloatType }
  | { readonly kind: 'floatNotFinite'; readonly primitiveType: FloatType }
  | { readonly kind: 'float32OutOfRange' }
  | TimestampIssue

const INT32_MIN = -(2 ** 31)
const INT32_MAX = 2 ** 31 - 1

/** Types that take every value of a narrower one without loss, besides the type itself. */
const WIDER_TYPES: Readonly<Partial<Record<PrimitiveType, readonly PrimitiveType[]>>> = {
  int32: ['int64', 'float64'],
  float32: ['float64'],
}

export const PrimitiveType = {
  kinds: KINDS as readonly PrimitiveType[],

  is: (text: unknown): text is PrimitiveType => KINDS.some((kind) => kind === text),

  isInteger: (type: PrimitiveType): type is 'int32' | 'int64' => type === 'int32' || type === 'int64',

  isNumeric: (type: PrimitiveType): type is 'int32' | 'int64' | FloatType =>
    type === 'int32' || type === 'int64' || type === 'float32' || type === 'float64',

  /** The first issue of the value, or nothing when it fits. */
  validateValue(value: unknown, type: PrimitiveType): PrimitiveValueIssue | undefined {
    switch (type) {
      case 'string':
      case 'bool':
        return typeof value === (type === 'bool' ? 'boolean' : 'string') ? undefined : typeMismatch(value, type)
      case 'int32':
        if (typeof value !== 'number') return typeMismatch(value, type)
        if (!Number.isInteger(value)) return { kind: 'int32ExpectedInteger' }
        if (value < INT32_MIN || value > INT32_MAX) return { kind: 'int32OutOfRange', min: INT32_MIN, max: INT32_MAX }
        return undefined
      case 'int64':
        if (typeof value !== 'number') return typeMismatch(value, type)
        if (!Number.isInteger(value)) return { kind: 'int64ExpectedInteger' }
        return Number.isSafeInteger(value) ? undefined : { kind: 'int64UnsafeInteger' }
      case 'float32':
      case 'float64':
        return validateFloat(value, type)
      case 'timestamp': {
        const instant = parseTimestamp(value)
        return instant.kind === 'failure' ? instant.error : undefined
      }
      default:
        return assertNever(type)
    }
  },

  parseTimestamp,

  /** Whether a place of type `to` can carry every value of type `from`. */
  isWideningCompatible: ({ from, to }: { from: PrimitiveType; to: PrimitiveType }): boolean =>
    from === to || (WIDER_TYPES[from]?.includes(to) ?? false),

  isTimestampStringPair: (a: PrimitiveType, b: PrimitiveType): boolean =>
    (a === 'timestamp' && b === 'string') || (a === 'string' && b === 'timestamp'),

  /**
   * Brings a value that a person wrote into the stored form: a timestamp with an offset becomes its UTC text. What
   * cannot be converted stays as it is, for the value checks to report.
   */
  coerceStaticValue(value: StaticValue, type: PrimitiveType, listDepth: number): StaticValue {
    if (type !== 'timestamp') return value
    if (listDepth === 0) return typeof value === 'string' ? (utcTextOfOffsetTimestamp(value) ?? value) : value
    if (!isStaticList(value)) return value
    return mapIfChanged(value, (item) => PrimitiveType.coerceStaticValue(item, type, listDepth - 1))
  },
}

function validateFloat(value: unknown, type: FloatType): PrimitiveValueIssue | undefined {
  if (typeof value !== 'number') return typeMismatch(value, type)
  if (Number.isNaN(value)) return { kind: 'floatNaN', primitiveType: type }
  if (!Number.isFinite(value)) return { kind: 'floatNotFinite', primitiveType: type }
  if (type === 'float32' && !Number.isFinite(Math.fround(value))) return { kind: 'float32OutOfRange' }
  return undefined
}

function typeMismatch(value: unknown, expected: PrimitiveType): PrimitiveValueIssue {
  return { kind: 'typeMismatch', expected, actualType: jsonValueTypeName(value) }
}
