/*
 * Pairs the rows that were created with their places, in the order of the request. One pass
 * carries the places of refused rows forward, so a refused row has to come before those anchored
 * to it.
 */
import type { GridNewRow, PlacedRow, RowPosition } from '#core/editing/grid/grid-payload.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { AuthoredRowTarget } from '#core/rows/identity/row-key.ts'

/** Where created rows stand. A row that was to follow a refused one takes that one's place. */
export function createdRowPlacements(
  rows: readonly Pick<GridNewRow, 'rowKey' | 'position'>[],
  created: ReadonlyMap<AuthoredValueRowKey, AuthoredRowTarget>,
): readonly PlacedRow[] {
  const placesOfRefused = new Map<AuthoredValueRowKey, RowPosition | undefined>()
  return rows.flatMap(({ rowKey, position }): PlacedRow[] => {
    const anchor =
      position?.kind === 'after' && position.anchor.kind === 'authored' ? position.anchor.rowKey : undefined
    // If B after A and C after B are both refused, D after C ends up after A. The test is `has`,
    // because a refused row without a place leaves its follower without one too.
    const place = anchor !== undefined && placesOfRefused.has(anchor) ? placesOfRefused.get(anchor) : position
    const target = created.get(rowKey)
    if (target === undefined) {
      placesOfRefused.set(rowKey, place)
      return []
    }
    return [{ target, ...(place && { position: place }) }]
  })
}
