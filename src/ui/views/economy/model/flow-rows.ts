import type { Catalog } from '#core/catalog/catalog.ts'
import { masterDataRootBuild } from '#core/deploy/build/master-data-root-build.ts'
import { NamespaceDeployProperties } from '#core/deploy/build/namespaces/namespace-deployment.ts'
import { NAME_FIELD } from '#core/deploy/build/namespaces/namespace-properties.ts'
import type { TracedRow } from '#core/deploy/build/row-trace.ts'
import { builtKeys, type CapturedResourceScope } from '#core/deploy/reads/source-reads/root-scope.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { FlowProblem } from './flow-graph.ts'

/** Something that the project deploys, with the actions in it. A namespace has none. */
export type FlowRow = Pick<TracedRow, 'scope' | 'ancestors' | 'invocations'> & {
  readonly packageId: PackageId
  readonly json?: TracedRow['json']
}

export type CollectedRows = { readonly rows: readonly FlowRow[]; readonly problems: readonly FlowProblem[] }

/** Yields after each namespace, whose build may take a while the first time. */
export function* collectProjectFlowRows(project: Project, catalog: Catalog): Generator<unknown, CollectedRows> {
  const collected: CollectedRows[] = []
  for (const pkg of project) {
    for (const root of pkg.masterDataResources.toArray()) {
      if (root.parent.kind !== 'root') continue
      collected.push(collectNamespaceRootFlowRows(root, { project, catalog, pkg }))
      yield
    }
  }
  return {
    rows: collected.flatMap(({ rows }) => rows),
    problems: collected.flatMap(({ problems }) => problems),
  }
}

type OfPackage = { readonly project: Project; readonly catalog: Catalog; readonly pkg: Package }

const NOTHING: CollectedRows = { rows: [], problems: [] }

function collectNamespaceRootFlowRows(root: MasterDataResource, built: OfPackage): CollectedRows {
  const { pkg } = built
  const about = { packageId: pkg.id, resourceId: root.id, rows: [] }
  const notDeployed: CollectedRows = { rows: [], problems: [{ ...about, kind: 'notDeployed' }] }
  const judged = NamespaceDeployProperties.forPackageRoot(built, root)
  if (judged.kind === 'failure') return notDeployed
  const { value: deployment } = judged
  // A service that the catalog lacks is none of the backend's, so that nobody misses it here.
  if (deployment.kind === 'serviceNotDeployable' && deployment.reason === 'noServiceCatalog') return NOTHING
  if (deployment.kind !== 'namespaceCreated') return notDeployed

  const namespace = (scope: CapturedResourceScope): FlowRow => ({
    packageId: pkg.id,
    scope,
    ancestors: [],
    invocations: [],
  })
  const { nameValue, masterData } = deployment
  if (masterData !== 'sent') return { rows: [namespace(namespaceScope(root, nameValue, built))], problems: [] }
  const build = masterDataRootBuild({ ...built, rootResourceId: root.id })
  if (build.kind === 'failure' || build.value.kind === 'refused') return notDeployed
  const { trace } = build.value
  const leftOut = Map.groupBy(
    trace.unplaced.filter(({ reason }) => reason.kind !== 'noAction'),
    ({ resourceRef }) => resourceRef,
  )
  return {
    rows: [
      namespace(trace.root ?? namespaceScope(root, nameValue, built)),
      ...trace.rows.map((row) => ({ packageId: pkg.id, ...row })),
    ],
    problems: pkg.masterDataResources.toArray().flatMap(({ id }) => {
      const count = leftOut.get(ExternalResourceRef.masterDataKey(pkg.id, id))?.length ?? 0
      return count === 0 ? [] : [{ ...about, resourceId: id, kind: 'rowsLeftOut' as const, count }]
    }),
  }
}

const namespaceScope = (
  { id: resourceId, location }: MasterDataResource,
  name: string,
  { pkg, catalog }: OfPackage,
): CapturedResourceScope => ({
  resourceRef: ExternalResourceRef.masterDataKey(pkg.id, resourceId),
  resourceId,
  location,
  keys: builtKeys(catalog.getModelFor(location), (field) => (field === NAME_FIELD ? name : undefined)),
  origin: { kind: 'rootUntraversed' },
})
