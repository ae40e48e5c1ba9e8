import { jsonValueTypeName } from '#core/values/json/json-kind.ts'
import { type DomainRefusal, RestoreError } from './restore-error.ts'
import { MAX_REFUSAL_DEPTH } from './restore-payload-guards.ts'

const MAX_VALUE_LENGTH = 200

/** An English text for people who edit stored files: the refusal's kind and fields, then the refusal behind it. */
export const refusalText = (refusal: DomainRefusal): string => textAt(refusal, 1)

function textAt(refusal: DomainRefusal, depth: number): string {
  const { kind, cause, ...fields } = RestoreError.is(refusal) ? flattened(refusal) : { cause: undefined, ...refusal }
  const members = Object.entries(fields).flatMap(([key, value]) =>
    value === undefined ? [] : [`${key}=${valueText(value)}`],
  )
  const text = members.length === 0 ? kind : `${kind} (${members.join(', ')})`
  if (!isRefusal(cause)) return text
  return depth === MAX_REFUSAL_DEPTH ? `${text}: ... (truncated)` : `${text}: ${textAt(cause, depth + 1)}`
}

/** What is wrong comes first, and where. */
const flattened = ({ path, problem, cause }: RestoreError) => ({
  ...problem,
  path: path.length === 0 ? undefined : path.join('.'),
  cause,
})

function valueText(value: unknown): string {
  const text = jsonText(value) ?? jsonValueTypeName(value)
  return text.length > MAX_VALUE_LENGTH ? `${text.slice(0, MAX_VALUE_LENGTH)}...` : text
}

/** Nothing for what has no JSON form, or stands in itself. */
function jsonText(value: unknown): string | undefined {
  try {
    return JSON.stringify(value)
  } catch {
    return undefined
  }
}

const isRefusal = (value: unknown): value is DomainRefusal =>
  typeof value === 'object' && value !== null && 'kind' in value && typeof value.kind === 'string'
