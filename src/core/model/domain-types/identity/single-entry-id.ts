import type { IdentifierFormatError } from '#core/values/errors/core-error.ts'
import { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import type { Result } from '#core/values/result.ts'

/** The id of a single entry's one row. For an overlay it comes from the name of the type at the root. */
export const singleEntryInstanceId = (typeName: DomainTypeName): Result<DomainTypeInstanceId, IdentifierFormatError> =>
  DomainTypeInstanceId.create(typeName)
