import type { Catalog } from '#core/catalog/catalog.ts'
import { NamespaceDeployProperties } from '#core/deploy/master-data/namespaces/namespace-deployment.ts'
import { NAME_FIELD } from '#core/deploy/master-data/namespaces/namespace-properties.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MissingTargets } from '#core/validation/resources/deploy-problems.ts'
import { cachedCompute, entryOf } from '#core/values/collections/identity-cache.ts'
import type { KvxServiceName } from '#core/values/names/catalog-names.ts'
import { meantNamespace } from './effect-targets.ts'
import {
  type DeployedEntries,
  type KeyReader,
  keyNamesOf,
  keyText,
  keyTexts,
  type LeftOutRow,
  LeftOutRows,
  ResourceEntries,
} from './entries.ts'
import { keysOfSentRow, type SentNamespace, sentNamespaceOf } from './sent-rows.ts'

type Holder = MissingTargets['holder']

type Namespace = {
  readonly pkg: Package
  readonly root: MasterDataResource
  /** As far as it has one. */
  readonly name?: string | undefined
}

/** What stands in one namespace, and what is left out of it. */
type NamespaceContent = {
  readonly isDeployed: boolean
  readonly entries: ResourceEntries
  readonly holders: ReadonlyMap<string, Holder>
  readonly leftOut: readonly LeftOutRow<true>[]
}

/**
 * All that a project deploys. The master data of a namespace is built only when something is looked for in it, since a
 * project can have very much of it.
 */
export class DeployedNamespaces implements DeployedEntries {
  readonly #project: Project
  readonly #catalog: Catalog
  readonly #byService = new Map<KvxServiceName, readonly Namespace[]>()
  readonly #read = new Map<Namespace, NamespaceContent>()
  readonly #leftOut = new Map<string, LeftOutRows<true>>()
  /** By service and name. */
  readonly #known = new Map<string, boolean>()

  constructor(project: Project, catalog: Catalog) {
    this.#project = project
    this.#catalog = catalog
  }

  /** Whether the keys name a namespace of the project, or one that differs from it in a letter or two. */
  isNamedOrMeant(service: KvxServiceName, keyOf: KeyReader): boolean {
    const name = this.#nameIn(service, keyOf)
    return cachedCompute(this.#known, JSON.stringify([service, name]), () => {
      const names = this.#ofService(service).flatMap((namespace) => namespace.name ?? [])
      return name === undefined ? names.length > 0 : names.includes(name) || meantNamespace(name, names) !== undefined
    })
  }

  /** What the keys call a namespace that the project has under no such name, nor under a similar one. */
  lostNameIn(service: KvxServiceName, keyOf: KeyReader): string | undefined {
    const isLost = !this.isNamedOrMeant(service, keyOf) && this.areAllDeployed(service)
    return isLost ? this.#nameIn(service, keyOf) : undefined
  }

  /** Nobody knows how a namespace is called that is not deployed as it is. */
  areAllDeployed = (service: KvxServiceName): boolean =>
    this.#ofService(service).every((namespace) => this.#contentOf(namespace).isDeployed)

  holderOf(nodeId: string): Holder | undefined {
    for (const { holders } of this.#read.values()) {
      const holder = holders.get(nodeId)
      if (holder !== undefined) return holder
    }
    return undefined
  }

  /** Looks first where the master data is built already. */
  has(location: KvxResourceLocation): boolean {
    const isThere = ({ entries }: NamespaceContent) => entries.has(location)
    return (
      [...this.#read.values()].some(isThere) ||
      this.#mayHold(location).some((namespace) => isThere(this.#contentOf(namespace)))
    )
  }

  areWhole = (location: KvxResourceLocation, keyOf: KeyReader): boolean =>
    keyNamesOf(location, this.#catalog).every((name) => keyOf(name) !== undefined)

  valuesOf = (location: KvxResourceLocation, keyName: string): readonly string[] =>
    this.#mayHold(location).flatMap((namespace) => this.#contentOf(namespace).entries.valuesOf(location, keyName))

  find(location: KvxResourceLocation, keyOf: KeyReader): readonly string[] {
    const name = this.#nameIn(location.service, keyOf)
    return this.#ofService(location.service)
      .filter((namespace) => name === undefined || namespace.name === name)
      .flatMap((namespace) => this.#contentOf(namespace).entries.find(location, keyOf))
  }

  /** Of what is not deployed as it is; it may belong to any namespace. */
  readonly leftOut = {
    find: (location: KvxResourceLocation, keyOf: KeyReader): true | undefined =>
      cachedCompute(
        this.#leftOut,
        KvxResourceLocation.toLocationKey(location),
        () => new LeftOutRows(this.#mayHold(location).flatMap((namespace) => this.#contentOf(namespace).leftOut)),
      ).find(location, keyOf),
  }

  /** What the keys call the namespace; nothing when only the game knows it. */
  #nameIn(service: KvxServiceName, keyOf: KeyReader): string | undefined {
    const modelName = this.#catalog.getService(service)?.rootModelName
    const [keyName] = modelName === undefined ? [] : keyNamesOf({ service, modelName }, this.#catalog)
    return keyName === undefined ? undefined : keyOf(keyName)
  }

  #ofService(service: KvxServiceName): readonly Namespace[] {
    return cachedCompute(this.#byService, service, () =>
      Array.from(this.#project).flatMap((pkg) =>
        rootsOfService(pkg, service).map((root) => ({ pkg, root, name: this.#nameOf(root, pkg) })),
      ),
    )
  }

  /** Rows are read only for a name that comes from them. */
  #nameOf(root: MasterDataResource, pkg: Package): string | undefined {
    const binding = root.declaredBindings.getPreferredByParameterName(NAME_FIELD)
    if (binding?.kind === 'static') return keyText(binding.value)
    const judged = NamespaceDeployProperties.forPackageRoot(
      { project: this.#project, catalog: this.#catalog, pkg },
      root,
    )
    return judged.kind === 'success' && judged.value.kind === 'namespaceCreated' ? judged.value.nameValue : undefined
  }

  #mayHold = (location: KvxResourceLocation): readonly Namespace[] =>
    this.#ofService(location.service).filter(({ pkg }) =>
      pkg.masterDataResources.some((resource) => KvxResourceLocation.equals(resource.location, location)),
    )

  #contentOf(namespace: Namespace): NamespaceContent {
    return entryOf(this.#read, namespace, ({ pkg, root }) => {
      const sent = sentNamespaceOf(root, { project: this.#project, catalog: this.#catalog, pkg })
      return cachedCompute(contents, sent, () => contentOf(sent, pkg, this.#catalog))
    })
  }
}

const contents = new WeakMap<SentNamespace, NamespaceContent>()

function contentOf(sent: SentNamespace, pkg: Package, catalog: Catalog): NamespaceContent {
  const entries = new ResourceEntries(catalog)
  const holders = new Map<string, Holder>()
  if (sent.kind === 'notDeployed') return { isDeployed: false, entries, holders, leftOut: [] }
  for (const row of sent.rows) {
    const { location, resourceRef: nodeId, resourceId } = row.scope
    entries.add(location, { nodeId, keyOf: keysOfSentRow(row) })
    holders.set(nodeId, { packageId: pkg.id, resourceId })
  }
  const leftOut = (sent.build?.trace.unplaced ?? []).flatMap(({ resourceId, reason, keys }): LeftOutRow<true>[] => {
    const location = pkg.masterDataResources.get(resourceId)?.location
    return location === undefined || reason.kind === 'noAction' ? [] : [{ row: true, location, keys: keyTexts(keys) }]
  })
  return { isDeployed: true, entries, holders, leftOut }
}

export const rootsOfService = (pkg: Package, service: KvxServiceName): readonly MasterDataResource[] =>
  pkg.masterDataResources
    .toArray()
    .filter(({ parent, location }) => parent.kind === 'root' && location.service === service)
