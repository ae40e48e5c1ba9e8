/*
 * Works out, before any row is read, which bindings can supply the keys of a referenced resource.
 * Each requested field is matched to a key of the resource's catalog model; an own key leads to a
 * binding of the resource itself, and a parent key to bindings of its ancestors. The outcome keeps
 * these candidates for lookup by row, and lists separately the values that static bindings already
 * fix.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import { resolveCatalogKey } from '#core/catalog/catalog-queries.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { parentKeyOwners } from '#core/model/bound-resources/parent-keys.ts'
import { ancestorsOf } from '#core/model/references/parent-ref.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import type { TargetResource } from './mounted-resource-property.ts'

/** A binding that may give a key, with the resource whose rows it reads. */
export type ResourceKeyCandidate = {
  readonly binding: RuntimeValueBinding
  readonly ownerResource: MasterDataResource
}

/** Where a request gets a key of a referenced resource from. */
type ResourceKeySource = {
  /**
   * The list may be empty: the model knows the key, but no resource binds it. That is not a
   * failure here.
   */
  readonly parameterName: BindingParameterPath
  /** The nearest resource first. */
  readonly candidates: readonly ResourceKeyCandidate[]
}

export type PreparedResourceKeys = {
  readonly keys: readonly ResourceKeySource[]
  /** Those that are the same for every row. */
  readonly staticKeys: readonly { readonly parameterName: BindingParameterPath; readonly value: StaticValue }[]
}

type ResourceKeyFailure =
  | { readonly reason: 'targetModelNotInCatalog'; readonly targetModel: KvxResourceLocation }
  | { readonly reason: 'unresolvedKeys'; readonly keyNames: readonly string[] }

/** Finds the bindings behind the keys that a request takes from a resource. */
export function prepareResourceKeyResolution(
  bindings: readonly { readonly parameterName: BindingParameterPath }[],
  { resource, pkg }: TargetResource,
  catalog: Catalog,
): Result<PreparedResourceKeys, ResourceKeyFailure> {
  const model = catalog.getModelFor(resource.location)
  if (model === undefined) {
    return Result.failure({ reason: 'targetModelNotInCatalog', targetModel: resource.location })
  }

  const candidateOf = (ownerResource: MasterDataResource, fieldName: string): readonly ResourceKeyCandidate[] => {
    const binding = ownerResource.declaredBindings.getPreferredByParameterName(fieldName)
    return binding === undefined ? [] : [{ binding, ownerResource }]
  }
  // Computed on the first parent key and then reused, so a request with own keys alone never walks
  // the ancestors.
  let parentOwners: ReturnType<typeof parentKeyOwners<MasterDataResource>> | undefined
  const parentCandidates = (name: KvxActionParameterName) => {
    parentOwners ??= parentKeyOwners(
      model.parentKeys,
      ancestorsOf(pkg.masterDataResources, resource).ancestors,
      catalog,
    )
    // Owners carry the external name of the key, which has to be converted before it can equal the
    // name of an action parameter.
    return parentOwners
      .filter(({ externalName }) => KvxActionParameterName.fromKvxPropertyName(externalName) === name)
      .flatMap(({ ownerResource, fieldName }) => candidateOf(ownerResource, fieldName))
  }

  const keys: ResourceKeySource[] = []
  // Collected to the end, so that one failure names all fields that match no key. A single such
  // field fails the whole preparation.
  const unresolved: string[] = []
  for (const { parameterName } of bindings) {
    // Undefined for a path that is not a plain parameter name, such as `items[0].itemName`; it is
    // then reported as unresolved.
    const name = BindingParameterPath.asParameterName(parameterName)
    const key = name && resolveCatalogKey(model, name)
    if (name === undefined || key === undefined) {
      unresolved.push(parameterName)
      continue
    }
    // `includes` compares by identity, so `resolveCatalogKey` must hand back the model's own key
    // object. A copy would be taken for a parent key.
    const candidates = model.keys.includes(key) ? candidateOf(resource, key.fieldName) : parentCandidates(name)
    keys.push({ parameterName, candidates })
  }
  if (unresolved.length > 0) return Result.failure({ reason: 'unresolvedKeys', keyNames: unresolved })
  return Result.success({ keys, staticKeys: keys.flatMap(staticKeyOf) })
}

function staticKeyOf({ parameterName, candidates }: ResourceKeySource): PreparedResourceKeys['staticKeys'] {
  // Takes the first static binding in candidate order. A key without one adds no entry to
  // `staticKeys`.
  const binding = candidates.map((candidate) => candidate.binding).find(({ kind }) => kind === 'static')
  return binding?.kind === 'static' ? [{ parameterName, value: binding.value }] : []
}
