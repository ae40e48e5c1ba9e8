import { type JsonValueTypeName, jsonValueTypeName } from '#core/values/json/json-kind.ts'
import { Result } from '#core/values/result.ts'

/** Year, month, day, hour, minute, second and an optional fraction. The zone is required: without one, the platform
 * reads the machine's local time and a project would be valid in one country only. */
const ISO8601_COMPONENTS_REGEX = /^(\d{4})-(\d{2})-(\d{2})T(\d{2}):(\d{2}):(\d{2})(?:\.(\d+))?(?:Z|[+-]\d{2}:\d{2})$/

export type TimestampIssue =
  | { readonly kind: 'typeMismatch'; readonly expected: 'timestamp'; readonly actualType: JsonValueTypeName }
  | { readonly kind: 'timestampInvalidFormat' }
  | { readonly kind: 'timestampInvalidValue' }

/** Epoch milliseconds of a text whose written fields are its own UTC reading. */
export function parseTimestamp(value: unknown): Result<number, TimestampIssue> {
  if (typeof value !== 'string') {
    return Result.failure({ kind: 'typeMismatch', expected: 'timestamp', actualType: jsonValueTypeName(value) })
  }
  const match = ISO8601_COMPONENTS_REGEX.exec(value)
  if (match === null) return Result.failure({ kind: 'timestampInvalidFormat' })
  const written = match.slice(1).map((field) => Number(field ?? 0))
  const instant = Date.parse(value)
  if (written[0] === 0 || !isReadingOf(instant, written)) return Result.failure({ kind: 'timestampInvalidValue' })
  return Result.success(instant)
}

/** The UTC text of a valid date-time that was written with an offset, or nothing for any other text. */
export function utcTextOfOffsetTimestamp(text: string): string | undefined {
  const offset = /[+-]\d{2}:\d{2}$/.exec(text)
  if (offset === null || parseTimestamp(`${text.slice(0, offset.index)}Z`).kind === 'failure') return undefined
  const instant = Date.parse(text)
  return Number.isNaN(instant) ? undefined : new Date(instant).toISOString()
}

function isReadingOf(instant: number, written: readonly number[]): boolean {
  const date = new Date(instant)
  const read = [
    date.getUTCFullYear(),
    date.getUTCMonth() + 1,
    date.getUTCDate(),
    date.getUTCHours(),
    date.getUTCMinutes(),
    date.getUTCSeconds(),
    date.getUTCMilliseconds(),
  ]
  return read.every((field, index) => field === written[index])
}
