import {
  classifyActionResourceCandidates,
  resolveResourceKeyParameterNames,
} from '#core/catalog/actions/action-resources.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { bindPackage } from '#core/model/project/project-package.ts'
import { ExternalResourceRef, ResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { fixedKeysOf } from '#core/transforms/requests/output-resource-keys.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { type StaticObject, StaticValue } from '#core/values/json/static-value.ts'
import { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

/** A resource from which a request can take fields. */
export type RequestResource = {
  readonly key: string
  readonly packageId: PackageId
  readonly resource: MasterDataResource
  /** Its keys and those of its parents, as far as they are the same for all rows. */
  readonly fields: StaticObject
  /** Keys of all resources for which it stands, its own among them. */
  readonly standsFor: ReadonlySet<string>
}

/** Whether a reference of the package names it, or one that would fill in the same. */
export const isNamedBy = (ref: ResourceRef, { standsFor }: RequestResource, ownPackageId: PackageId): boolean =>
  standsFor.has(
    ExternalResourceRef.keyOf(ref.kind === 'external' ? ref : ExternalResourceRef.fromTarget(ownPackageId, ref)),
  )

type ResourceRequest = {
  readonly project: Project
  /** That is edited. */
  readonly pkg: Package
  readonly catalog: Catalog
  readonly actionName: string
}

/**
 * The resources of the package and of those it depends on, first those that fill in most fields. One stands for all that
 * would fill in the same.
 */
export function requestResourcesOf(request: ResourceRequest): readonly RequestResource[] {
  const { project, pkg: editedPkg, catalog } = request
  const actionName = UnverifiedKvxActionName(request.actionName)
  const entry = catalog.getTransactionActionEntry(actionName)
  if (entry === undefined) return []
  const { serviceName: service } = entry.service
  const found = new Map<string, RequestResource & { readonly standsFor: Set<string> }>()
  for (const pkg of project.dependencyGraph.getDependencyClosurePackages(editedPkg)) {
    const resources = pkg.masterDataResources.toArray().filter(({ location }) => location.service === service)
    const models = resources.map(({ location }) => location.modelName)
    const fits = classifyActionResourceCandidates({ catalog, service, actionModel: entry.action.model }, models)
    const bound = bindPackage(project, pkg)
    for (const resource of resources) {
      if (fits.get(resource.location.modelName) === 'mismatch') continue
      const values = fixedKeysOf(ResourceRef.local('masterData', resource.id), { bound, catalog })
      const names = resolveResourceKeyParameterNames({ catalog, actionName, ...resource.location }) ?? []
      const fields = Object.fromEntries(
        names.flatMap((name) => {
          const value = values.get(name)
          return StaticValue.isEmptyForRequiredCheck(value) || value === undefined ? [] : [[name, value]]
        }),
      )
      const text = JSON.stringify(fields)
      if (text === '{}') continue
      const key = ExternalResourceRef.masterDataKey(pkg.id, resource.id)
      entryOf(found, text, () => ({
        key,
        packageId: pkg.id,
        resource,
        fields,
        standsFor: new Set<string>(),
      })).standsFor.add(key)
    }
  }
  return [...found.values()].sort((a, b) => countOf(b) - countOf(a))
}

/** The one that fills in most fields; nothing when several do. */
export function onlyFullestOf(resources: readonly RequestResource[]): RequestResource | undefined {
  const most = Math.max(0, ...resources.map(countOf))
  const [only, ...others] = resources.filter((resource) => countOf(resource) === most)
  return others.length === 0 ? only : undefined
}

const countOf = ({ fields }: RequestResource): number => Object.keys(fields).length

/** The resource from which the request has most of its fields. */
export function resourceOfRequest(
  resources: readonly RequestResource[],
  request: StaticObject,
): RequestResource | undefined {
  return resources
    .filter(({ fields }) => Object.entries(fields).every(([name, value]) => StaticValue.equals(request[name], value)))
    .reduce<RequestResource | undefined>(
      (best, each) => (best && countOf(best) >= countOf(each) ? best : each),
      undefined,
    )
}
