import type { PlacedRow, RowPosition } from '#core/editing/grid/grid-payload.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'

/** Where created rows stand. A row that was to follow a refused one takes that one's place. */
export function createdRowPlacements(
  rows: readonly PlacedRow[],
  refusedKeys: ReadonlySet<AuthoredValueRowKey>,
): readonly PlacedRow[] {
  const placesOfRefused = new Map<AuthoredValueRowKey, RowPosition | undefined>()
  return rows.flatMap(({ target, position }): PlacedRow[] => {
    const anchor =
      position?.kind === 'after' && position.anchor.kind === 'authored' ? position.anchor.rowKey : undefined
    const place = anchor !== undefined && placesOfRefused.has(anchor) ? placesOfRefused.get(anchor) : position
    if (refusedKeys.has(target.rowKey)) {
      placesOfRefused.set(target.rowKey, place)
      return []
    }
    return [{ target, ...(place && { position: place }) }]
  })
}
