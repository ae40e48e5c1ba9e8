import { backingModels } from '#core/catalog/actions/action-resources.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { nearestName } from '#core/values/names/nearest-name.ts'
import { type DeployedEntries, entryNameKey, type KeyReader, type LeftOutRows } from './entries.ts'
import type { TargetModel } from './named-targets.ts'

export type EffectTarget<Row> =
  | { readonly kind: 'found'; readonly nodeId: string }
  /** The project has it, but does not deploy it as it is. */
  | { readonly kind: 'leftOut'; readonly row: Row }
  | {
      readonly kind: 'targetMissing'
      readonly location: KvxResourceLocation
      /** Absent for what stands in a namespace that the project does not deploy: another one may. */
      readonly missing?: MissingEntry | MisspeltNamespace | undefined
    }
  | { readonly kind: 'targetUndecided'; readonly location: KvxResourceLocation }
  | {
      readonly kind: 'targetAmbiguous'
      readonly location: KvxResourceLocation
      /** The first of them. */
      readonly nodeIds: readonly string[]
      readonly count: number
    }

/** What a deployed namespace lacks: the thing that an action names, or the outermost one in which it should stand. */
export type MissingEntry = {
  readonly kind: 'entry'
  readonly location: KvxResourceLocation
  readonly keyName: string
  readonly name: string
  /** The card of what it should stand in. */
  readonly holderId: string
}

/** A namespace that the project does not deploy, but for one or two letters. */
export type MisspeltNamespace = Omit<MissingEntry, 'kind' | 'holderId'> & {
  readonly kind: 'namespace'
  readonly meant: string
}

const MOST_NAMED = 10
const MOST_SLIPS = 2

/** Finds what actions move among all that a project deploys. */
export class EffectTargets<Row> {
  readonly #entries: DeployedEntries
  readonly #leftOut: Pick<LeftOutRows<Row>, 'find'>
  readonly #catalog: Catalog
  readonly #standIns = new Map<string, readonly KvxResourceLocation[]>()
  /** By service and misspelt name of a namespace; empty for those that are none. */
  readonly #meant = new Map<string, string>()

  constructor(entries: DeployedEntries, leftOut: Pick<LeftOutRows<Row>, 'find'>, catalog: Catalog) {
    this.#entries = entries
    this.#leftOut = leftOut
    this.#catalog = catalog
  }

  find(target: TargetModel, keyOf: KeyReader): EffectTarget<Row> {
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
      if (nodeId === undefined) return this.#notFound(standIn, keyOf)
      if (isLast) return { kind: 'targetUndecided', location: standIn }
    }
    // What several actions name of one wallet is one thing, also where its namespace is missing.
    const root = this.#catalog.getService(service)?.rootModelName
    return { kind: 'targetMissing', location: { service, modelName: root ?? modelName } }
  }

  #notFound(location: KvxResourceLocation, keyOf: KeyReader): EffectTarget<Row> {
    const row = this.#leftOut.find(location, keyOf)
    return row === undefined
      ? { kind: 'targetMissing', location, missing: this.#missingEntry(location, keyOf) }
      : { kind: 'leftOut', row }
  }

  #missingEntry(location: KvxResourceLocation, keyOf: KeyReader): MissingEntry | MisspeltNamespace | undefined {
    const model = this.#catalog.getModelFor(location)
    if (model === undefined) return undefined
    const { service } = location
    const chain = holdingModels(model, this.#catalog).map(({ name: modelName }) => ({ service, modelName }))
    const found = chain.map((holder) => this.#entries.find(holder, keyOf)[0])
    const index = found.indexOf(undefined)
    const missing = chain[index]
    const holderId = found[index - 1]
    const keyName = missing && entryNameKey(this.#catalog.getModelFor(missing))
    const name = keyName && keyOf(keyName)
    if (!missing || !keyName || !name) return undefined
    if (holderId !== undefined) return { kind: 'entry', location: missing, keyName, name, holderId }
    const meant = cachedCompute(
      this.#meant,
      `${missing.service}/${name}`,
      () => meantNamespace(name, this.#entries.valuesOf(missing, keyName)) ?? '',
    )
    return meant === '' ? undefined : { kind: 'namespace', location: missing, keyName, name, meant }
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

/** The models in which entries of this one stand, from the namespace down to itself. */
function holdingModels(model: ModelCatalog, catalog: Catalog): readonly ModelCatalog[] {
  const { ancestors } = catalog.getModelAncestry(model)
  const service = catalog.getService(model.serviceName)
  if (ancestors.length > 0 || service === undefined) return [model, ...ancestors].toReversed()
  // Of quests and mission tasks the catalog names no parent, but their keys begin with those of all that holds them.
  const keysOf = ({ keyChain }: ModelCatalog): readonly string[] => keyChain.orderedExternalNames
  const holders = service.models
    .toArray()
    .filter((holder) => {
      const keys = keysOf(holder)
      const isWithin = keys.length > 0 && keys.length < keysOf(model).length
      return (
        isWithin && service.isAvailableAsMasterData(holder.name) && keys.every((key, at) => key === keysOf(model)[at])
      )
    })
    .toSorted((one, other) => keysOf(one).length - keysOf(other).length)
  return [...holders, model]
}

/** The one of these namespaces that was probably meant. */
export function meantNamespace(name: string, names: readonly string[]): string | undefined {
  const near = nearestName(name, names, MOST_SLIPS)
  return near === undefined || isNumberedAlike(name, near) ? undefined : near
}

/** Whoever has "shop1" and "shop2" means both. */
const isNumberedAlike = (name: string, other: string): boolean => withoutDigits(name) === withoutDigits(other)

const withoutDigits = (name: string): string => name.replaceAll(/\d/g, '')
