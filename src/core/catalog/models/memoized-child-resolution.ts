/*
 * Wraps a child resolution so that its catalog errors come out as application errors. The three
 * entry results are mapped at once, strict() on its first call, and all of them share one map of
 * failures that lives as long as the wrapper. Callers may therefore compare failures by identity.
 */
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { NotFoundError } from '#core/values/errors/core-error.ts'
import { type Failure, Result } from '#core/values/result.ts'
import type { ChildResolution, StrictChildResolution } from './child-resolution.ts'

/** The resolution with application errors; one error of the catalog always gives the same failure. */
export function memoizeChildResolution(resolution: ChildResolution): ChildResolution<ApplicationError> {
  // The key is the error object, not its content: two equal but separate errors get two failures.
  const failures = new Map<NotFoundError, Failure<ApplicationError>>()
  const mapped = <T>(result: Result<T, NotFoundError>): Result<T, ApplicationError> => {
    if (result.kind === 'success') return result
    return cachedCompute(failures, result.error, () => Result.failure(toApplicationError(result.error)))
  }
  // Stays undefined until strict() is first called; a failure is kept just like a success.
  let strict: Result<StrictChildResolution, ApplicationError> | undefined
  return {
    arrayEntries: mapped(resolution.arrayEntries),
    singularEntries: mapped(resolution.singularEntries),
    conditionalEntries: mapped(resolution.conditionalEntries),
    entries: resolution.entries,
    inactiveActionLists: resolution.inactiveActionLists,
    strict() {
      strict ??= mapped(resolution.strict())
      return strict
    },
    // A getter puts off reading the underlying property until someone asks; a plain field would
    // read it while wrapping.
    get ownedActionProperties() {
      return resolution.ownedActionProperties
    },
    get ownedActionLists() {
      return resolution.ownedActionLists
    },
    get ownedSingularActionProperties() {
      return resolution.ownedSingularActionProperties
    },
  }
}
