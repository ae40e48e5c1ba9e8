import { backingModels } from '#core/catalog/actions/action-resources.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { KvxModelName } from '#core/values/names/catalog-names.ts'
import type { KeyReader, ResourceEntries } from './entries.ts'

export type EffectTarget =
  | { readonly kind: 'found'; readonly nodeId: string }
  | { readonly kind: 'targetMissing' | 'targetUndecided'; readonly location: KvxResourceLocation }

/** Payments in a store name what is bought, though the action belongs to the namespace. */
const BOUGHT_MODELS: Readonly<Record<string, KvxModelName>> = {
  'KvxMoney2:VerifyReceiptByUserId': KvxModelName.trusted('StoreContentModel'),
}

/** The model on which an action works. */
export const modelOfAction = (actionName: string, model: KvxModelName): KvxModelName =>
  BOUGHT_MODELS[actionName] ?? model

/** Finds what actions move among all that a project deploys. */
export class EffectTargets {
  readonly #entries: ResourceEntries
  readonly #catalog: Catalog
  readonly #standIns = new Map<string, readonly KvxResourceLocation[]>()

  constructor(entries: ResourceEntries, catalog: Catalog) {
    this.#entries = entries
    this.#catalog = catalog
  }

  find(location: KvxResourceLocation, keyOf: KeyReader): EffectTarget {
    const standIns = cachedCompute(this.#standIns, `${location.service}/${location.modelName}`, () =>
      this.#standInsOf(location),
    )
    for (const [index, standIn] of standIns.entries()) {
      const [nodeId, ...others] = this.#entries.find(standIn, keyOf)
      if (nodeId !== undefined && others.length === 0) return { kind: 'found', nodeId }
      const isLast = index === standIns.length - 1
      if (nodeId === undefined) return { kind: 'targetMissing', location: standIn }
      if (isLast) return { kind: 'targetUndecided', location: standIn }
    }
    return { kind: 'targetMissing', location }
  }

  /**
   * What players hold, or what is made while the game runs, is no resource of the project: the master data behind it
   * stands for it, else the nearest ancestor that is deployed, up to the namespace. The same ancestors stand for master
   * data of which only the game knows the name.
   */
  #standInsOf({ service, modelName }: KvxResourceLocation): readonly KvxResourceLocation[] {
    const isMasterData = this.#catalog.getModel(service, modelName)?.dataKind === 'masterData'
    const root = this.#catalog.getService(service)?.rootModelName
    const names = backingModels(this.#catalog, service, modelName).backing.map(({ name }) => name)
    return [...new Set([...names, ...(root === undefined ? [] : [root])])]
      .map((name) => ({ service, modelName: name }))
      .filter((location) => this.#entries.has(location) || (isMasterData && location.modelName === modelName))
  }
}
