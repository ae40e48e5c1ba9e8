import { refusedRow } from '#core/editing/grid/row-refusals.ts'
import { type ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { nameValidationCause } from '#core/values/errors/application-error-mapping.ts'
import { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/**
 * The id that somebody means who types or pastes it, as it is with all names: what an input method writes full-width,
 * the game would ask for in vain.
 */
export const typedInstanceId = (text: string): string => text.normalize('NFKC').trim()

/** An id as it was typed or pasted; blanks around it do not count. */
export function parseInstanceId(text = ''): Result<DomainTypeInstanceId, ApplicationError> {
  const id = text.trim()
  if (id === '') return Result.failure(refusedRow({ kind: 'missingId', submittedId: text }))
  return Result.mapError(DomainTypeInstanceId.create(id), (error) =>
    typedValidationError({ code: 'invalidName', cause: nameValidationCause(error), context: { typed: id } }),
  )
}
