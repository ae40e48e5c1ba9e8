import { DomainFingerprint } from '#core/values/json/canonical-json.ts'

/** What refuses a save, unless the stored resource has the same mistake already. */
export type ResourceSaveError<Fault extends object = object> = {
  readonly error: Fault
  /** The mistake and the smallest part that is wrong, as one text: two mistakes are the same when it is equal. */
  readonly about: string
}

const POSITIONS = /\[\d+\]|"(?:entryIndex|programIndex)":\d+/g

/**
 * `record` is plain data that tells the mistake, `part` what is wrong as it was entered. Where the mistake stands in a
 * list is no part of it: whoever puts a list in another order makes no new one.
 */
export const saveError = <Fault extends object>(
  error: Fault,
  record: object,
  part?: unknown,
): ResourceSaveError<Fault> => ({
  error,
  about: `${DomainFingerprint.canonicalize(record).replaceAll(POSITIONS, '')} ${DomainFingerprint.canonicalize(part)}`,
})
