import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import { MasterDataRowSelection } from '#core/model/resources/master-data/row-selection.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { inspectBindingSourceProperty } from '#core/rows/binding-analysis/sources/source-inspection.ts'
import { checkBindingSourceProvider } from '#core/rows/binding-analysis/sources/source-scopes.ts'
import { collectZuqFieldMountIncompatibilities } from '#core/rows/binding-analysis/zuq-keys/zuq-field-mounts.ts'
import { listedParentsOf } from '#core/rows/row-scopes/listed-parents.ts'
import { resolveMasterDataRowScope } from '#core/rows/row-scopes/matched-row-scope.ts'
import type { ResourceDiagnostic } from '#core/transforms/binding-checks/binding-warnings.ts'
import {
  type ActionPropertyInfo,
  collectActionPropertyInfos,
  filterActionPropertyInfosByModel,
} from '#core/transforms/binding-checks/documents/action-property-infos.ts'
import {
  type ModelFieldsFailure,
  resolveResourceModelFields,
} from '#core/transforms/binding-checks/documents/resource-model-fields.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { findArrayElementLocationMismatch } from './array-elements.ts'
import { rememberedFact, resourceMountOccurrence, resourceReferenceFact } from './resource-facts.ts'
import { sourceSites } from './scoped-sources.ts'
import { directMountOf, storedMasterModelBindingMount } from './stored-binding-mounts.ts'

/** What is wrong with a resource as a whole, before its bindings are judged one by one. */
export const masterDataResourceDiagnostics = rememberedFact(
  ({ catalog, resource, bound }): readonly ResourceDiagnostic[] => {
    const { location, resourceLinks } = resource
    const question = { catalog, resource, pkg: bound.pkg, project: bound.project }
    const model = catalog.getModelFor(location)
    const { resourceRef, zuqMounts } = resourceLinks
    const isRefBroken = resourceReferenceFact(question).cause?.kind === 'resourceRefUnresolved'
    const fields = resolveResourceModelFields(resource, catalog)
    const rowScope = resolveMasterDataRowScope({
      resource,
      bound,
      rowScope: MasterDataRowSelection.scopeOf(resource.rowSelection),
    })
    const listedParents = listedParentsOf(bound, catalog, resource)
    const found: readonly (ResourceDiagnostic | undefined)[] = [
      resourceMountOccurrence(question)?.diagnostic,
      isRefBroken && resourceRef !== undefined
        ? { code: 'resourceRefUnresolved', resourceRefKey: ResourceRef.toKey(resourceRef) }
        : undefined,
      fields.kind === 'failure' ? schemaDiagnostic(fields.error) : undefined,
      findArrayElementLocationMismatch(catalog, bound.pkg.masterDataResources, resource),
      model === undefined ? { code: 'actionPropertyModelUnresolved', ...location } : undefined,
      ...collectZuqFieldMountIncompatibilities({ location, zuqFieldMounts: zuqMounts }, catalog, bound).map(
        (mount) => ({ code: 'zuqFieldMountIncompatible' as const, ...mount }),
      ),
      rowScope.kind === 'failure' ? { code: 'rowScopeUnresolvable', issue: rowScope.error } : undefined,
      listedParents && { code: 'listedParents', ...listedParents },
      ...collectSourcePathDiagnostics(resource, bound),
    ]
    return found.filter((diagnostic) => diagnostic !== undefined)
  },
)

const schemaDiagnostic = (failure: ModelFieldsFailure): ResourceDiagnostic =>
  failure.kind === 'modelSchemaUnresolved'
    ? { code: 'actionSchemaUnavailable', reason: failure.kind, model: failure.model }
    : { code: 'actionSchemaUnavailable', reason: failure.kind, actionName: failure.actionName }

const infosOfMounts = new WeakChainCache<readonly ActionPropertyInfo[]>()

/**
 * Those of the type whose rows are read, as far as the model has fields for them. None for rows of another package: only
 * the package of a type decides which actions its rows perform.
 */
export function resolveActionPropertyInfos(
  mountPath: MountPath | undefined,
  bound: ProjectPackage,
  model: ModelCatalog | undefined,
): readonly ActionPropertyInfo[] {
  if (mountPath === undefined || MountPath.typeRoute(mountPath).kind !== 'local') return []
  const { structure } = bound.project
  return cachedComputeWeakChain(infosOfMounts, [structure, mountPath, model ?? structure], bound.pkg.id, () => {
    const site = bound.resolveMountPathToSite(mountPath)
    if (site === undefined) return []
    return filterActionPropertyInfosByModel(
      collectActionPropertyInfos(mountedSiteEffectiveProperties(site).ordered),
      model,
    )
  })
}

/** Sources that lead nowhere, but for those whose parent has a warning of its own. */
const collectSourcePathDiagnostics = (
  resource: MasterDataResource,
  bound: ProjectPackage,
): readonly ResourceDiagnostic[] =>
  sourceSites(resource).flatMap(({ scope, binding, source, bindingName }): ResourceDiagnostic[] => {
    if (binding === undefined) return []
    const inspection = inspectBindingSourceProperty({ source, resource, bound })
    if (inspection.kind === 'success') return []
    if (checkBindingSourceProvider(source, bound.pkg.masterDataResources)) return []
    const { issue } = inspection.error
    const hasProvenance = scope.kind === 'modelBindings' && issue.kind === 'mountPathUnresolvable'
    return [
      {
        code: 'bindingSourceUnresolvable',
        parameterName: bindingName,
        issue,
        ...(scope.kind === 'actionProperty' ? { actionProperty: scope.propertyName } : {}),
        ...(hasProvenance ? mountProvenance(resource, binding, bound) : {}),
      },
    ]
  })

/** A stored binding is named by its mount, for which the package has a finding already. */
function mountProvenance(resource: MasterDataResource, binding: RuntimeValueBinding, bound: ProjectPackage) {
  const authoredMount = storedMasterModelBindingMount({ resourceId: resource.id, binding, bound })
  if (authoredMount !== undefined) return { authoredMount }
  const direct = directMountOf(binding)
  return direct && { modelSourceKey: direct.sourceKey }
}
