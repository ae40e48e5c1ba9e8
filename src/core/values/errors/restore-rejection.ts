import type { Failure, Success } from '#core/values/result.ts'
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
}
