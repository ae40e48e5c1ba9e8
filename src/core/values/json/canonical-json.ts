import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { isPlainObject } from './json-kind.ts'
import type { StaticValue } from './static-value.ts'

const canonicalTexts = new WeakMap<object, string>()

/** What findings and edited records are compared by. */
export const DomainFingerprint = {
  /** The record as plain data, without the members whose value is absent. */
  json(record: unknown): StaticValue {
    if (record === null || typeof record === 'string' || typeof record === 'number' || typeof record === 'boolean') {
      return record
    }
    if (Array.isArray(record)) return record.map((item: unknown) => DomainFingerprint.json(item ?? null))
    return Object.fromEntries(membersOf(record).map(([name, member]) => [name, DomainFingerprint.json(member)]))
  },

  /** One text for all values that are equal as data, whatever the order of their members. */
  canonicalize(value: unknown): string {
    if (typeof value !== 'object' || value === null) return JSON.stringify(value ?? null)
    return cachedCompute(canonicalTexts, value, () => {
      if (Array.isArray(value)) return `[${value.map(DomainFingerprint.canonicalize).join(',')}]`
      const members = membersOf(value).map(
        ([name, member]) => `${JSON.stringify(name)}:${DomainFingerprint.canonicalize(member)}`,
      )
      return `{${members.sort().join(',')}}`
    })
  },
}

/** The part of an error by which it is recognised again, without names for display. */
export const applicationErrorIdentity = (error: ApplicationError): StaticValue =>
  DomainFingerprint.json(ApplicationError.identityValue(error, (bindingError) => bindingError))

/** A map or a class would have no members here, so that two of them passed for equal. */
function membersOf(record: unknown): [string, unknown][] {
  if (isPlainObject(record)) return Object.entries(record).filter(([, member]) => member !== undefined)
  return invariantViolation(`Invariant violation: only plain data has a canonical form, not ${String(record)}`)
}
