import type { PackageId } from '#core/values/names/identifiers.ts'

/** What was sent or written last. */
export type PublicationRecord = {
  /** Of the text itself, not of the project from which it was made. */
  readonly revision: string
  /** As an ISO date and time. */
  readonly at: string
}

/** Whether the game has what the project holds now. */
export type Publication =
  | { readonly state: 'never' }
  | { readonly state: 'current'; readonly at: string }
  | { readonly state: 'outdated'; readonly at: string; readonly packageIds: readonly PackageId[] }

const NEVER: Publication = { state: 'never' }

export const lastMomentOf = (records: Iterable<PublicationRecord>): string | undefined =>
  Array.from(records, ({ at }) => at)
    .toSorted()
    .at(-1)

/** Packages are sent one by one: what one of them changed is no news of the others. */
export function publicationOf(
  revisions: ReadonlyMap<PackageId, string>,
  records: ReadonlyMap<PackageId, PublicationRecord>,
): Publication {
  const at = lastMomentOf(records.values())
  if (at === undefined) return NEVER
  const packageIds = Array.from(revisions)
    .filter(([id, revision]) => records.get(id)?.revision !== revision)
    .map(([id]) => id)
  return packageIds.length === 0 ? { state: 'current', at } : { state: 'outdated', at, packageIds }
}
