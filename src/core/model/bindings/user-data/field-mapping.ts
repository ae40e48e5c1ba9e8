import type { RestoreError } from '#core/values/errors/restore-error.ts'
import { Stored, storedRecord } from '#core/values/errors/stored-record.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import type { Result } from '#core/values/result.ts'

/** Writes a field of a model into a property. */
export type FieldMapping = { readonly fieldName: KvxPropertyName; readonly targetPropertyId: PropertyId }

/** `expected` is what errors call it. */
export const restoreFieldMapping = (expected: string): ((json: unknown) => Result<FieldMapping, RestoreError>) =>
  storedRecord(expected, () => ({
    fieldName: Stored.parsed(KvxPropertyName),
    targetPropertyId: Stored.parsed(PropertyId),
  }))
