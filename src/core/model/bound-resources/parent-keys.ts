/*
 * Finds what the ancestors of a master data resource put into the keys that its model expects from
 * its parents. The shared path pairs those parent keys by external name with the keys of the
 * ancestors' models and then reads the binding that the matching ancestor declares. Two collectors
 * choose among the candidates in different ways: one takes the nearest that is accepted, the other
 * lets an authored binding beat a nearer one that is not. The keys for linked user data and the
 * fixed texts for ZUQ keys both build on the first collector.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ModelKey, ModelKeySource } from '#core/catalog/models/model-key-chain.ts'
import {
  type AutoResolvableZuqKey,
  autoResolvableZuqKeysFor,
  type ZuqKeyPath,
} from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import { isAuthoredValueBinding } from '#core/model/bindings/binding-kinds.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import { ancestorsOf } from '#core/model/references/parent-ref.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { type BoundMasterDataResource, bindMasterDataResource } from './bound-resources.ts'

/** A resource whose keys are asked for. */
export type KeyedResource = {
  readonly resource: MasterDataResource
  /** The package that holds it. */
  readonly pkg: PackageStructure
  readonly catalog: Catalog
}

/**
 * A match between a parent key and an ancestor that has it. The two sides share the external name,
 * while `fieldName` is the name on the owner's side and may be a different one.
 */
type ParentKeyOwner<Resource> = {
  readonly externalName: KvxPropertyName
  readonly ownerResource: Resource
  /** The property of the owner's model that holds the key. */
  readonly fieldName: KvxPropertyName
}

/**
 * The external name is dropped because it is the key of the maps that hold these bindings.
 */
type ParentKeyBinding = Omit<ParentKeyOwner<MasterDataResource>, 'externalName'> & {
  readonly binding: RuntimeValueBinding
}

/** A value that a person wrote is preferred to one that is read from rows. */
type ParentKeyBindingPreference = {
  /**
   * `nearest` is the weaker rank: it marks a binding that is not authored and gives way to an
   * authored one farther up.
   */
  readonly kind: 'authored' | 'nearest'
  readonly binding: RuntimeValueBinding
  readonly owner: BoundMasterDataResource
  readonly fieldName: KvxPropertyName
}

type UserDataKey = { readonly keyKind: ModelKeySource; readonly binding: RuntimeValueBinding }

/** What an entry gets for the ZUQ keys that it does not state itself. */
type ZuqKeysOfEntry = {
  readonly injected: readonly { readonly parameterName: ZuqKeyPath; readonly value: string }[]
  /**
   * Keys for which no ancestor has a fixed text, told with their description so that the caller
   * can decide what to do about them.
   */
  readonly unresolved: readonly (readonly [ZuqKeyPath, AutoResolvableZuqKey])[]
}

type ZuqParentKeyInjection = {
  readonly autoResolvableKeys: ReadonlyMap<ZuqKeyPath, AutoResolvableZuqKey>
  readonly resolvedValues: ReadonlyMap<ZuqKeyPath, string>
  readonly forEntry: (presentNames: ReadonlySet<string>) => ZuqKeysOfEntry
}

/** Which ancestors have which parent keys among their own keys. The ancestors are given and told nearest first. */
export const parentKeyOwners = <Resource extends { readonly location: KvxResourceLocation }>(
  parentKeys: readonly ModelKey[],
  ancestors: readonly Resource[],
  catalog: Catalog,
): readonly ParentKeyOwner<Resource>[] =>
  ancestors.flatMap((ownerResource) => {
    // An ancestor without a model in the catalog adds nothing, but the search goes on with those
    // above it.
    const keys = catalog.getModelFor(ownerResource.location)?.keys ?? []
    // The ancestors form the outer loop, so distance orders the result before the order of the
    // keys does. With ancestors A, B and keys k1, k2 held by both, it is A.k1, A.k2, B.k1, B.k2.
    // Both collectors rely on this to meet the nearest owner of a key first.
    return parentKeys.flatMap(({ externalName }) => {
      const key = keys.find((candidate) => candidate.externalName === externalName)
      return key === undefined ? [] : [{ externalName, ownerResource, fieldName: key.fieldName }]
    })
  })

/** By external name, from the nearest ancestor whose binding is accepted. */
function collectParentKeyBindings(
  parentKeys: readonly ModelKey[],
  { resource, pkg, catalog }: KeyedResource,
  accepts: (candidate: ParentKeyBinding) => boolean = () => true,
): ReadonlyMap<KvxPropertyName, ParentKeyBinding> {
  const bindings = new Map<KvxPropertyName, ParentKeyBinding>()
  // Without parent keys nothing can match, so the walk up the ancestors is saved.
  if (parentKeys.length === 0) return bindings
  const { ancestors } = ancestorsOf(pkg.masterDataResources, resource)
  for (const { externalName, ownerResource, fieldName } of parentKeyOwners(parentKeys, ancestors, catalog)) {
    // The first accepted binding stays. An ancestor that has the key but no binding for it, or one
    // that is refused, leaves the name open for the next ancestor up.
    if (bindings.has(externalName)) continue
    // The owner declares its binding under its own field name, so a lookup by the external name
    // would miss it where the two differ.
    const binding = ownerResource.declaredBindings.getPreferredByParameterName(fieldName)
    if (binding === undefined) continue
    const candidate = { binding, ownerResource, fieldName }
    if (accepts(candidate)) bindings.set(externalName, candidate)
  }
  return bindings
}

/** By external name: the nearest binding that a person wrote, else the nearest of all. */
export function collectParentKeyBindingPreferences(
  parentKeys: readonly ModelKey[],
  { resource, pkg, catalog }: KeyedResource,
): ReadonlyMap<KvxPropertyName, ParentKeyBindingPreference> {
  const preferences = new Map<KvxPropertyName, ParentKeyBindingPreference>()
  // The bound form of the ancestors is needed here because the owner is part of the answer as a
  // `BoundMasterDataResource`.
  const { ancestors } = bindMasterDataResource(pkg, resource).ancestors
  for (const { externalName, ownerResource: owner, fieldName } of parentKeyOwners(parentKeys, ancestors, catalog)) {
    const binding = owner.resource.declaredBindings.getPreferredByParameterName(fieldName)
    if (binding === undefined) continue
    const kind = isAuthoredValueBinding(binding) ? 'authored' : 'nearest'
    const known = preferences.get(externalName)
    // An entry is replaced at most once, from `nearest` to `authored`. If the parent's binding is
    // not authored but those of the two ancestors above it are, the parent's is stored first, the
    // grandparent's replaces it and the third is ignored.
    if (known === undefined || (known.kind === 'nearest' && kind === 'authored')) {
      preferences.set(externalName, { kind, binding, owner, fieldName })
    }
  }
  return preferences
}

/** By external name: the keys that an entry of the master data gives to the user data linked to it. */
export function resolveUserDataKeys(keyed: KeyedResource): ReadonlyMap<KvxPropertyName, UserDataKey> {
  const keys = new Map<KvxPropertyName, UserDataKey>()
  const model = keyed.catalog.getModelFor(keyed.resource.location)
  if (model === undefined) return keys
  const parentBindings = collectParentKeyBindings(model.parentKeys, keyed)
  for (const { externalName } of model.parentKeys) {
    const parent = parentBindings.get(externalName)
    if (parent !== undefined) keys.set(externalName, { keyKind: 'parentKey', binding: parent.binding })
  }
  // Own keys come second so that they replace a parent key of the same external name. An own key
  // without a binding sets nothing, and the parent's entry then stays.
  for (const { externalName, fieldName } of model.keys) {
    const binding = keyed.resource.declaredBindings.getPreferredByParameterName(fieldName)
    if (binding !== undefined) keys.set(externalName, { keyKind: 'ownKey', binding })
  }
  return keys
}

/** The ZUQ keys that ancestors fill with a fixed text. */
export function staticParentZuqKeyValues(model: ModelCatalog, keyed: KeyedResource): ReadonlyMap<ZuqKeyPath, string> {
  const autoResolvableKeys = autoResolvableZuqKeysFor(model)
  if (autoResolvableKeys.size === 0) return new Map()
  // The filter works while collecting, so a nearer ancestor with another kind of binding is passed
  // over. If the parent reads the key from a column and the grandparent states a fixed text, the
  // grandparent's text is taken.
  const bindings = new Map<string, ParentKeyBinding>(
    collectParentKeyBindings(model.parentKeys, keyed, ({ binding }) => binding.kind === 'static'),
  )
  return new Map(
    Array.from(autoResolvableKeys).flatMap(([parameterName, { keyName }]) => {
      const binding = bindings.get(keyName)?.binding
      // The kind is tested again because the filter above does not narrow the stored type. A
      // static value that is not a string gives no entry, and the key then counts as unresolved.
      return binding?.kind === 'static' && typeof binding.value === 'string' ? [[parameterName, binding.value]] : []
    }),
  )
}

/** Nothing for a model whose entries need no such keys. */
export function planZuqParentKeyInjection(keyed: KeyedResource): ZuqParentKeyInjection | undefined {
  const model = keyed.catalog.getModelFor(keyed.resource.location)
  if (model === undefined) return undefined
  const autoResolvableKeys = autoResolvableZuqKeysFor(model)
  if (autoResolvableKeys.size === 0) return undefined
  // Worked out once for the plan, since it depends on the ancestors and not on the single entry.
  const resolvedValues = staticParentZuqKeyValues(model, keyed)
  return {
    autoResolvableKeys,
    resolvedValues,
    forEntry: (presentNames) => {
      // What the entry states itself is neither injected nor reported. With keys a, b and c, an
      // entry that states a and an ancestor that fills b, b is injected and c is unresolved.
      const missing = [...autoResolvableKeys].filter(([parameterName]) => !presentNames.has(parameterName))
      return {
        injected: missing.flatMap(([parameterName]) => {
          const value = resolvedValues.get(parameterName)
          return value === undefined ? [] : [{ parameterName, value }]
        }),
        unresolved: missing.filter(([parameterName]) => !resolvedValues.has(parameterName)),
      }
    },
  }
}
