import type { z } from 'zod'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { Result } from '#core/values/result.ts'
import {
  PROJECT_FILE_FORMS,
  type ProjectFileKind,
  type ProjectFileReadFailure,
  readBoundedProjectFile,
} from './bounded-file.ts'
import { asError } from './error-code.ts'
import { type JsonFault, jsonFaultOf, jsonFaultText } from './json-fault.ts'
import { replaceFile } from './replace-file.ts'

export type JsonReadFailure =
  | ProjectFileReadFailure
  | {
      readonly kind: 'invalid_json'
      readonly cause: Error
      /** A merge left both versions in the file, for a person to choose. */
      readonly hasConflictMarks: boolean
    }
  /** The next save would store another number. */
  | { readonly kind: 'rounded_number'; readonly cause: Error; readonly number: string }
  | {
      readonly kind: 'schema_violation'
      readonly cause: Error
      readonly firstFault: JsonFault
      /** The same and what else is wrong, in English. */
      readonly faultText: string
    }

export function readJsonFile<Content>(
  path: string,
  schema: z.ZodType<Content>,
  kind: ProjectFileKind = 'json',
): Result<Content, JsonReadFailure> {
  const text = readBoundedProjectFile(path, kind)
  if (text.kind === 'failure') return text
  const value = parseJson(text.value)
  if (value.kind === 'failure') return value
  const content = schema.safeParse(value.value)
  if (content.success) return Result.success(content.data)
  return Result.failure(schemaViolation(value.value, content.error.issues))
}

function parseJson(text: string): Result<unknown, JsonReadFailure> {
  try {
    const value: unknown = JSON.parse(text)
    const number = /\d{16}/.test(text) ? findRoundedNumber(text) : undefined
    if (number === undefined) return Result.success(value)
    const cause = new Error(`${number} is more than a whole number can be without being rounded`)
    return Result.failure({ kind: 'rounded_number', cause, number })
  } catch (error) {
    const cause = asError(error)
    return Result.failure({ kind: 'invalid_json', cause, hasConflictMarks: hasConflictMarks(text) })
  }
}

/** Git and other tools begin the first of the two versions with such a line. */
export const hasConflictMarks = (text: string): boolean => /^<{7}( |$)/m.test(text)

/**
 * The first whole number of a JSON text that is stored as another one when it is read and written again. What was
 * written here is none, though the last digits of its text may be zeros in place of its own.
 */
function findRoundedNumber(text: string): string | undefined {
  let found: string | undefined
  JSON.parse(text, (_, value: unknown, context?: { readonly source?: string }) => {
    const digits = context?.source ?? ''
    if (typeof value !== 'number' || !/^-?\d{16,}$/.test(digits) || digits === String(value)) return
    if (BigInt(digits) !== BigInt(value)) found ??= digits
  })
  return found
}

const SHOWN_ISSUES = 10

function schemaViolation(content: unknown, issues: readonly z.core.$ZodIssue[]): JsonReadFailure {
  const [first] = issues
  if (first === undefined) throw new Error('A schema has refused a value without an issue')
  const found = [...innerIssues(issues, [])]
  const listed = (text: (found: FoundIssue) => string): string =>
    `${found.slice(0, SHOWN_ISSUES).map(text).join('; ')}${found.length > SHOWN_ISSUES ? ' ...' : ''}`
  const lines = listed(({ path, issue }) => `${path.length === 0 ? '(root)' : path.join('.')}: ${issue.message}`)
  return {
    kind: 'schema_violation',
    cause: new Error(`Schema validation failed: ${lines}`),
    firstFault: jsonFaultOf(content, first, first.path),
    faultText: listed(({ path, issue }) => jsonFaultText(jsonFaultOf(content, issue, path), issue.message)),
  }
}

type FoundIssue = { readonly issue: z.core.$ZodIssue; readonly path: readonly PropertyKey[] }

/** An issue that stands for others gives way to them: they say what is wrong. */
function* innerIssues(issues: readonly z.core.$ZodIssue[], place: readonly PropertyKey[]): Generator<FoundIssue> {
  for (const issue of issues) {
    const path = [...place, ...issue.path]
    const nested = nestedIssues(issue)
    if (nested.length > 0) yield* innerIssues(nested, path)
    else yield { issue, path }
  }
}

function nestedIssues(issue: z.core.$ZodIssue): readonly z.core.$ZodIssue[] {
  switch (issue.code) {
    case 'invalid_union':
      return issue.errors.flat()
    case 'invalid_key':
    case 'invalid_element':
      return issue.issues
    default:
      return []
  }
}

export type JsonTextRefusal =
  | { readonly kind: 'nonFiniteNumber'; readonly key: string; readonly value: number }
  | { readonly kind: 'refused'; readonly cause: Error }
  | { readonly kind: 'tooLarge'; readonly sizeBytes: number; readonly maxBytes: number }

/**
 * Text of a JSON file of a project, never more than is read back. Members stand in the order that the value gives them,
 * only the values of a row by property id: then a row changes only in the lines of its changed values.
 */
export function projectJsonText(value: unknown, kind: ProjectFileKind = 'json'): Result<string, JsonTextRefusal> {
  const json = stringify(withOrderedRowValues(value))
  if (json === undefined) {
    return Result.failure({ kind: 'refused', cause: new Error('Value cannot be serialized as JSON') })
  }
  // JSON writes null for the numbers that it does not know.
  const nonFinite = json.includes('null') ? findNonFiniteNumber(value, '') : undefined
  if (nonFinite) return Result.failure({ kind: 'nonFiniteNumber', ...nonFinite })

  const text = `${json}\n`
  const sizeBytes = Buffer.byteLength(text)
  const { maxBytes } = PROJECT_FILE_FORMS[kind]
  return sizeBytes > maxBytes ? Result.failure({ kind: 'tooLarge', sizeBytes, maxBytes }) : Result.success(text)
}

/** Replaces the whole file in one step, or leaves it as it was. */
export async function writeJsonFile(path: string, value: unknown): Promise<Result<undefined, JsonTextRefusal>> {
  const text = projectJsonText(value)
  if (text.kind === 'failure') return text
  try {
    await replaceFile({ path, text: text.value, mode: 0o644 })
    return Result.success()
  } catch (error) {
    return Result.failure({ kind: 'refused', cause: asError(error) })
  }
}

/** Nothing for what has no JSON form, such as a function or an object inside itself. */
function stringify(value: unknown): string | undefined {
  try {
    return JSON.stringify(value, null, 2)
  } catch {
    return undefined
  }
}

function withOrderedRowValues(value: unknown): unknown {
  if (!isPlainObject(value)) return value
  const { rowKey, values, sourceInstanceId, overrides } = value
  if (rowKey !== undefined && isPlainObject(values)) return { ...value, values: inMemberOrder(values) }
  if (sourceInstanceId !== undefined && isPlainObject(overrides)) {
    return { ...value, overrides: inMemberOrder(overrides) }
  }
  return value
}

const inMemberOrder = (value: object): object =>
  Object.fromEntries(Object.entries(value).sort(([a], [b]) => compareIdentifierOrdinal(a, b)))

function findNonFiniteNumber(
  value: unknown,
  key: string,
): { readonly key: string; readonly value: number } | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? undefined : { key, value }
  if (typeof value !== 'object' || value === null) return undefined
  for (const [name, member] of Object.entries(value)) {
    const found = findNonFiniteNumber(member, name)
    if (found) return found
  }
  return undefined
}
