import { assertNever } from '#core/values/invariant.ts'
import type { PropertyName } from '#core/values/names/names.ts'

/** The rows that a row's reference names among some candidates; `Row` is a row in the form of the caller. */
export type ReferenceMatch<Row> =
  | { readonly kind: 'noRefProperty' }
  | RefusedReferenceMatch
  | { readonly kind: 'resolved'; readonly refValue: string; readonly matchedInstances: readonly Row[] }

type RefusedReferenceMatch =
  | { readonly kind: 'multipleRefProperties'; readonly refPropertyCount: number }
  | { readonly kind: 'refValueMissing'; readonly refPropertyName: PropertyName }

/** Why a row finds no single parent row through its reference. */
export type RefMatchFailureCause =
  | { readonly reason: 'multipleRefProperties'; readonly refPropertyCount: number }
  | { readonly reason: 'refValueMissing'; readonly refPropertyName: PropertyName }
  | { readonly reason: 'refNotMatched'; readonly refValue: string }
  | { readonly reason: 'multipleRefMatches'; readonly refValue: string; readonly matchCount: number }

/** Not for a match of exactly one row, which is no failure. */
export function refMatchFailureCause(
  match: Exclude<ReferenceMatch<unknown>, { readonly kind: 'noRefProperty' }>,
): RefMatchFailureCause {
  switch (match.kind) {
    case 'multipleRefProperties':
      return { reason: match.kind, refPropertyCount: match.refPropertyCount }
    case 'refValueMissing':
      return { reason: match.kind, refPropertyName: match.refPropertyName }
    case 'resolved': {
      const { refValue, matchedInstances } = match
      return matchedInstances.length === 0
        ? { reason: 'refNotMatched', refValue }
        : { reason: 'multipleRefMatches', refValue, matchCount: matchedInstances.length }
    }
    default:
      return assertNever(match)
  }
}
