import { type Failure, Result, type Success } from '#core/values/result.ts'
import { RestoreError, type RestorePath } from './restore-error.ts'

/**
 * An element of a stored list that could not be restored while the rest was. Every restore hands it upward: what is
 * forgotten here is gone with the next save.
 */
export type RestoreRejection = {
  /** Where the element stands in the restored value. */
  readonly path: RestorePath
  /** As it was stored. */
  readonly element: unknown
  /** Its path goes on to the failing place inside the element. */
  readonly error: RestoreError
}

/** A success tells which elements it lacks. */
export type SalvagingResult<T> =
  (Success<T> & { readonly rejections: readonly RestoreRejection[] }) | Failure<RestoreError>

export const RestoreRejection = {
  prepend: (path: RestorePath, { path: inner, element, error }: RestoreRejection): RestoreRejection => ({
    path: [...path, ...inner],
    element,
    error: RestoreError.prepend(path, error),
  }),

  /** A part of a salvaged value: what was left out of it is added to `rejections`, which the caller hands upward. */
  collectAt<T>(path: RestorePath, part: SalvagingResult<T>, rejections: RestoreRejection[]): Result<T, RestoreError> {
    if (part.kind === 'failure') return RestoreError.at(path, part)
    // One by one: a call takes fewer arguments than a damaged file can have.
    for (const rejection of part.rejections) rejections.push(RestoreRejection.prepend(path, rejection))
    return Result.success(part.value)
  },

  /** A list of such parts; the first one that cannot be restored at all fails it. */
  traverseAt<T>(
    path: RestorePath,
    value: unknown,
    restore: (element: unknown) => SalvagingResult<T>,
    rejections: RestoreRejection[],
  ): Result<readonly T[], RestoreError> {
    if (!Array.isArray(value)) return Result.failure(RestoreError.invalidField(path, 'list', value))
    return Result.traverse(value, (element: unknown, index) =>
      RestoreRejection.collectAt([...path, index], restore(element), rejections),
    )
  },
}
