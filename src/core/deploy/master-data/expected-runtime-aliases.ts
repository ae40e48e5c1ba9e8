import type { Catalog } from '#core/catalog/catalog.ts'
import type { CapturedResourceScope } from '#core/deploy/reads/source-reads/root-scope.ts'
import { resourceScopedDeployRows } from '#core/deploy/rows/resource-deploy-rows.ts'
import type { BuiltRowTrace, CapturedRowScope } from '#core/deploy/rows/runtime-aliases/built-row-trace.ts'
import {
  deriveExpectedRuntimeAliases,
  type ExpectedRuntimeAliases,
} from '#core/deploy/rows/runtime-aliases/runtime-aliases.ts'
import {
  type BoundMasterDataResource,
  bindMasterDataResource,
  bindUserDataResource,
} from '#core/model/bound-resources/bound-resources.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { capturedKeyValue } from '#core/rows/binding-analysis/resource-key-bindings.ts'
import { cachedCompute, cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import { masterDataRootBuild, type TracedRootBuild } from './master-data-root-build.ts'
import type { MasterDataRowTrace } from './row-trace.ts'

const UNAVAILABLE: ExpectedRuntimeAliases = { kind: 'unavailable' }

/** How the game will find the rows of a resource; data of players is found by the rows that it belongs to. */
export function expectedRuntimeAliases(
  project: Project,
  catalog: Catalog,
  resource: ExternalResourceRef,
): ExpectedRuntimeAliases {
  const built = buildAround(project, catalog, resource)
  if (built === undefined) return UNAVAILABLE
  const { master, build } = built
  return cachedComputeTwoLevel(aliasesOfBuilds, build, ExternalResourceRef.keyOf(resource), () => {
    const source = resourceScopedDeployRows(project, master)
    return source.kind === 'unavailable'
      ? UNAVAILABLE
      : deriveExpectedRuntimeAliases({ source, trace: builtRowTrace(build.trace, catalog), catalog, resource })
  })
}

/** All rows of the namespace in which the resource stands, with the keys by which the game finds them. */
export const deployedRowTrace = (
  project: Project,
  catalog: Catalog,
  resource: ExternalResourceRef,
): BuiltRowTrace | undefined => {
  const build = buildAround(project, catalog, resource)?.build
  return build && cachedCompute(tracesOfBuilds, build, ({ trace }) => builtRowTrace(trace, catalog))
}

const tracesOfBuilds = new WeakMap<TracedRootBuild, BuiltRowTrace>()

/** The master data in which a resource stands. To build it is the longer part of both answers above. */
export function buildAround(project: Project, catalog: Catalog, resource: ExternalResourceRef) {
  const pkg = project.getPackage(resource.sourcePackageId)
  const master = pkg && masterOf(resource, pkg.structure)
  const root = master?.ancestors.end.kind === 'root' ? (master.ancestors.ancestors.at(-1) ?? master) : undefined
  if (pkg === undefined || master === undefined || root === undefined) return undefined
  if (catalog.getService(root.location.service)?.masterData === undefined) return undefined
  const build = masterDataRootBuild({ project, catalog, pkg, rootResourceId: root.id })
  return build.kind === 'failure' || build.value.kind === 'refused' ? undefined : { master, build: build.value }
}

/** They follow from what was built, which is the same as long as none of its rows changes. */
const aliasesOfBuilds = new WeakMap<TracedRootBuild, Map<string, ExpectedRuntimeAliases>>()

/** Whether references can name a row by another id than that under which it is sent. Asks for no master data. */
export function hasAliasIds(project: Project, resource: ExternalResourceRef): boolean {
  const pkg = project.getPackage(resource.sourcePackageId)
  const master = pkg && masterOf(resource, pkg.structure)
  const source = master && resourceScopedDeployRows(project, master)
  return source?.kind === 'available' && source.source.rows.some(({ aliasIds }) => aliasIds.length > 0)
}

function masterOf(resource: ExternalResourceRef, pkg: PackageStructure): BoundMasterDataResource | undefined {
  if (resource.resourceKind === 'masterData') {
    const master = pkg.masterDataResources.get(resource.resourceId)
    return master && bindMasterDataResource(pkg, master)
  }
  const userData = pkg.userDataResources.get(resource.resourceId)
  return userData && bindUserDataResource(pkg, userData).ownLinkedMaster
}

/** The rows with the keys by which the game finds them. */
const builtRowTrace = ({ rows, root }: MasterDataRowTrace, catalog: Catalog): BuiltRowTrace => ({
  rows: rows.map(({ scope, ancestors }) => ({
    scope: rowScopeOf(scope, catalog),
    ancestors: ancestors.map((ancestor) => rowScopeOf(ancestor, catalog)),
  })),
  rootMissing: root === undefined,
})

function rowScopeOf(
  { resourceRef, location, keys, origin }: CapturedResourceScope,
  catalog: Catalog,
): CapturedRowScope {
  const model = catalog.getModelFor(location)
  return {
    resourceRef,
    serviceName: location.service,
    modelName: location.modelName,
    keys:
      model === undefined
        ? { kind: 'unavailable' }
        : {
            kind: 'values',
            values: model.keys.map((key) => ({ ...key, value: capturedKeyValue(keys.get(key.externalName)) })),
          },
    origin,
  }
}
