import type { Catalog } from '#core/catalog/catalog.ts'
import { completedMasterDataBuild, masterDataRootBuild } from '#core/deploy/master-data/master-data-root-build.ts'
import { NamespaceDeployProperties } from '#core/deploy/master-data/namespaces/namespace-deployment.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { parseJson } from '#core/values/json/parse-json.ts'
import { type KvxServiceName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'

/** A request that the backend runs for players, such as to give them an item. */
type DeployedAction = {
  readonly service: KvxServiceName
  readonly request: Readonly<Record<string, unknown>>
}

/** All that stand in the master data that the project sends; none of a namespace that cannot be built. */
export const deployedActions = (project: Project, catalog: Catalog): readonly DeployedAction[] =>
  Array.from(project).flatMap((pkg) =>
    pkg.masterDataResources
      .toArray()
      .filter(({ parent }) => parent.kind === 'root')
      .flatMap((root) => builtActions(sentMasterData(project, pkg, root, catalog), catalog)),
  )

function sentMasterData(project: Project, pkg: Package, root: MasterDataResource, catalog: Catalog): unknown {
  const deployment = NamespaceDeployProperties.forPackageRoot({ ...requirePackage(project, pkg.id), catalog }, root)
  const isSent =
    deployment.kind === 'success' &&
    deployment.value.kind === 'namespaceCreated' &&
    deployment.value.masterData === 'sent'
  const build = isSent ? masterDataRootBuild({ project, catalog, pkg, rootResourceId: root.id }) : undefined
  const completed = build?.kind === 'success' ? completedMasterDataBuild(build.value) : undefined
  return completed?.kind === 'success' ? completed.value.result.json : undefined
}

/** Requests hold others, as texts. */
function builtActions(json: unknown, catalog: Catalog): readonly DeployedAction[] {
  if (Array.isArray(json)) return json.flatMap((one) => builtActions(one, catalog))
  if (!isPlainObject(json)) return []
  const { action, request: text } = json
  if (typeof action !== 'string' || typeof text !== 'string') {
    return Object.values(json).flatMap((one) => builtActions(one, catalog))
  }
  const request = parseJson(text)
  if (!isPlainObject(request)) return []
  const service = catalog.getTransactionActionEntry(UnverifiedKvxActionName(action))?.service.serviceName
  return [...(service ? [{ service, request }] : []), ...builtActions(request, catalog)]
}
