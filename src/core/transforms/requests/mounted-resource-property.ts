import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ModelKey } from '#core/catalog/models/model-key-chain.ts'
import type { MountedResourcePropertyMapping } from '#core/model/action-transforms/output-mapping.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { bindUserDataResource } from '#core/model/bound-resources/bound-resources.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { ResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** A master data resource with the package that holds it. */
export type TargetResource = { readonly resource: MasterDataResource; readonly pkg: PackageStructure }

/** The value that a binding of a key has, as far as the caller can tell. */
export type BindingValueReader = (
  binding: RuntimeValueBinding,
  resource: MasterDataResource,
  packageId: PackageId,
) => StaticValue | undefined

/** How keys of resources are read for a package. */
export type ResourceKeyContext = {
  readonly bound: ProjectPackage
  readonly catalog: Catalog
  readonly resolveBindingValue: BindingValueReader
}

/** The resource whose keys a reference means. Data of a player has those of the master data that it belongs to. */
export function resolveTargetResourceAndPackage(ref: ResourceRef, bound: ProjectPackage): TargetResource | undefined {
  const target = bound.resolveResourceRef(ref)
  if (target === undefined) return undefined
  const pkg = target.pkg.structure
  if (target.kind === 'masterData') return { resource: target.resource, pkg }
  const master = bindUserDataResource(pkg, target.resource).ownLinkedMaster
  return master && { resource: master.resource, pkg }
}

/** Why a mapping names no key of the resource's model. */
export type MountedKeyIssue =
  | { readonly kind: 'noOwnKey' | 'keyPropertyRequired' }
  | { readonly kind: 'unknownKey'; readonly keyPropertyName: KvxPropertyName }

/** The model's own key of that external name; without a name, its only one. */
export function resolveMountedKey(
  { keys }: Pick<ModelCatalog, 'keys'>,
  keyPropertyName: KvxPropertyName | undefined,
): Result<ModelKey, MountedKeyIssue> {
  const [first, ...others] = keys
  if (first === undefined) return Result.failure({ kind: 'noOwnKey' })
  if (keyPropertyName === undefined) {
    return others.length === 0 ? Result.success(first) : Result.failure({ kind: 'keyPropertyRequired' })
  }
  const key = keys.find(({ externalName }) => externalName === keyPropertyName)
  return key === undefined ? Result.failure({ kind: 'unknownKey', keyPropertyName }) : Result.success(key)
}

/** The key that a mapping sends; nothing when the reader cannot tell it. */
export function resolveMountedResourceProperty(
  { resourceRef, keyPropertyName }: Pick<MountedResourcePropertyMapping, 'resourceRef' | 'keyPropertyName'>,
  { bound, catalog, resolveBindingValue }: ResourceKeyContext,
): StaticValue | undefined {
  const target = resolveTargetResourceAndPackage(resourceRef, bound)
  const model = target && catalog.getModelFor(target.resource.location)
  const key = model && Result.valueOrUndefined(resolveMountedKey(model, keyPropertyName))
  const binding = key && target?.resource.declaredBindings.getPreferredByParameterName(key.fieldName)
  return target && binding && resolveBindingValue(binding, target.resource, target.pkg.id)
}
