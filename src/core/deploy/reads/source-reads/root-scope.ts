import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ExpandedEntry, ExpandedFields } from '#core/deploy/reads/expanded-entry.ts'
import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { RowWithOrigin } from '#core/rows/composition/row-provenance.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import type { StaticObject, StaticValue } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

/** The keys of a row on the backend, by the names under which requests carry them. */
export type BuiltKeys = ReadonlyMap<KvxPropertyName, StaticValue>

const NO_KEYS: BuiltKeys = new Map()

/** Keys without a value are left out; without a model there are none. */
export const builtKeys = (
  model: Pick<ModelCatalog, 'keys'> | undefined,
  valueOfField: (fieldName: KvxPropertyName) => StaticValue | undefined,
): BuiltKeys => {
  if (model === undefined || model.keys.length === 0) return NO_KEYS
  const keys = new Map<KvxPropertyName, StaticValue>()
  for (const { externalName, fieldName } of model.keys) {
    const value = valueOfField(fieldName)
    if (value !== undefined) keys.set(externalName, value)
  }
  return keys
}

/** Those of a row that is built. */
export const keysOfRow = (model: ModelCatalog | undefined, row: StaticObject): BuiltKeys =>
  model === undefined || model.keys.length === 0 ? NO_KEYS : builtKeys(model, (fieldName) => row[fieldName])

export type ResourceScopeOrigin =
  | { readonly kind: 'mounted'; readonly instanceId: MountedRowId; readonly sourceRow?: RowWithOrigin }
  | { readonly kind: 'unmountedSingleEntry' }
  /** A namespace that no single row fills. */
  | { readonly kind: 'rootUntraversed' }

/** A row of the built master data, as those below it and the trace know it. */
export type CapturedResourceScope = {
  readonly resourceRef: string
  readonly resourceId: MasterDataResourceId
  readonly location: KvxResourceLocation
  readonly keys: BuiltKeys
  readonly origin: ResourceScopeOrigin
}

type RootScopeQuestion = {
  readonly scope: Pick<PackageReadScope, 'pkg' | 'catalog'>
  readonly validRoot: MasterDataResource
  /** Absent for a root that cannot be expanded. */
  readonly expandedBindings?:
    | { readonly kind: 'mounted'; readonly entries: readonly ExpandedEntry[] }
    | { readonly kind: 'unmountedSingleEntry'; readonly singleEntry: ExpandedFields }
    | undefined
}

/** The namespace of a build. Only a single row of its own mount says which one it is. */
export function rootScopeOf({ scope, validRoot, expandedBindings }: RootScopeQuestion): CapturedResourceScope {
  const { pkg, catalog } = scope
  const captured = (bindings: ExpandedFields['bindings'], origin: ResourceScopeOrigin): CapturedResourceScope => {
    const values = new Map<string, StaticValue>(bindings.map(({ parameterName, value }) => [parameterName, value]))
    const keys = builtKeys(catalog?.getModelFor(validRoot.location), (fieldName) => values.get(fieldName))
    const { id: resourceId, location } = validRoot
    return { resourceRef: ExternalResourceRef.masterDataKey(pkg.id, resourceId), resourceId, location, keys, origin }
  }
  if (expandedBindings?.kind === 'unmountedSingleEntry') {
    return captured(expandedBindings.singleEntry.bindings, { kind: 'rootUntraversed' })
  }
  const [entry, ...others] = validRoot.ownMountPath === undefined ? [] : (expandedBindings?.entries ?? [])
  if (entry === undefined || others.length > 0) return captured([], { kind: 'rootUntraversed' })
  const { rowId: instanceId, sourceRow, bindings } = entry
  return captured(bindings, { kind: 'mounted', instanceId, ...(sourceRow === undefined ? {} : { sourceRow }) })
}
