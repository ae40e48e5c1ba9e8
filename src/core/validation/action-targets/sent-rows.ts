import type { Catalog } from '#core/catalog/catalog.ts'
import { masterDataRootBuild, type TracedRootBuild } from '#core/deploy/master-data/master-data-root-build.ts'
import { NamespaceDeployProperties } from '#core/deploy/master-data/namespaces/namespace-deployment.ts'
import { NAME_FIELD } from '#core/deploy/master-data/namespaces/namespace-properties.ts'
import type { TracedRow } from '#core/deploy/master-data/row-trace.ts'
import { builtKeys, type CapturedResourceScope } from '#core/deploy/reads/source-reads/root-scope.ts'
import { rowsReachedByMasterData } from '#core/deploy/rows/mapping/reached-rows.ts'
import type { DeployedPackage } from '#core/deploy/template/template-build-context.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { type KeyReader, keyText } from './entries.ts'

/** Something that the project deploys, with the actions in it. A namespace has none. */
export type SentRow = Pick<TracedRow, 'scope' | 'ancestors' | 'invocations'> & { readonly json?: TracedRow['json'] }

export type SentNamespace =
  /** It is not deployed as it is, so that none of its rows are known. */
  | { readonly kind: 'notDeployed' }
  | {
      readonly kind: 'deployed'
      readonly rows: readonly SentRow[]
      /** Absent for a namespace without master data. */
      readonly build?: TracedRootBuild
    }

const sentNamespaces = new WeakChainCache<SentNamespace>()

/** What a deployment makes of a resource without a parent. The same object until anything changes that it follows from. */
export function sentNamespaceOf(root: MasterDataResource, { catalog, ...deployed }: DeployedPackage): SentNamespace {
  const bound = requirePackageRevision(deployed.project, deployed.pkg)
  const { project, pkg } = bound
  const inputs = [project.structure, catalog, root, rowsReachedByMasterData(bound)]
  return cachedComputeWeakChain(sentNamespaces, inputs, pkg.id, () => judgedNamespace(root, { project, pkg, catalog }))
}

function judgedNamespace(root: MasterDataResource, built: DeployedPackage): SentNamespace {
  const judged = NamespaceDeployProperties.forPackageRoot(built, root)
  if (judged.kind === 'failure') return { kind: 'notDeployed' }
  const { value: deployment } = judged
  // A service that the catalog lacks is none of the backend's, so that nobody misses it here.
  if (deployment.kind === 'serviceNotDeployable' && deployment.reason === 'noServiceCatalog') {
    return { kind: 'deployed', rows: [] }
  }
  if (deployment.kind !== 'namespaceCreated') return { kind: 'notDeployed' }
  const namespace = (scope: CapturedResourceScope): SentRow => ({ scope, ancestors: [], invocations: [] })
  const { nameValue, masterData } = deployment
  if (masterData !== 'sent') {
    return { kind: 'deployed', rows: [namespace(namespaceScope(root, nameValue, built))] }
  }
  const build = masterDataRootBuild({ ...built, rootResourceId: root.id })
  if (build.kind === 'failure' || build.value.kind === 'refused') return { kind: 'notDeployed' }
  const { trace } = build.value
  return {
    kind: 'deployed',
    rows: [namespace(trace.root ?? namespaceScope(root, nameValue, built)), ...trace.rows],
    build: build.value,
  }
}

const namespaceScope = (
  { id: resourceId, location }: MasterDataResource,
  name: string,
  { pkg, catalog }: { readonly pkg: DeployedPackage['pkg']; readonly catalog: Catalog },
): CapturedResourceScope => ({
  resourceRef: ExternalResourceRef.masterDataKey(pkg.id, resourceId),
  resourceId,
  location,
  keys: builtKeys(catalog.getModelFor(location), (field) => (field === NAME_FIELD ? name : undefined)),
  origin: { kind: 'rootUntraversed' },
})

/** The keys of the row and of all that hold it; the nearest one counts. One that has no key is known by its name. */
export function keysOfSentRow({ scope, ancestors, json }: Pick<SentRow, 'scope' | 'ancestors' | 'json'>): KeyReader {
  const scopes = [scope, ...ancestors.toReversed()]
  return (name) => {
    if (name === NAME_FIELD && scope.keys.size === 0) return keyText(json?.[NAME_FIELD])
    for (const { keys } of scopes) {
      const texts: ReadonlyMap<string, Parameters<typeof keyText>[0]> = keys
      const text = keyText(texts.get(name))
      if (text !== undefined) return text
    }
    return undefined
  }
}
