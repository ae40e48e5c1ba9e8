import { isPlainObject } from '#core/values/json/json-kind.ts'
import { type Failure, Result } from '#core/values/result.ts'

/** Segments from the restored value down to the failing place; a number is a position counted from 0. */
export type RestorePath = readonly (string | number)[]

/** A `value` is there only when one was found: a missing field has none. */
export type RestoreProblem =
  | { readonly kind: 'invalidField'; readonly expected: string; readonly value?: unknown }
  | {
      readonly kind: 'duplicateKey'
      readonly key: string
      readonly firstIndex: number
      readonly duplicateIndex: number
    }
  | { readonly kind: 'invalidValue'; readonly reason: string; readonly value?: unknown }
  | { readonly kind: 'invalidComposition'; readonly value?: unknown }

/** A refusal of the domain, known here only by its tag. */
export type DomainRefusal = { readonly kind: string }

/** Untrusted JSON could not be restored. Only the first failure is reported, with its whole path. */
export type RestoreError = {
  readonly kind: 'restoreError'
  readonly path: RestorePath
  readonly problem: RestoreProblem
  /** Why the domain refused the composed value; there exactly for an "invalidComposition". */
  readonly cause?: DomainRefusal
}

/** An identifier or name type with its validating `create`. */
export type ParsedType<T, E extends DomainRefusal = DomainRefusal> = {
  readonly create: (text: string) => Result<T, E>
}

type Fields = Readonly<Record<string, unknown>>
type Refusal = Failure<RestoreError> | undefined

/**
 * Functions of every restore. The `unless…` guards give nothing when the check passes, so a restore chains them
 * with `??` and returns the first failure; `fieldsOf` reads the members, and the `…At` functions give typed values.
 */
export const RestoreError = {
  is: (value: unknown): value is RestoreError => isPlainObject(value) && value.kind === 'restoreError',

  invalidField: (path: RestorePath, expected: string, value?: unknown): RestoreError =>
    restoreError(path, { kind: 'invalidField', expected, ...found(value) }),

  invalidValue: (path: RestorePath, reason: string, value?: unknown): RestoreError =>
    restoreError(path, { kind: 'invalidValue', reason, ...found(value) }),

  duplicateKey: (path: RestorePath, key: string, firstIndex: number, duplicateIndex: number): RestoreError =>
    restoreError(path, { kind: 'duplicateKey', key, firstIndex, duplicateIndex }),

  prepend: (path: RestorePath, error: RestoreError): RestoreError =>
    path.length === 0 ? error : { ...error, path: [...path, ...error.path] },

  /** Members of a plain object; of anything else none, so that they can be read beside a guard of the same value. */
  fieldsOf: (value: unknown): Fields => (isPlainObject(value) ? value : {}),

  /** Puts the path before a restore error's own; any other refusal becomes a restore error at the path. */
  at: <T>(path: RestorePath, result: Result<T, DomainRefusal>): Result<T, RestoreError> => located(path, result),

  parseAt: <T>(path: RestorePath, value: unknown, type: ParsedType<T>): Result<T, RestoreError> =>
    typeof value === 'string'
      ? located(path, type.create(value), value)
      : Result.failure(RestoreError.invalidField(path, 'text', value)),

  optionalParseAt: <T>(path: RestorePath, value: unknown, type: ParsedType<T>): Result<T | undefined, RestoreError> =>
    value === undefined ? Result.success(undefined) : RestoreError.parseAt(path, value, type),

  optionalAt: <T>(
    path: RestorePath,
    value: unknown,
    restore: (value: unknown) => Result<T, DomainRefusal>,
  ): Result<T | undefined, RestoreError> =>
    value === undefined ? Result.success(undefined) : RestoreError.at(path, restore(value)),

  /** A value of the right form that is not acceptable; the reason is the refusal's kind. */
  invalidValueAt: <T>(path: RestorePath, value: unknown, result: Result<T, DomainRefusal>): Result<T, RestoreError> =>
    Result.mapError(result, (refusal) => RestoreError.invalidValue(path, refusal.kind, value)),

  /** The parts were valid, but the domain refused what was built from them. */
  rejected: <T>(path: RestorePath, value: unknown, result: Result<T, DomainRefusal>): Result<T, RestoreError> =>
    Result.mapError(result, (refusal) => composition(path, refusal, value)),

  /** Restores the elements of a list in order; the first failure is located at its position. */
  traverseArray<T>(
    path: RestorePath,
    value: unknown,
    restore: (element: unknown, index: number) => Result<T, DomainRefusal>,
  ): Result<T[], RestoreError> {
    if (!Array.isArray(value)) return Result.failure(RestoreError.invalidField(path, 'list', value))
    return Result.traverse(value, (element, index) => {
      const restored = restore(element, index)
      return restored.kind === 'success' ? restored : located([...path, index], restored)
    })
  },

  /** Empty lists are not stored. A null in place of one is no empty list, but damage. */
  listOrNone: (value: unknown): unknown => (value === undefined ? [] : value),

  textAt: (path: RestorePath, value: unknown): Result<string, RestoreError> =>
    typeof value === 'string' ? Result.success(value) : Result.failure(RestoreError.invalidField(path, 'text', value)),

  booleanAt: (path: RestorePath, value: unknown): Result<boolean, RestoreError> =>
    typeof value === 'boolean'
      ? Result.success(value)
      : Result.failure(RestoreError.invalidField(path, 'true or false', value)),

  oneOfAt<T extends string>(
    path: RestorePath,
    value: unknown,
    allowed: readonly T[],
    expected: string,
  ): Result<T, RestoreError> {
    const match = allowed.find((text) => text === value)
    return match === undefined
      ? Result.failure(RestoreError.invalidField(path, expected, value))
      : Result.success(match)
  },

  unlessObject: (value: unknown, expected: string): Refusal =>
    isPlainObject(value) ? undefined : Result.failure(RestoreError.invalidField([], expected, value)),

  unlessClosedObject: (value: unknown, expected: string, fields: readonly string[]): Refusal =>
    RestoreError.unlessObject(value, expected) ?? RestoreError.unlessOnlyFields(value, fields),

  unlessOnlyFields(value: unknown, fields: readonly string[]): Refusal {
    const members = RestoreError.fieldsOf(value)
    const unknownField = Object.keys(members).find((name) => !fields.includes(name))
    if (unknownField === undefined) return undefined
    return Result.failure(RestoreError.invalidField([unknownField], 'no such field', members[unknownField]))
  },

  unlessTaggedObject(
    value: unknown,
    expected: string,
    fieldsByKind: Readonly<Record<string, readonly string[]>>,
    expectedKind: string,
  ): Refusal {
    const notObject = RestoreError.unlessObject(value, expected)
    if (notObject) return notObject
    const { kind } = RestoreError.fieldsOf(value)
    const fields = typeof kind === 'string' && Object.hasOwn(fieldsByKind, kind) ? fieldsByKind[kind] : undefined
    if (!fields) return Result.failure(RestoreError.invalidField(['kind'], expectedKind, kind))
    return RestoreError.unlessOnlyFields(value, ['kind', ...fields])
  },
}

const restoreError = (path: RestorePath, problem: RestoreProblem): RestoreError => ({
  kind: 'restoreError',
  path,
  problem,
})

const composition = (path: RestorePath, cause: DomainRefusal, value?: unknown): RestoreError => ({
  ...restoreError(path, { kind: 'invalidComposition', ...found(value) }),
  cause,
})

function located<T>(path: RestorePath, result: Result<T, DomainRefusal>, value?: unknown): Result<T, RestoreError> {
  if (result.kind === 'success') return result
  if (RestoreError.is(result.error)) return Result.failure(RestoreError.prepend(path, result.error))
  return Result.failure(composition(path, result.error, value))
}

const found = (value: unknown): { value?: unknown } => (value === undefined ? {} : { value })
