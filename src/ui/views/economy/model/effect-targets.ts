import { backingModels } from '#core/catalog/actions/action-resources.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { KeyReader, ResourceEntries } from './entries.ts'
import type { TargetModel } from './named-targets.ts'

export type EffectTarget =
  | { readonly kind: 'found'; readonly nodeId: string }
  | { readonly kind: 'targetMissing' | 'targetUndecided'; readonly location: KvxResourceLocation }
  | {
      readonly kind: 'targetAmbiguous'
      readonly location: KvxResourceLocation
      /** The first of them. */
      readonly nodeIds: readonly string[]
      readonly count: number
    }

const MOST_NAMED = 10

/** Finds what actions move among all that a project deploys. */
export class EffectTargets {
  readonly #entries: ResourceEntries
  readonly #catalog: Catalog
  readonly #standIns = new Map<string, readonly KvxResourceLocation[]>()

  constructor(entries: ResourceEntries, catalog: Catalog) {
    this.#entries = entries
    this.#catalog = catalog
  }

  find(target: TargetModel, keyOf: KeyReader): EffectTarget {
    const { service, modelName, countedTo } = target
    const standIns = cachedCompute(this.#standIns, `${service}/${modelName}/${countedTo}`, () =>
      this.#standInsOf(target),
    )
    for (const [index, standIn] of standIns.entries()) {
      const [nodeId, ...others] = this.#entries.find(standIn, keyOf)
      if (nodeId !== undefined && others.length === 0) return { kind: 'found', nodeId }
      if (nodeId !== undefined && this.#entries.areWhole(standIn, keyOf)) {
        const nodeIds = [nodeId, ...others.slice(0, MOST_NAMED - 1)]
        return { kind: 'targetAmbiguous', location: standIn, nodeIds, count: others.length + 1 }
      }
      const isLast = index === standIns.length - 1
      if (nodeId === undefined) return { kind: 'targetMissing', location: standIn }
      if (isLast) return { kind: 'targetUndecided', location: standIn }
    }
    // What several actions name of one wallet is one thing, also where its namespace is missing.
    const root = this.#catalog.getService(service)?.rootModelName
    return { kind: 'targetMissing', location: { service, modelName: root ?? modelName } }
  }

  /**
   * What players hold, or what is made while the game runs, is no resource of the project: the master data behind it
   * stands for it, else the nearest ancestor that is deployed, up to the namespace. The same ancestors stand for master
   * data of which only the game knows the name.
   */
  #standInsOf({ service, modelName: exact, countedTo }: TargetModel): readonly KvxResourceLocation[] {
    const isMasterData = this.#catalog.getModel(service, exact)?.dataKind === 'masterData'
    const root = this.#catalog.getService(service)?.rootModelName
    const names = [exact, countedTo].flatMap((model) =>
      backingModels(this.#catalog, service, model).backing.map(({ name }) => name),
    )
    return [...new Set([...names, ...(root === undefined ? [] : [root])])]
      .map((modelName) => ({ service, modelName }))
      .filter((location) => this.#entries.has(location) || (isMasterData && location.modelName === exact))
  }
}
