import type { Catalog } from '#core/catalog/catalog.ts'
import { isDynamicCatalogKeyName } from '#core/catalog/catalog-queries.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { nameWithoutKey } from '#core/catalog/models/named-entries.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'

/** Keys by the names under which requests carry them. */
export type KeyReader = (name: string) => string | undefined

/** What stands on the backend and can be named by keys. */
type ResourceEntry = { readonly nodeId: string; readonly keyOf: KeyReader }

type EntriesOfModel = {
  readonly keyNames: readonly string[]
  readonly all: { readonly nodeId: string; readonly keys: readonly (string | undefined)[] }[]
  /** The cards by all keys, and by those that were asked for. */
  readonly found: Map<string, readonly string[]>
}

/** What is asked of all that a project deploys. */
export type DeployedEntries = Pick<ResourceEntries, 'has' | 'areWhole' | 'valuesOf' | 'find'>

/** All that a project deploys, by model and keys. */
export class ResourceEntries {
  readonly #catalog: Catalog
  readonly #byModel = new Map<string, EntriesOfModel>()

  constructor(catalog: Catalog) {
    this.#catalog = catalog
  }

  add(location: KvxResourceLocation, { nodeId, keyOf }: ResourceEntry): void {
    const { keyNames, all, found } = entryOf(this.#byModel, KvxResourceLocation.toLocationKey(location), () => ({
      keyNames: keyNamesOf(location, this.#catalog),
      all: [],
      found: new Map(),
    }))
    const keys = keyNames.map(keyOf)
    all.push({ nodeId, keys })
    const tuple = JSON.stringify(keys)
    found.set(tuple, withCard(found.get(tuple) ?? [], nodeId))
  }

  has = (location: KvxResourceLocation): boolean => this.#byModel.has(KvxResourceLocation.toLocationKey(location))

  /** Whether the keys are all there are, so that they should fit one entry. */
  areWhole(location: KvxResourceLocation, keyOf: KeyReader): boolean {
    const entries = this.#byModel.get(KvxResourceLocation.toLocationKey(location))
    return entries?.keyNames.every((name) => keyOf(name) !== undefined) === true
  }

  /** One key of all entries of a model. */
  valuesOf(location: KvxResourceLocation, keyName: string): readonly string[] {
    const entries = this.#byModel.get(KvxResourceLocation.toLocationKey(location))
    const index = entries?.keyNames.indexOf(keyName) ?? -1
    return entries?.all.flatMap(({ keys }) => keys[index] ?? []) ?? []
  }

  /** The cards of all entries that have the given keys; a key that is not given fits every entry. */
  find(location: KvxResourceLocation, keyOf: KeyReader): readonly string[] {
    const entries = this.#byModel.get(KvxResourceLocation.toLocationKey(location))
    if (entries === undefined) return []
    const keys = entries.keyNames.map(keyOf)
    const isWhole = !keys.includes(undefined)
    const tuple = JSON.stringify(keys)
    if (isWhole) return entries.found.get(tuple) ?? []
    return cachedCompute(entries.found, `partly ${tuple}`, () => {
      const fits = ({ keys: own }: (typeof entries.all)[number]) =>
        keys.every((key, index) => key === undefined || key === own[index])
      return [...new Set(entries.all.filter(fits).map(({ nodeId }) => nodeId))]
    })
  }
}

const withCard = (cards: readonly string[], nodeId: string) => (cards.includes(nodeId) ? cards : [...cards, nodeId])

/** Rows that are not deployed as they are, found by the keys that they would have themselves. */
export class LeftOutRows<Row> {
  readonly #byModel = new Map<
    string,
    { readonly names: readonly string[]; readonly byKeys: Map<string, { row: Row }> }
  >()

  constructor(rows: Iterable<LeftOutRow<Row>>) {
    for (const { row, location, keys } of rows) {
      if (keys.size === 0) continue
      const { byKeys } = entryOf(this.#byModel, KvxResourceLocation.toLocationKey(location), () => ({
        names: [...keys.keys()],
        byKeys: new Map(),
      }))
      entryOf(byKeys, JSON.stringify([...keys.values()]), () => ({ row }))
    }
  }

  find(location: KvxResourceLocation, keyOf: KeyReader): Row | undefined {
    const ofModel = this.#byModel.get(KvxResourceLocation.toLocationKey(location))
    return ofModel?.byKeys.get(JSON.stringify(ofModel.names.map(keyOf)))?.row
  }
}

export type LeftOutRow<Row> = {
  readonly row: Row
  readonly location: KvxResourceLocation
  readonly keys: ReadonlyMap<string, string>
}

/** Those that only the game knows tell no entries apart. */
export function keyNamesOf(location: KvxResourceLocation, catalog: Catalog): readonly string[] {
  const model = catalog.getModelFor(location)
  if (model === undefined) return []
  const names = model.keyChain.orderedExternalNames.filter((name) => !isDynamicCatalogKeyName(name))
  const name = nameWithoutKey(model)
  return name === undefined ? names : [...names, name]
}

/** The key that tells an entry of a model from the others beside it. */
export const entryNameKey = (model: ModelCatalog | undefined): string | undefined =>
  model && (nameWithoutKey(model) ?? model.keys.at(-1)?.externalName)

/** A key as requests write it; nothing for a value that is no key. */
export const keyText = (value: StaticValue | undefined): string | undefined =>
  typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean' ? String(value) : undefined

/** The keys as requests write them. */
export const keyTexts = (
  keys: Iterable<readonly [PropertyKey, StaticValue | undefined]>,
): ReadonlyMap<string, string> => new Map(Array.from(keys, ([name, value]) => [String(name), keyText(value) ?? '']))
