import { invariantViolation } from './invariant.ts'

export type Success<T> = { readonly kind: 'success'; readonly value: T }
export type Failure<E> = { readonly kind: 'failure'; readonly error: E }

/** Outcome of an operation that can be refused. Bad input is a failure, never an exception. */
export type Result<T, E> = Success<T> | Failure<E>

/** Value of a successful result type. */
type SuccessValue<R> = R extends { readonly kind: 'success'; readonly value: infer T } ? T : never
/** Error of a failed result type. */
type FailureError<R> = R extends { readonly kind: 'failure'; readonly error: infer E } ? E : never

type Steps = Readonly<Record<string, () => Result<unknown, unknown>>>

function success(): Success<undefined>
function success<T>(value: T): Success<T>
function success<T>(value?: T): Success<T | undefined> {
  return { kind: 'success', value }
}

/** Runs the named steps in the order they are written and stops at the first failure. */
function combine<S extends Steps>(
  steps: S,
): Result<{ [K in keyof S]: SuccessValue<ReturnType<S[K]>> }, FailureError<ReturnType<S[keyof S]>>>
function combine(steps: Steps): Result<Record<string, unknown>, unknown> {
  const values: Record<string, unknown> = {}
  for (const [name, step] of Object.entries(steps)) {
    const result = step()
    if (result.kind === 'failure') return result
    values[name] = result.value
  }
  return success(values)
}

export const Result = {
  success,

  failure: <E>(error: E): Failure<E> => ({ kind: 'failure', error }),

  isSuccess: <T, E>(result: Result<T, E>): result is Success<T> => result.kind === 'success',

  map: <T, U, E>(result: Result<T, E>, transform: (value: T) => U): Result<U, E> =>
    result.kind === 'success' ? success(transform(result.value)) : result,

  mapError: <T, E, F>(result: Result<T, E>, transform: (error: E) => F): Result<T, F> =>
    result.kind === 'success' ? result : Result.failure(transform(result.error)),

  flatMap: <T, U, E, F>(result: Result<T, E>, next: (value: T) => Result<U, F>): Result<U, E | F> =>
    result.kind === 'success' ? next(result.value) : result,

  /** Values in input order, or the first failure; later elements are not visited. */
  traverse<A, T, E>(items: Iterable<A>, visit: (item: A, index: number) => Result<T, E>): Result<T[], E> {
    const values: T[] = []
    let index = 0
    for (const item of items) {
      const result = visit(item, index)
      if (result.kind === 'failure') return result
      values.push(result.value)
      index += 1
    }
    return success(values)
  },

  combine,

  /** The value of a result that cannot fail while the stated invariant holds. */
  unwrapInvariant<T, E>(result: Result<T, E>, statement: string): T {
    if (result.kind === 'success') return result.value
    return invariantViolation(`Invariant violation: ${statement}`)
  },

  /** Only for results that cannot fail, such as a value built from a constant. */
  unwrap<T, E>(result: Result<T, E>): T {
    if (result.kind === 'success') return result.value
    return invariantViolation(`Invariant violation: unwrapped a failure: ${JSON.stringify(result.error)}`)
  },

  valueOrUndefined: <T, E>(result: Result<T, E>): T | undefined =>
    result.kind === 'success' ? result.value : undefined,
}
