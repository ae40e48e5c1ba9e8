/*
 * Checks the root name of a service entry against the models of that service, which must therefore
 * be built first. The outcome is a plain object, never a failure: a wrong name costs a warning and
 * loading can go on.
 */
import { CatalogDiagnostic } from '#core/catalog/files/catalog-diagnostic.ts'
import type { ServiceEntry } from '#core/catalog/files/service-list-schema.ts'
import type { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { ModelCollection } from './model-collection.ts'

/** A root name that names no model stays with a warning; it then selects nothing. */
export function resolveRootModel({
  serviceName,
  entry: { rootModelName },
  models,
}: {
  readonly serviceName: KvxServiceName
  readonly entry: Pick<ServiceEntry, 'rootModelName'>
  readonly models: ModelCollection
}): { readonly rootModelName?: KvxModelName; readonly diagnostic?: CatalogDiagnostic } {
  // Null means that the service declares no root, which deserves no warning.
  if (rootModelName === null) return {}
  if (models.has(rootModelName)) return { rootModelName }
  const diagnostic = CatalogDiagnostic.of({
    code: 'catalog.rootModelNotFound',
    severity: 'warning',
    message: `Root model "${rootModelName}" for service "${serviceName}" does not exist in models.json.`,
    location: `services.json#${serviceName}.root`,
  })
  // For "Realm" in a service without such a model, both the name and the warning are returned.
  return { rootModelName, diagnostic }
}
