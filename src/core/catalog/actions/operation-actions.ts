/*
 * Finds the operation actions that run on a model, and settles which model an action runs on when
 * the client SDK and the action's file may disagree. The listing relies on the model already
 * stored with each action. The host lookup leaves the decision to the bind surface and turns a
 * fallback into a warning, so a loader key that fits no model does not stop the caller.
 */
import type { BindSurfaceCatalog, OperationActionHost } from '#core/catalog/bind/bind-surface.ts'
import type { ActionEntry, Catalog } from '#core/catalog/catalog.ts'
import { resolveCatalogModelEntry } from '#core/catalog/catalog-queries.ts'
import type { CatalogModelLocation } from '#core/catalog/catalog-reading.ts'
import { CatalogDiagnostic } from '#core/catalog/files/catalog-diagnostic.ts'
import { BIND, servicePath } from '#core/catalog/files/service-files.ts'
import type { ModelCollection } from '#core/catalog/models/model-collection.ts'
import type { OperationAction, ServiceCatalog } from '#core/catalog/models/service-catalog.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import type { NotFoundError } from '#core/values/errors/core-error.ts'
import type { KvxActionName, KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'

/** An operation action as it is offered for a model. */
type OfferedOperationAction = ActionEntry<OperationAction> & { readonly actionName: KvxActionName }

/** The actions that run on records of the model, by name. */
export function getOperationActionEntriesForModel(
  lookup: CatalogModelLocation & { readonly catalog: Catalog },
): Result<OfferedOperationAction[], NotFoundError> {
  // A failed lookup of the service or model passes through unchanged. On success, the filter gives
  // a new array, so sorting in place does not reorder the service's own operations.
  return Result.map(resolveCatalogModelEntry(lookup), ({ service, model }) =>
    service.operations
      .filter((action) => action.model === model.name)
      .map((action) => toOperationActionEntry(service, action))
      .sort((a, b) => compareIdentifierOrdinal(a.actionName, b.actionName)),
  )
}

/**
 * The name is lifted out of the action so that sorting and callers can read it directly.
 */
const toOperationActionEntry = (service: ServiceCatalog, action: OperationAction): OfferedOperationAction => ({
  service,
  action,
  actionName: action.action,
})

/** The model on which an action runs, with a warning when the client SDK names none that the service has. */
export function resolveOperationActionHost({
  bind,
  serviceName,
  ...action
}: {
  readonly actionName: KvxActionName
  /** The model that the action's file names. */
  readonly catalogModel: KvxModelName
  readonly bind: BindSurfaceCatalog
  readonly modelCollection: ModelCollection
  /**
   * Used only for the warning's text and location; the bind lookup does not receive it.
   */
  readonly serviceName: KvxServiceName
}): { readonly model: KvxModelName; readonly diagnostic?: CatalogDiagnostic } {
  const host = bind.resolveOperationActionHost(action)
  // Past this return the host is a fallback, which carries the loader key and reason that the
  // message needs.
  if (host.kind === 'resolved') return { model: host.model }
  const diagnostic = CatalogDiagnostic.of({
    code: 'catalog.operationActionHostNotFound',
    severity: 'warning',
    message:
      `Operation action "${action.actionName}" is hosted by KvxBind loader "${host.loaderKey}", ` +
      `${describeFallback(host, serviceName)}. Keeping catalog model "${host.model}".`,
    location: servicePath(serviceName, BIND),
  })
  // The model is given along with the warning, so callers have a usable host in either case.
  return { model: host.model, diagnostic }
}

/**
 * For example, "QuestModel.contents" is an embedded loader, while "Progres" is simply no model of
 * the service.
 */
const describeFallback = (
  { reason }: Extract<OperationActionHost, { kind: 'fallback' }>,
  serviceName: KvxServiceName,
): string =>
  reason === 'embeddedLoader'
    ? 'which is an embedded array position rather than a model'
    : `which names no model in service "${serviceName}"`
