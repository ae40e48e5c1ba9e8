import type { Catalog } from '#core/catalog/catalog.ts'
import type { ActionTransformDirectOutput } from '#core/model/action-transforms/transform-output.ts'
import type { MountedRow } from '#core/model/instances/mounted-row.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { bindPackage } from '#core/model/project/project-package.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { resolveOwnAndParentKeyValues } from '#core/rows/binding-analysis/zuq-keys/zuq-key-values.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import {
  type BindingValueReader,
  type ResourceKeyContext,
  resolveMountedResourceProperty,
  resolveTargetResourceAndPackage,
} from './mounted-resource-property.ts'

/** Keys of resources by the request field that takes them. */
export type ResourceKeyValues = ReadonlyMap<string, StaticValue>

const NO_KEYS: ResourceKeyValues = new Map()

/** The keys of a resource under the names by which actions take them. */
function resolveResourceRefKeyParameterValues(
  resourceRef: ResourceRef,
  { bound, catalog, resolveBindingValue }: ResourceKeyContext,
): ResourceKeyValues {
  const target = resolveTargetResourceAndPackage(resourceRef, bound)
  const targetModel = target && catalog.getModelFor(target.resource.location)
  if (target === undefined || targetModel === undefined) return NO_KEYS
  const { resource: targetResource, pkg: targetPackage } = target
  const values = resolveOwnAndParentKeyValues<StaticValue>({
    targetModel,
    targetResource,
    targetPackage,
    catalog,
    resolveBindingValue,
  })
  return new Map(Array.from(values, ([name, value]) => [KvxActionParameterName.fromKvxPropertyName(name), value]))
}

/** Those that are the same for all rows. */
export const fixedKeysOf = (
  resourceRef: ResourceRef,
  { bound, catalog }: Pick<ResourceKeyContext, 'bound' | 'catalog'>,
): ResourceKeyValues =>
  resolveResourceRefKeyParameterValues(resourceRef, {
    bound,
    catalog,
    resolveBindingValue: (binding) => (binding.kind === 'static' ? binding.value : undefined),
  })

type OutputKeys = Pick<ActionTransformDirectOutput, 'resourceRef' | 'parameterMappings'>

/** What fills the mappings of an output that name resources. */
export function resolveOutputResourceKeys(
  { resourceRef, parameterMappings }: OutputKeys,
  context: ResourceKeyContext,
): ResourceKeyValues {
  const values = new Map(resourceRef && resolveResourceRefKeyParameterValues(resourceRef, context))
  for (const mapping of parameterMappings) {
    if (mapping.kind !== 'mountedResourceProperty') continue
    const value = resolveMountedResourceProperty(mapping, context)
    const meansOwnResource =
      mapping.keyPropertyName === undefined &&
      resourceRef !== undefined &&
      ResourceRef.equals(mapping.resourceRef, resourceRef)
    if (value !== undefined) values.set(mapping.parameterName, value)
    else if (!meansOwnResource) values.delete(mapping.parameterName)
  }
  return values
}

/** Gives the keys that an output takes for a row of a resource. */
export type ResourceKeyResolver = (
  output: OutputKeys,
  resource: MasterDataResource,
  row: Pick<MountedRow, 'getValue'>,
) => ResourceKeyValues

/**
 * Keys that are read from rows are known for the resource of the row alone. `pkg` is the package whose transforms are
 * resolved, the owner that of the resource.
 */
export function createResourceKeyResolver({
  pkg,
  project,
  catalog,
  owningPackageId = pkg.id,
}: {
  readonly pkg: Package
  readonly project: Project
  readonly catalog: Catalog
  readonly owningPackageId?: PackageId
}): ResourceKeyResolver {
  const bound = bindPackage(project, pkg)
  const owner = project.getPackage(owningPackageId)
  return (output, resource, row) => {
    const mount = owner?.masterDataResources.resolveEffectiveMountPath(resource)
    const resolveBindingValue: BindingValueReader = (binding, target, packageId) => {
      if (binding.kind === 'static') return binding.value
      if (binding.kind !== 'domainProperty' || packageId !== owningPackageId || target.id !== resource.id) {
        return undefined
      }
      const { scopes, terminal } = binding.source
      const isOwnRow = scopes.length === 0 && terminal.kind === 'direct' && mount !== undefined
      return isOwnRow && MountPath.equals(terminal.mountPath, mount) ? row.getValue(terminal.propertyId) : undefined
    }
    return resolveOutputResourceKeys(output, { bound, catalog, resolveBindingValue })
  }
}
