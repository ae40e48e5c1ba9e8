import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'

/** A member that generated code gives a class for assets. */
export type AssetMember<Origin> = {
  readonly name: string
  readonly origin: Origin
  /** Not every element has the member. */
  readonly conditional: boolean
}

/** Several members of one class have the same name. */
export type AssetMemberConflict<Site, Origin> = {
  readonly site: Site
  readonly memberName: string
  readonly participants: readonly Omit<AssetMember<Origin>, 'name'>[]
  readonly certainty: 'certain' | 'elementIndexDependent'
}

/** In the order of the names. */
export function conflictsAmongAssetMembers<Site, Origin>(
  site: Site,
  members: Iterable<AssetMember<Origin>>,
): readonly AssetMemberConflict<Site, Origin>[] {
  const byName = Map.groupBy(members, ({ name }) => name)
  return Array.from(byName)
    .filter(([, sharing]) => sharing.length > 1)
    .toSorted(([a], [b]) => compareIdentifierOrdinal(a, b))
    .map(([memberName, sharing]) => ({
      site,
      memberName,
      participants: sharing.map(({ origin, conditional }) => ({ origin, conditional })),
      certainty: sharing.filter(({ conditional }) => !conditional).length > 1 ? 'certain' : 'elementIndexDependent',
    }))
}
