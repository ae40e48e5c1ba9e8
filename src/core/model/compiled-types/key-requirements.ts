/*
 * Works out where a generated method gets each key of its target from: a static value, a path of
 * property names that starts at the host, or nowhere, with a cause. Master data and user data have
 * an entry point each; both look up the model in the catalog, pick the keys that its loader needs
 * and trace the binding of each key to the host through the given scope. A problem with one key
 * stays inside the list of requirements, while a missing model or a broken chain of parents
 * replaces the whole outcome. Nothing is kept between calls.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ModelKey } from '#core/catalog/models/model-key-chain.ts'
import type { ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import { validateStaticValue } from '#core/catalog/values/static-value-fit.ts'
import type { BindingSource, DirectTerminal } from '#core/model/bindings/binding-source.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import {
  classifyUserDataMasterLinkTarget,
  type MasterLinkTargetFinding,
} from '#core/model/bound-resources/master-links.ts'
import { ancestorsOf } from '#core/model/references/parent-ref.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import {
  DYNAMIC_KEY_NAMES,
  KvxActionParameterName,
  type KvxPropertyName,
  NAMESPACE_EXTERNAL_NAME,
} from '#core/values/names/catalog-names.ts'
import {
  type DomainTypeId,
  type MasterDataResourceId,
  type PackageId,
  type PropertyId,
  RESERVED_ID,
  RESERVED_PROPERTY_NAME,
} from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import type { HostNames } from './host-references.ts'
import type { MasterDataEntry, PackageResourceIndex, UserDataEntry } from './resource-index.ts'

/** Names of properties, the first one of the host. */
export type HostPath = readonly [PropertyName, ...PropertyName[]]

/** The field of a target's model, or of an ancestor's, that holds the key. */
type KeySite = {
  readonly fieldName: KvxPropertyName
  readonly holder: { readonly kind: 'target' } | { readonly kind: 'parent'; readonly parentId: MasterDataResourceId }
}

/** Why a generated method cannot tell a key of its target. */
export type KeyUnresolvedCause =
  /** The binding reads nothing that a row of the host carries. */
  | { readonly kind: 'noHostSource'; readonly site: KeySite }
  | { readonly kind: 'staticKeyValueInvalid'; readonly catalogType: string }
  /** A reference carries the id of its row and nothing else. */
  | { readonly kind: 'refCarriesOnlyIdentity'; readonly refPropertyNames: readonly PropertyName[] }
  /** Several properties refer to the type that the key reads. */
  | { readonly kind: 'hostRefAmbiguous'; readonly refPropertyNames: readonly PropertyName[] }
  | {
      readonly kind: 'refTargetDefinerAmbiguous'
      readonly refPropertyName: PropertyName
      /**
       * Two or more ids as `collectHostRefs` builds it: a single definer counts as resolved, and a
       * reference without a definer gets no entry at all.
       */
      readonly definerPackageIds: readonly PackageId[]
    }
  /** The key would come from the linked master. */
  | { readonly kind: 'masterKeyNotOwned' | 'masterKeyMissing' | 'masterKeySourceNotDirect' | 'hostRefMissing' }

/** Where a generated method takes one key of its target from. */
type KeyRequirement = { readonly keyName: KvxActionParameterName } & (
  | {
      readonly kind: 'static'
      /**
       * Built after the value was found to fit `parsedType`; one that does not fit becomes
       * `staticKeyValueInvalid` instead.
       */
      readonly literal: { readonly value: StaticValue; readonly parsedType: ParsedCatalogType }
    }
  | { readonly kind: 'hostPath'; readonly path: HostPath }
  | { readonly kind: 'unresolved'; readonly cause: KeyUnresolvedCause }
)

export type ParentChainBreak = {
  /** The ancestor at which the chain ends. */
  readonly parentId: MasterDataResourceId
  readonly cause: 'missingParent' | 'cycle'
}

export type MasterLinkBreak = {
  readonly linkedMasterResourceId: MasterDataResourceId
  /**
   * A missing master is excluded because it does not break the outcome: it stays `resolved`, and
   * the keys that would have come from the master end as `noHostSource`.
   */
  readonly cause: Exclude<MasterLinkTargetFinding, { readonly code: 'masterLinkMissing' }>
}

type ModelNotInCatalog = { readonly kind: 'modelNotInCatalog'; readonly missingModel: KvxResourceLocation }
type ParentChainBroken = { readonly kind: 'parentChainBroken'; readonly parentChainBreak: ParentChainBreak }
type MasterLinkBroken = { readonly kind: 'masterLinkBroken'; readonly masterLinkBreak: MasterLinkBreak }

export type KeyRequirements = {
  readonly ownKeyRequirements: readonly KeyRequirement[]
  /** One list for each ancestor, the nearest first. */
  readonly parentChainKeyRequirements: readonly (readonly KeyRequirement[])[]
}

export type KeyRequirementOutcome =
  | { readonly kind: 'catalogUnavailable' }
  | ModelNotInCatalog
  | ParentChainBroken
  | MasterLinkBroken
  | (KeyRequirements & {
      readonly kind: 'resolved'
      /** The link to the master is broken, but no key needs it. */
      readonly unusedMasterLinkBreak?: MasterLinkBreak
    })

/** How the keys of one package's resources are read for a host. */
export type KeyScope = {
  /**
   * A local mount names its type by id alone; this package completes the id when the references of
   * the host are looked up.
   */
  readonly packageId: PackageId
  readonly matchesHost: (mountPath: MountPath) => boolean
  readonly equivalentMounts: (a: MountPath, b: MountPath) => boolean
  readonly names: HostNames
}

type DirectSourceContext = {
  /** Of the resource that binds the key. */
  readonly entryMountPath: MountPath | undefined
  readonly scope: KeyScope
  readonly site: KeySite
}

type MasterFallback = (key: ModelKey) => KeyRequirement

type ScopedEntry<Entry> = {
  readonly entry: Entry
  readonly index: PackageResourceIndex
  readonly catalog: Catalog
  readonly scope: KeyScope
}

/**
 * Looks at the target's model first, then at its ancestors, then at its own keys, so of several
 * gaps the earliest in this order is told. The own list covers `model.keys` alone, since each
 * ancestor has a list of its own: with a parent and a grandparent the chain is `[[keys of parent],
 * [keys of grandparent]]`.
 */
export function keyRequirementsOfMasterData(target: ScopedEntry<MasterDataEntry>): KeyRequirementOutcome {
  const { entry, catalog } = target
  const model = catalog.getModelFor(entry)
  if (model === undefined) return modelNotInCatalog(entry)
  const chain = buildParentChainKeyRequirements(target)
  if (chain.kind !== 'resolved') return chain
  const keys = keysOfLoader(target, model, model.keys)
  return { ...chain, ownKeyRequirements: keys.map((key) => ownKeyRequirement(target, key)) }
}

/**
 * Puts the keys of the whole chain into the own list, so the list for the parents stays empty. A
 * broken link to the master replaces the outcome when some key has to be read through it;
 * otherwise it is handed on beside the resolved keys. A master without a model that no key needs
 * leaves no trace in the outcome.
 */
export function keyRequirementsOfUserData(target: ScopedEntry<UserDataEntry>): KeyRequirementOutcome {
  const { entry, catalog } = target
  const model = catalog.getModelFor(entry)
  if (model === undefined) return modelNotInCatalog(entry)
  // No resource above player data binds the keys of its parents, so it binds them itself.
  const chain = model.keyChain.effectiveEntries
    .map(({ key }) => key)
    .filter(({ externalName }) => !isFilled(externalName))
  const keys = keysOfLoader(target, model, chain)
  const fallback = resolveMasterLinkFallback(target, model)
  // Uses the same test by which `keyRequirementFromBinding` turns to the master. The two must
  // agree, or a key could need a master whose broken link was not told.
  const needsMaster = keys.some(({ fieldName }) => readsMasterFallback(findKeyBinding(entry, fieldName)))
  if (needsMaster && (fallback.kind === 'masterLinkBroken' || fallback.kind === 'modelNotInCatalog')) return fallback
  // Past the return above, a broken link or a missing model is left over just when no key asks for
  // the master, so dropping the fallback changes no requirement.
  const masterFallback = fallback.kind === 'found' ? fallback.fallback : undefined
  return {
    kind: 'resolved',
    ownKeyRequirements: keys.map((key) => ownKeyRequirement(target, key, masterFallback)),
    parentChainKeyRequirements: [],
    unusedMasterLinkBreak: fallback.kind === 'masterLinkBroken' ? fallback.masterLinkBreak : undefined,
  }
}

/**
 * Applied to the key chain of player data alone. For master data such a key is judged by
 * `keysOfLoader` like the others.
 */
const isFilled = (externalName: KvxPropertyName): boolean =>
  externalName === NAMESPACE_EXTERNAL_NAME || DYNAMIC_KEY_NAMES.has(externalName)

/** Without keys that the loader does not take, or that it has a default for when nothing tells their value. */
const keysOfLoader = (
  { entry, catalog }: ScopedEntry<MasterDataEntry | UserDataEntry>,
  model: ModelCatalog,
  keys: readonly ModelKey[],
): readonly ModelKey[] => {
  // The link counts even when its master cannot be found. A defaulted key without a binding then
  // stays in the list and ends as unresolved, instead of quietly taking its default.
  const hasMaster = entry.kind === 'userData' && entry.linkedMasterResourceId !== undefined
  return keys.filter(({ externalName, fieldName }) => {
    const isTold = hasMaster || findKeyBinding(entry, fieldName) !== undefined
    // Omission outweighs a binding: a key that the constructor does not take is dropped even when
    // it is bound. A defaulted key is dropped when there is neither a binding nor a link, and
    // listed otherwise.
    return (
      !catalog.bind.isLoaderCtorOmittedKey(model, externalName) &&
      (isTold || !catalog.bind.isLoaderCtorDefaultedKey(model, externalName))
    )
  })
}

const ownKeyRequirement = (
  { entry, scope }: ScopedEntry<MasterDataEntry | UserDataEntry>,
  key: ModelKey,
  masterFallback?: MasterFallback,
): KeyRequirement => keyRequirementFromBinding(entry, key, { scope, holder: { kind: 'target' }, masterFallback })

/** An ancestor whose model the catalog lacks is told before a broken end of the chain. */
function buildParentChainKeyRequirements({
  entry,
  index,
  catalog,
  scope,
}: ScopedEntry<MasterDataEntry>):
  | ModelNotInCatalog
  | ParentChainBroken
  | { readonly kind: 'resolved'; readonly parentChainKeyRequirements: KeyRequirements['parentChainKeyRequirements'] } {
  // The walk ends at a missing parent or a cycle and reports this in `end`, so the ancestors
  // before the break are still there to be looked at.
  const { ancestors, end } = ancestorsOf(index.masterByResourceId, entry)
  const parentChainKeyRequirements: KeyRequirement[][] = []
  for (const ancestor of ancestors) {
    const model = catalog.getModelFor(ancestor)
    if (model === undefined) return modelNotInCatalog(ancestor)
    // No master fallback is given, so an ancestor's key without a binding ends as `noHostSource`,
    // with the id of that ancestor in its site.
    const context = { scope, holder: { kind: 'parent', parentId: ancestor.id } } as const
    // The keys go in unfiltered: what a loader omits or defaults is asked for the target's own
    // keys, not for those of its ancestors.
    parentChainKeyRequirements.push(model.keys.map((key) => keyRequirementFromBinding(ancestor, key, context)))
  }
  if (end.kind !== 'root') {
    // The lists collected so far are dropped, since a chain that ends early would give too few of
    // them.
    return { kind: 'parentChainBroken', parentChainBreak: { parentId: end.parentId, cause: end.kind } }
  }
  return { kind: 'resolved', parentChainKeyRequirements }
}

/** What the linked master tells about keys that the player data does not bind itself. */
function resolveMasterLinkFallback(
  { entry, index, catalog, scope }: ScopedEntry<UserDataEntry>,
  model: ModelCatalog,
):
  | { readonly kind: 'none' }
  | MasterLinkBroken
  | ModelNotInCatalog
  | { readonly kind: 'found'; readonly fallback: MasterFallback } {
  const { linkedMasterResourceId } = entry
  if (linkedMasterResourceId === undefined) return { kind: 'none' }
  const master = index.masterByResourceId.get(linkedMasterResourceId)
  const finding = classifyUserDataMasterLinkTarget(model, linkedMasterResourceId, () => master)
  if (finding !== undefined && finding.code !== 'masterLinkMissing') {
    return { kind: 'masterLinkBroken', masterLinkBreak: { linkedMasterResourceId, cause: finding } }
  }
  if (master === undefined) return { kind: 'none' }
  const masterModel = catalog.getModelFor(master)
  if (masterModel === undefined) return modelNotInCatalog(master)
  return { kind: 'found', fallback: buildMasterFallback(master, masterModel, scope) }
}

/**
 * Answers for a key of the player data with the binding that the linked master has for the same
 * key. If the master binds it to the id of its mounted type `Item`, and a host of another type has
 * the single property `item` that refers to `Item`, the path is `item` followed by
 * `RESERVED_PROPERTY_NAME`.
 */
const buildMasterFallback =
  (master: MasterDataEntry, masterModel: ModelCatalog, scope: KeyScope): MasterFallback =>
  (key) => {
    const keyName = KvxActionParameterName.fromKvxPropertyName(key.externalName)
    // The models are matched by external name, so the field names need not agree; the binding is
    // then looked up under the master's own field name. Just the master's own keys are searched,
    // so one that belongs to a parent of the master gives `masterKeyNotOwned`.
    const masterKey = masterModel.keys.find(({ externalName }) => externalName === key.externalName)
    if (masterKey === undefined) return unresolved(keyName, { kind: 'masterKeyNotOwned' })
    const binding = findKeyBinding(master, masterKey.fieldName)
    if (binding === undefined || binding.kind === 'skip') return unresolved(keyName, { kind: 'masterKeyMissing' })
    // Checked against the type of the player data's key, not the master's, because that is the key
    // the value will fill.
    if (binding.kind === 'static') return requirementOfStatic(binding.value, key)
    const source = singleDirectBindingSource(binding)
    if (source === undefined) return unresolved(keyName, { kind: 'masterKeySourceNotDirect' })
    const site: KeySite = { fieldName: key.fieldName, holder: { kind: 'target' } }
    // The mount is the master's, since the source comes from the master's binding and is compared
    // with the mount of the resource that binds it.
    const context = { entryMountPath: master.effectiveMountPath, scope, site }
    const requirement = keyRequirementFromDirectSource(source, keyName, context)
    const isUnread = requirement.kind === 'unresolved' && requirement.cause.kind === 'noHostSource'
    // `noHostSource` would point at a field of the target, but the binding that failed stands in
    // the master. Other causes, such as several matching references, pass through unchanged.
    return isUnread ? unresolved(keyName, { kind: 'hostRefMissing' }) : requirement
  }

/** Nothing else binds a key that is left out or not bound at all. */
const readsMasterFallback = (binding: ValueBinding | undefined): boolean =>
  binding === undefined || binding.kind === 'skip'

type BoundEntry = {
  readonly effectiveMountPath?: MountPath
  readonly rootScopeBindings: readonly ValueBinding[]
}

/**
 * Searches `rootScopeBindings` and nothing else; of two bindings for one field the first wins.
 */
const findKeyBinding = ({ rootScopeBindings }: BoundEntry, fieldName: KvxPropertyName): ValueBinding | undefined =>
  rootScopeBindings.find(({ parameterName }) => parameterName === fieldName)

/**
 * Tries the ways to a key in a fixed order: the master for a key that is unbound or skipped, then
 * a static value, then a source that leads to the host. Without a fallback, an unbound or skipped
 * key falls through to `noHostSource`.
 */
function keyRequirementFromBinding(
  entry: BoundEntry,
  key: ModelKey,
  {
    scope,
    holder,
    masterFallback,
  }: {
    readonly scope: KeyScope
    readonly holder: KeySite['holder']
    readonly masterFallback?: MasterFallback | undefined
  },
): KeyRequirement {
  const binding = findKeyBinding(entry, key.fieldName)
  if (masterFallback !== undefined && readsMasterFallback(binding)) return masterFallback(key)
  if (binding?.kind === 'static') return requirementOfStatic(binding.value, key)
  const keyName = KvxActionParameterName.fromKvxPropertyName(key.externalName)
  const source = binding && singleDirectBindingSource(binding)
  const site = { fieldName: key.fieldName, holder }
  // An unbound key, a skipped one and a binding with several or indirect sources all look the same
  // here and share one cause.
  return source === undefined
    ? unresolved(keyName, { kind: 'noHostSource', site })
    : keyRequirementFromDirectSource(source, keyName, { entryMountPath: entry.effectiveMountPath, scope, site })
}

function requirementOfStatic(value: StaticValue, { externalName, parsedType }: ModelKey): KeyRequirement {
  const keyName = KvxActionParameterName.fromKvxPropertyName(externalName)
  // The check answers with a problem or with `undefined`, so `undefined` is the good case.
  return validateStaticValue(value, { parsedType }) === undefined
    ? { kind: 'static', keyName, literal: { value, parsedType } }
    : unresolved(keyName, { kind: 'staticKeyValueInvalid', catalogType: parsedType.typeString })
}

/**
 * Gives a source just when there is exactly one and it is direct: `[a]` gives `a`, while `[]` and
 * `[a, b]` give nothing, even if both are direct.
 */
function singleDirectBindingSource(binding: ValueBinding): BindingSource | undefined {
  if (binding.kind === 'domainProperty') return isDirect(binding.source) ? binding.source : undefined
  if (binding.kind !== 'domainProperties') return undefined
  const [source, ...others] = binding.sources
  return source !== undefined && others.length === 0 && isDirect(source) ? source : undefined
}

const isDirect = (source: BindingSource): boolean => readDirectTerminal(source) !== undefined

/** Nothing for a source that leads to other rows before it reads a property. */
const readDirectTerminal = ({ scopes, terminal }: BindingSource): DirectTerminal | undefined =>
  scopes.length === 0 && terminal.kind === 'direct' ? terminal : undefined

/**
 * Tries the host's own properties first, then its references. A source that reads `code` at the
 * host's mount gives the path `['code']`; one that reads the id of a type the host refers to gives
 * a path of two names.
 */
function keyRequirementFromDirectSource(
  source: BindingSource,
  keyName: KvxActionParameterName,
  { entryMountPath, scope, site }: DirectSourceContext,
): KeyRequirement {
  const noSource = unresolved(keyName, { kind: 'noHostSource', site })
  const terminal = readDirectTerminal(source)
  // A resource without a mount cannot be tied to the host, whatever its source reads.
  if (terminal === undefined || entryMountPath === undefined) return noSource
  const { mountPath, propertyId } = terminal
  // A source at another mount than the resource's own tells of other rows, so it cannot give the
  // key even if the host matches that mount.
  if (!scope.equivalentMounts(entryMountPath, mountPath)) return noSource
  // Comes before the references, so a host that refers to its own type is read by its own property
  // and not through the reference.
  if (scope.matchesHost(mountPath)) {
    const name = scope.names.hostPropertyName(propertyId)
    return name === undefined ? noSource : { kind: 'hostPath', keyName, path: [name] }
  }
  // `hostRefTo` needs a type id within the scope's package, which a local mount has; mounts of
  // other kinds end as `noHostSource` unless they match the host.
  const found = mountPath.kind === 'local' ? hostRefPath(scope, mountPath.typeId, propertyId) : undefined
  if (found === undefined) return noSource
  return found.kind === 'path' ? { kind: 'hostPath', keyName, path: found.path } : unresolved(keyName, found.cause)
}

/** The way from the host to a property of a type that it refers to. */
function hostRefPath(
  { packageId, names }: KeyScope,
  typeId: DomainTypeId,
  propertyId: PropertyId,
):
  | { readonly kind: 'path'; readonly path: HostPath }
  | { readonly kind: 'unresolved'; readonly cause: KeyUnresolvedCause }
  | undefined {
  const ref = names.hostRefTo(packageId, typeId)
  if (ref === undefined) return undefined
  const { refPropertyNames, target } = ref
  const [refPropertyName, ...others] = refPropertyNames
  // Comes before the count of references, since another property than the id is out of reach
  // however many there are. With `first` and `second` both referring to `Shop`, reading a name
  // gives `refCarriesOnlyIdentity`, and reading the id gives `hostRefAmbiguous`.
  if (propertyId !== RESERVED_ID) {
    return { kind: 'unresolved', cause: { kind: 'refCarriesOnlyIdentity', refPropertyNames } }
  }
  if (others.length > 0) return { kind: 'unresolved', cause: { kind: 'hostRefAmbiguous', refPropertyNames } }
  // Must follow the check for several properties: `target` was set by the first property and need
  // not hold for a later one.
  if (target.kind === 'resolved') return { kind: 'path', path: [refPropertyName, RESERVED_PROPERTY_NAME] }
  const { definerPackageIds } = target
  return { kind: 'unresolved', cause: { kind: 'refTargetDefinerAmbiguous', refPropertyName, definerPackageIds } }
}

const unresolved = (keyName: KvxActionParameterName, cause: KeyUnresolvedCause): KeyRequirement => ({
  kind: 'unresolved',
  keyName,
  cause,
})

/**
 * Callers pass whole resources; just the two fields that locate the model are carried on into the
 * outcome.
 */
const modelNotInCatalog = ({ service, modelName }: KvxResourceLocation): ModelNotInCatalog => ({
  kind: 'modelNotInCatalog',
  missingModel: { service, modelName },
})
