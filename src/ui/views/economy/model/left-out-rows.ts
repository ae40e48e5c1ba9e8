/*
 * Turns a row that the build did not place into a card, with the location of its resource and the
 * texts of its keys.
 */
import type { UnplacedRow } from '#core/deploy/expansion/unplaced-rows/unplaced-rows.ts'
import type { Package } from '#core/model/packages/package.ts'
import { keyTexts, type LeftOutRow } from '#core/validation/action-targets/entries.ts'
import { type RowNode, StoredRowPlace } from './flow-graph.ts'

/** The card of a row that is not deployed as it is. */
export function leftOutRowOf(pkg: Package, unplaced: UnplacedRow<unknown>): LeftOutRow<RowNode> | undefined {
  const { resourceId, resourceRef, instanceId, sourceRow, keys } = unplaced
  const resource = pkg.masterDataResources.get(resourceId)
  // The caller takes this as nothing to draw and logs no problem.
  if (resource === undefined) return undefined
  const { location } = resource
  const place = StoredRowPlace.of(sourceRow)
  // The author is part of the id, which keeps rows of the same instance id from different packages
  // apart; without an author it is `null` in the JSON.
  const row: RowNode = {
    kind: 'row',
    id: JSON.stringify(['leftOut', resourceRef, instanceId, place?.authorPackageId]),
    packageId: pkg.id,
    resourceId,
    location,
    name: instanceId,
    isActor: false,
    isLeftOut: true,
    ...(place === undefined ? {} : { row: place }),
  }
  return { row, location, keys: keyTexts(keys) }
}
