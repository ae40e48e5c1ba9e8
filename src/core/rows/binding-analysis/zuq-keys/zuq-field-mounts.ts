import type { Catalog } from '#core/catalog/catalog.ts'
import type { CatalogModelLocation } from '#core/catalog/catalog-reading.ts'
import type { ModelCatalog, ModelProperty } from '#core/catalog/models/model-catalog.ts'
import { ZuqKeyPath } from '#core/catalog/values/auto-resolvable-zuq-keys.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { ExternalResourceRef, ResourceRef } from '#core/model/references/resource-ref.ts'
import { presentZuqMountName, type ZuqMountLink } from '#core/model/resources/master-data/zuq-mount-link.ts'
import type { KvxModelName } from '#core/values/names/catalog-names.ts'
import { type MountedResourceAccessor, readMountedZuqKeyValue } from './zuq-key-values.ts'

/** The value that a mount gives to one key of its field. */
type ResolvedZuqFieldMountEntry = {
  readonly parameterName: string
  readonly zuqKeyName: string
  readonly keyPath: ZuqKeyPath
  readonly value: string
}

/** For the mounts of one field, or of all. */
export const collectResolvedZuqFieldMountEntries = (
  mounts: readonly ZuqMountLink[],
  accessor: MountedResourceAccessor,
  fieldName?: string,
): readonly ResolvedZuqFieldMountEntry[] =>
  mounts.flatMap(({ parameterName, mountedResourceId, keyMappings }) => {
    const isAsked = fieldName === undefined || parameterName === fieldName
    if (presentZuqMountName(parameterName) === undefined || !isAsked || mountedResourceId === undefined) return []
    return keyMappings.flatMap(({ zuqKeyName, sourceKeyName }) => {
      const keyPath = ZuqKeyPath.fromParts(parameterName, zuqKeyName)
      if (keyPath === undefined || presentZuqMountName(sourceKeyName) === undefined) return []
      const value = readMountedZuqKeyValue(accessor.getStaticKeyValue(mountedResourceId, sourceKeyName))
      return value === undefined ? [] : [{ parameterName, zuqKeyName, keyPath, value }]
    })
  })

/** The keys that get their values from mounts, whatever is bound to them. */
export const autoFixedZuqKeyPaths = (
  mounts: readonly ZuqMountLink[],
  accessor: MountedResourceAccessor,
): ReadonlySet<ZuqKeyPath> =>
  new Set(collectResolvedZuqFieldMountEntries(mounts, accessor).map(({ keyPath }) => keyPath))

/** Why a mount does not fit the model of its resource. */
export type ZuqFieldMountHostParameterIssue =
  | { readonly code: 'parameterNotInModel'; readonly modelName: KvxModelName }
  | { readonly code: 'parameterWithoutZuqFormat' }
  | { readonly code: 'unknownZuqKeyName'; readonly zuqKeyName: string }

export function collectZuqFieldMountHostParameterIssues(
  { parameterName, keyMappings }: Pick<ZuqMountLink, 'parameterName' | 'keyMappings'>,
  model: ModelCatalog,
): readonly ZuqFieldMountHostParameterIssue[] {
  const property = model.getProperty(parameterName)
  if (property === undefined) return [{ code: 'parameterNotInModel', modelName: model.name }]
  const { zuqFormat } = property
  if (zuqFormat === undefined) return [{ code: 'parameterWithoutZuqFormat' }]
  return keyMappings
    .filter(({ zuqKeyName }) => !zuqFormat.keys.some(({ name }) => name === zuqKeyName))
    .map(({ zuqKeyName }) => ({ code: 'unknownZuqKeyName', zuqKeyName }))
}

/** The field names resources of another model than the mounted one. */
type ZuqFieldMountIncompatibility = {
  readonly zuqPropertyName: string
  readonly mountedResourceRefKey: string
}

export function collectZuqFieldMountIncompatibilities(
  {
    location,
    zuqFieldMounts,
  }: { readonly location: KvxResourceLocation; readonly zuqFieldMounts: readonly ZuqMountLink[] },
  catalog: Catalog,
  bound: ProjectPackage,
): readonly ZuqFieldMountIncompatibility[] {
  const model = catalog.getModelFor(location)
  if (model === undefined) return []
  return zuqFieldMounts.flatMap(({ parameterName: zuqPropertyName, mountedResourceId }) => {
    const property = model.getProperty(zuqPropertyName)
    const target = property && zuqMountTargetOf(property)
    const mounted = mountedResourceId && bound.resolveMasterDataResourceId(mountedResourceId)
    if (target === undefined || mounted?.kind !== 'masterData') return []
    const { resource, pkg } = mounted
    const mountedModel = catalog.getModelFor(resource.location)
    if (mountedModel === undefined || isZuqMountCompatible(catalog, mountedModel, target)) return []
    const mountedResourceRefKey =
      pkg === bound.pkg
        ? ResourceRef.toKey(ResourceRef.local('masterData', resource.id))
        : ExternalResourceRef.masterDataKey(pkg.id, resource.id)
    return [{ zuqPropertyName, mountedResourceRefKey }]
  })
}

/** The model whose resources the field names. */
function zuqMountTargetOf({ parsedType: { depth, terminal } }: ModelProperty): CatalogModelLocation | undefined {
  if (depth > 0 || terminal.kind !== 'zuqRef') return undefined
  return { service: terminal.service, modelName: terminal.model }
}

/** A model above the named one fits too: it gives the outer keys, and the named one may be no master data. */
export function isZuqMountCompatible(catalog: Catalog, mounted: ModelCatalog, target: CatalogModelLocation): boolean {
  if (mounted.serviceName !== target.service) return false
  const named = catalog.getModelFor(target)
  // What lies above a model that the catalog does not describe is unknown.
  if (named === undefined || named === mounted) return true
  return catalog.getModelAncestry(named).ancestors.includes(mounted)
}
