import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'

/** Stands between the parts of a composed row id and between the ids of an element and its host. */
export const COMPOSITE_KEY_DELIMITER = '.'

const orderOfKey = new WeakMap<readonly PropertyId[], readonly PropertyId[]>()

/** The order in which the members of a key make up an id. It must not follow the key's own, which people change. */
export const sortedCompositeKeyOrder = (members: readonly PropertyId[]): readonly PropertyId[] =>
  cachedCompute(orderOfKey, members, () => members.toSorted(compareIdentifierOrdinal))
