import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'

/** `index` is the position among the items or entries of the attempt. */
export type RefusedEntry = { readonly index: number; readonly error: ApplicationError }

export type Attempt<Write> =
  | { readonly kind: 'admitted'; readonly write: Write }
  | { readonly kind: 'refused'; readonly refused: readonly RefusedEntry[] }

type LargestWrite<Item, Write> = {
  /** Absent when nothing was admitted. */
  readonly write?: Write
  readonly admitted: readonly Item[]
  /** Each with the error of the attempt that refused it. */
  readonly refused: readonly { readonly item: Item; readonly error: ApplicationError }[]
}

/** Drops what is refused and tries again with the rest, until a write is admitted or nothing is left. */
export function admitLargestRowWrite<Item, Write>(
  items: readonly Item[],
  attempt: (items: readonly Item[]) => Result<Attempt<Write>, ApplicationError>,
): Result<LargestWrite<Item, Write>, ApplicationError> {
  const refused: { readonly item: Item; readonly error: ApplicationError }[] = []
  let left = items
  while (left.length > 0) {
    const outcome = attempt(left)
    if (outcome.kind === 'failure') return outcome
    if (outcome.value.kind === 'admitted') {
      return Result.success({ write: outcome.value.write, admitted: left, refused })
    }
    const errors = new Map<number, ApplicationError>()
    for (const { index, error } of outcome.value.refused) if (!errors.has(index)) errors.set(index, error)
    if (errors.size === 0) return invariantViolation('a refused write refuses an item')
    for (const [index, error] of errors) {
      const item = left[index]
      if (item !== undefined) refused.push({ item, error })
    }
    left = left.filter((_, index) => !errors.has(index))
  }
  return Result.success({ admitted: [], refused })
}
