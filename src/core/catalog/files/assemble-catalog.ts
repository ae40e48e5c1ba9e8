/*
 * Builds the catalog from the parsed contents of the service files. Each service is first built on
 * its own, with its warnings added to one shared list, and the finished services are then checked
 * together. Success carries the catalog with those warnings; failure carries the errors of the
 * joint check instead.
 */
import { resolveOperationActionHost } from '#core/catalog/actions/operation-actions.ts'
import { BindSurfaceCatalog } from '#core/catalog/bind/bind-surface.ts'
import { Catalog } from '#core/catalog/catalog.ts'
import type { MasterDataFormat } from '#core/catalog/models/master-data-format.ts'
import { ModelCollection } from '#core/catalog/models/model-collection.ts'
import { resolveRootModel } from '#core/catalog/models/root-model.ts'
import { type OperationAction, ServiceCatalog } from '#core/catalog/models/service-catalog.ts'
import type { KvxActionName, KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import type { OperationActionEntry, TransactionActionEntry } from './action-file-schema.ts'
import type { CatalogDiagnostic } from './catalog-diagnostic.ts'
import { assemblyFailureDiagnostic, collectMissingActionModelDiagnostics } from './catalog-diagnostics.ts'
import { type ModelEntry, toModelCatalog } from './model-file-schema.ts'
import type { ServiceEntry } from './service-list-schema.ts'

/** The contents of a service's files, each as its schema gives it. */
export type ServiceFileData = {
  readonly models: ReadonlyMap<KvxModelName, ModelEntry>
  readonly actions: ReadonlyMap<KvxActionName, OperationActionEntry>
  readonly transactions?: ReadonlyMap<KvxActionName, TransactionActionEntry>
  /** Also absent when the file says that the service takes no master data. */
  readonly masterData?: MasterDataFormat
  /**
   * When absent, the service is built with an empty bind surface.
   */
  readonly bind?: BindSurfaceCatalog
}

export type RawServiceData = {
  readonly serviceName: KvxServiceName
  readonly entry: ServiceEntry
  readonly data: ServiceFileData
}

export type AssembledCatalog = {
  readonly catalog: Catalog
  /** Warnings; the catalog is usable in spite of them. */
  readonly diagnostics: readonly CatalogDiagnostic[]
}

/**
 * Warnings gathered before the failure are not part of this result.
 */
export type AssemblyAborted = { readonly kind: 'assembly'; readonly diagnostics: readonly CatalogDiagnostic[] }

export function assembleCatalog(rawServices: readonly RawServiceData[]): Result<AssembledCatalog, AssemblyAborted> {
  const { services, diagnostics } = buildServiceCatalogs(rawServices)
  const catalog = Catalog.from(services)
  return catalog.kind === 'success'
    ? Result.success({ catalog: catalog.value, diagnostics })
    : Result.failure({ kind: 'assembly', diagnostics: catalog.error.map(assemblyFailureDiagnostic) })
}

function buildServiceCatalogs(rawServices: readonly RawServiceData[]): {
  readonly services: readonly ServiceCatalog[]
  readonly diagnostics: readonly CatalogDiagnostic[]
} {
  // One list is passed to the builds and filled in place, so warnings keep the order of the
  // services.
  const diagnostics: CatalogDiagnostic[] = []
  const services = rawServices.map((raw) => buildServiceCatalog(raw, diagnostics))
  return { services, diagnostics }
}

function buildServiceCatalog(
  { serviceName, entry, data }: RawServiceData,
  diagnostics: CatalogDiagnostic[],
): ServiceCatalog {
  // The names come from the keys of a Map and so cannot repeat, which is why a failure counts as a
  // broken invariant and not as a diagnostic. A null root model name is turned into undefined for
  // the collection.
  const models = Result.unwrapInvariant(
    ModelCollection.from(
      Array.from(data.models, ([name, model]) => toModelCatalog(serviceName, name, model)),
      entry.rootModelName ?? undefined,
    ),
    `models.json keys of service "${serviceName}" are unique`,
  )
  // Needs the finished collection, since the root is resolved against the service's models.
  const root = resolveRootModel({ serviceName, entry, models })
  if (root.diagnostic) diagnostics.push(root.diagnostic)

  // The map key becomes the action's own name field, because the catalog keeps actions as a list.
  const transactions = Array.from(data.transactions ?? [], ([action, stored]) => ({ action, ...stored }))
  diagnostics.push(
    ...collectMissingActionModelDiagnostics({ entries: transactions, models, serviceName, kind: 'transaction' }),
  )

  // Settled before the operations, because finding an operation's host model consults the bind
  // surface.
  const bind = data.bind ?? BindSurfaceCatalog.empty
  const operations = Array.from(data.actions, ([action, stored]): OperationAction => {
    const host = resolveOperationActionHost({
      actionName: action,
      catalogModel: stored.model,
      bind,
      modelCollection: models,
      serviceName,
    })
    if (host.diagnostic) diagnostics.push(host.diagnostic)
    // The host's model is written after the spread so that it replaces the one from the file.
    return { action, ...stored, model: host.model }
  })
  // Runs after the hosts are resolved and so checks the model each operation ends up with.
  // Transactions have no such step and are checked with the model from their file.
  diagnostics.push(
    ...collectMissingActionModelDiagnostics({ entries: operations, models, serviceName, kind: 'operation' }),
  )

  return new ServiceCatalog({
    serviceName,
    displayName: entry.name,
    rootModelName: root.rootModelName,
    selectorVisibility: entry.selectorVisibility,
    models,
    transactions,
    masterData: data.masterData,
    operations,
    bind,
  })
}
