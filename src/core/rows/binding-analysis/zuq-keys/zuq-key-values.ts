import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { classifyZuqKeyValue } from '#core/catalog/values/zuq-keys.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { parentKeyOwners } from '#core/model/bound-resources/parent-keys.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { ancestorsOf } from '#core/model/references/parent-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MasterDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import { cachedCompute, entryOfWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'

type KeyValueQuery<Value> = {
  readonly targetModel: ModelCatalog
  readonly targetResource: MasterDataResource
  /** The package that holds the resource. */
  readonly targetPackage: PackageStructure
  readonly catalog: Catalog
  /** Those among which its ancestors are found; without them, those of its package. */
  readonly targetMasterDataResources?: MasterDataResourceCollection
  readonly resolveBindingValue: (
    binding: RuntimeValueBinding,
    resource: MasterDataResource,
    packageId: PackageId,
  ) => Value | undefined
}

/** By external name. The resource's own keys come first, then those of its nearest ancestors. */
export function resolveOwnAndParentKeyValues<Value>({
  targetModel,
  targetResource,
  targetPackage,
  catalog,
  targetMasterDataResources = targetPackage.masterDataResources,
  resolveBindingValue,
}: KeyValueQuery<Value>): ReadonlyMap<KvxPropertyName, Value> {
  const { ancestors } = ancestorsOf(targetMasterDataResources, targetResource)
  const owners = [
    ...targetModel.keys.map((key) => ({ ...key, ownerResource: targetResource })),
    ...parentKeyOwners(targetModel.parentKeys, ancestors, catalog),
  ]
  const values = new Map<KvxPropertyName, Value>()
  for (const { externalName, fieldName, ownerResource } of owners) {
    if (values.has(externalName)) continue
    const binding = ownerResource.declaredBindings.getPreferredByParameterName(fieldName)
    const value = binding && resolveBindingValue(binding, ownerResource, targetPackage.id)
    if (value !== undefined) values.set(externalName, value)
  }
  return values
}

/** The keys of a resource on which fields of others are mounted. */
type MountedZuqKeyValues =
  | { readonly kind: 'modelMissing' }
  | {
      readonly kind: 'resolved'
      readonly model: ModelCatalog
      /** Fixed values by external name. */
      readonly values: ReadonlyMap<KvxPropertyName, StaticValue>
      /** The keys that can stand in a resource name, in the order of the model. */
      readonly staticKeyNames: readonly KvxPropertyName[]
    }

/** The text that a fixed value gives to a resource name; nothing for one that is blank or no text. */
export const readMountedZuqKeyValue = (value: StaticValue | undefined): string | undefined =>
  typeof value === 'string' && classifyZuqKeyValue(value) === undefined ? value : undefined

function resolveMountedZuqKeyValues(
  resource: MasterDataResource,
  pkg: PackageStructure,
  catalog: Catalog,
  masterDataResources = pkg.masterDataResources,
): MountedZuqKeyValues {
  const model = catalog.getModelFor(resource.location)
  if (model === undefined) return { kind: 'modelMissing' }
  const values = resolveOwnAndParentKeyValues({
    targetModel: model,
    targetResource: resource,
    targetPackage: pkg,
    catalog,
    targetMasterDataResources: masterDataResources,
    resolveBindingValue: (binding) => (binding.kind === 'static' ? binding.value : undefined),
  })
  const staticKeyNames = model.keyChain.orderedExternalNames.filter(
    (name) => readMountedZuqKeyValue(values.get(name)) !== undefined,
  )
  return { kind: 'resolved', model, values, staticKeyNames }
}

type MountedZuqKeys = {
  readonly resource: MasterDataResource
  readonly resourcePackage: PackageStructure
  readonly keyValues: MountedZuqKeyValues
}

/** Nothing for an id that names no resource, or several. */
type MountedZuqKeyResolver = (id: MasterDataResourceId) => MountedZuqKeys | undefined

type ZuqMountScope = { readonly bound: ProjectPackage; readonly catalog: Catalog }

const keysOfPackage = new WeakChainCache<Map<MasterDataResourceId, MountedZuqKeys | null>>()

/** For the resources on which those of the package can be mounted: its own, then those that it reaches. */
export function createPackageMountedZuqKeyResolver({
  bound,
  catalog,
  masterDataResources,
}: ZuqMountScope & {
  /** Drafts in place of the package's own. */
  readonly masterDataResources?: MasterDataResourceCollection
}): MountedZuqKeyResolver {
  const pkg = bound.pkg.structure
  const newCache = () => new Map<MasterDataResourceId, MountedZuqKeys | null>()
  const keysById =
    masterDataResources === undefined
      ? entryOfWeakChain(keysOfPackage, [bound.project.structure, pkg, catalog], '', newCache)
      : newCache()
  const own = masterDataResources ?? pkg.masterDataResources
  const resolve = (id: MasterDataResourceId): MountedZuqKeys | null => {
    const resource = own.get(id)
    if (resource !== undefined) {
      return { resource, resourcePackage: pkg, keyValues: resolveMountedZuqKeyValues(resource, pkg, catalog, own) }
    }
    const found = bound.resolveDependencyMasterDataResourceId(id)
    if (found.kind !== 'masterData') return null
    const resourcePackage = found.pkg.structure
    const keyValues = resolveMountedZuqKeyValues(found.resource, resourcePackage, catalog)
    return { resource: found.resource, resourcePackage, keyValues }
  }
  return (id) => cachedCompute(keysById, id, () => resolve(id)) ?? undefined
}

/** Gives the fixed values of mounted resources' keys. */
export type MountedResourceAccessor = {
  readonly getStaticKeyValue: (id: MasterDataResourceId, keyName: string) => StaticValue | undefined
}

export function createPackageMountedResourceAccessor(
  scope: Parameters<typeof createPackageMountedZuqKeyResolver>[0],
): MountedResourceAccessor {
  const keysOf = createPackageMountedZuqKeyResolver(scope)
  return {
    getStaticKeyValue(id, keyName) {
      const keyValues = keysOf(id)?.keyValues
      const values: ReadonlyMap<string, StaticValue> | undefined =
        keyValues?.kind === 'resolved' ? keyValues.values : undefined
      return values?.get(keyName)
    },
  }
}
