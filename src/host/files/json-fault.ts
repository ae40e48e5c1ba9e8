import type { z } from 'zod'
import { assertNever } from '#core/values/invariant.ts'
import { isPlainObject, type JsonValueTypeName, jsonValueTypeName } from '#core/values/json/json-kind.ts'

/** What is wrong at one place of a JSON file, for people who mend such files by hand. */
export type JsonFault = {
  /** The names that lead there, as in "properties.0.type"; empty for the file as a whole. */
  readonly field: string
} & (
  | { readonly kind: 'missing' | 'unknown' | 'otherForm' }
  | { readonly kind: 'otherType'; readonly expected: JsonValueTypeName; readonly found: JsonValueTypeName }
)

const TYPE_NAMES: { readonly [Expected in z.core.$ZodInvalidTypeExpected]?: JsonValueTypeName } = {
  array: 'array',
  boolean: 'boolean',
  int: 'number',
  null: 'null',
  number: 'number',
  object: 'object',
  record: 'object',
  string: 'string',
  tuple: 'array',
}

/** `path` leads to the issue through those that it stands in. */
export function jsonFaultOf(content: unknown, issue: z.core.$ZodIssue, path: readonly PropertyKey[]): JsonFault {
  const field = path.join('.')
  if (issue.code === 'unrecognized_keys') return { kind: 'unknown', field: [...path, issue.keys[0]].join('.') }
  const found = jsonValueTypeName(path.reduce(memberOf, content))
  if (found === 'undefined') return { kind: 'missing', field }
  const expected = issue.code === 'invalid_type' ? TYPE_NAMES[issue.expected] : undefined
  return expected === undefined || expected === found
    ? { kind: 'otherForm', field }
    : { kind: 'otherType', field, expected, found }
}

const memberOf = (value: unknown, name: PropertyKey): unknown =>
  Array.isArray(value) ? value[Number(name)] : isPlainObject(value) ? value[String(name)] : undefined

const TYPES_IN_ENGLISH: Readonly<Record<JsonValueTypeName, string>> = {
  array: 'a list',
  boolean: 'true or false',
  null: 'null',
  number: 'a number',
  object: 'an object',
  string: 'a text',
  undefined: 'nothing',
}

/** `message` says what no kind of fault does. */
export function jsonFaultText(fault: JsonFault, message: string): string {
  const place = fault.field === '' ? 'it' : `"${fault.field}"`
  switch (fault.kind) {
    case 'missing':
      return `${place} is missing`
    case 'unknown':
      return `${place} is not known here`
    case 'otherType':
      return `${place} must be ${TYPES_IN_ENGLISH[fault.expected]}, but is ${TYPES_IN_ENGLISH[fault.found]}`
    case 'otherForm':
      return `${place} is not as it should be (${message})`
    default:
      return assertNever(fault)
  }
}
