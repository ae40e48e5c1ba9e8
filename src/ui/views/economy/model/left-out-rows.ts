import type { UnplacedRow } from '#core/deploy/expansion/unplaced-rows/unplaced-rows.ts'
import type { Package } from '#core/model/packages/package.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { type KeyReader, keyText } from './entries.ts'
import { type RowNode, StoredRowPlace } from './flow-graph.ts'

/** A row that is not deployed as it is, with the keys that it would have itself. */
export type LeftOutRow = { readonly node: RowNode; readonly keys: ReadonlyMap<string, string> }

export function leftOutRowOf(pkg: Package, row: UnplacedRow<unknown>): LeftOutRow | undefined {
  const { resourceId, resourceRef, instanceId, sourceRow, keys } = row
  const resource = pkg.masterDataResources.get(resourceId)
  if (resource === undefined) return undefined
  const place = StoredRowPlace.of(sourceRow)
  const node: RowNode = {
    kind: 'row',
    id: JSON.stringify(['leftOut', resourceRef, instanceId, place?.authorPackageId]),
    packageId: pkg.id,
    resourceId,
    location: resource.location,
    name: instanceId,
    isActor: false,
    isLeftOut: true,
    ...(place === undefined ? {} : { row: place }),
  }
  return { node, keys: new Map(Array.from(keys, ([name, value]) => [String(name), keyText(value) ?? ''])) }
}

/** Finds the rows that actions name although they are not deployed. */
export class LeftOutRows {
  readonly #byModel = new Map<string, { readonly names: readonly string[]; readonly byKeys: Map<string, RowNode> }>()

  constructor(rows: Iterable<LeftOutRow>) {
    for (const { node, keys } of rows) {
      if (keys.size === 0) continue
      const { byKeys } = entryOf(this.#byModel, KvxResourceLocation.toLocationKey(node.location), () => ({
        names: [...keys.keys()],
        byKeys: new Map(),
      }))
      entryOf(byKeys, JSON.stringify([...keys.values()]), () => node)
    }
  }

  find(location: KvxResourceLocation, keyOf: KeyReader): RowNode | undefined {
    const ofModel = this.#byModel.get(KvxResourceLocation.toLocationKey(location))
    return ofModel?.byKeys.get(JSON.stringify(ofModel.names.map(keyOf)))
  }
}
