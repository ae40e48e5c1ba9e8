import type { Catalog } from '#core/catalog/catalog.ts'
import { resolveCatalogKey } from '#core/catalog/catalog-queries.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { collectActiveResourceKeyScopes } from './resource-key-scopes.ts'

/** Whether the resource needs a reference, because a binding in force takes a key from it. */
export const hasActiveResourceKeyBinding = (resource: MasterDataResource, catalog: Catalog): boolean =>
  (resource.actionProgram !== undefined ||
    resource.actionPropertyBindings.length > 0 ||
    resource.declaredBindings.toArray().some(({ kind }) => kind === 'resourceKey')) &&
  collectActiveResourceKeyScopes(resource, catalog).length > 0

type ResourceRefKeyNameCheck =
  | { readonly kind: 'ok' }
  | { readonly kind: 'missingModel'; readonly location: KvxResourceLocation }
  | { readonly kind: 'invalidKey'; readonly name: string }

/** Whether the referenced resource has all keys that the parameters name. */
export function checkResourceRefKeyNames(
  catalog: Catalog,
  location: KvxResourceLocation,
  parameterNames: readonly BindingParameterPath[],
): ResourceRefKeyNameCheck {
  const model = catalog.getModelFor(location)
  if (model === undefined) return { kind: 'missingModel', location }
  const name = parameterNames.find((path) => {
    const keyName = BindingParameterPath.asParameterName(path)
    return keyName === undefined || resolveCatalogKey(model, keyName) === undefined
  })
  return name === undefined ? { kind: 'ok' } : { kind: 'invalidKey', name }
}

/** The value of a key as far as it can tell one entry from another. */
export type CapturedKeyValue =
  { readonly kind: 'scalar'; readonly value: string | number | boolean } | { readonly kind: 'unavailable' }

/** The backend writes the two zeros alike, so that a negative one tells nothing. */
export const capturedKeyValue = (value: StaticValue | undefined): CapturedKeyValue =>
  (typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean') && !Object.is(value, -0)
    ? { kind: 'scalar', value }
    : { kind: 'unavailable' }
