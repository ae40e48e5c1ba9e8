import type { Catalog } from '#core/catalog/catalog.ts'
import type { MasterDataBuildWarning } from '#core/deploy/build/build-warnings.ts'
import { masterDataRootBuild, type TracedRootBuild } from '#core/deploy/build/master-data-root-build.ts'
import { NamespaceDeployProperties } from '#core/deploy/build/namespaces/namespace-deployment.ts'
import { NAME_FIELD } from '#core/deploy/build/namespaces/namespace-properties.ts'
import type { MasterDataRowTrace, TracedRow } from '#core/deploy/build/row-trace.ts'
import { builtKeys, type CapturedResourceScope } from '#core/deploy/reads/source-reads/root-scope.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { Fault } from '#core/validation/packages/findings.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { type ConcernedRow, type FlowProblem, storedRowOf } from './flow-graph.ts'
import { actionFieldFaults, isAboutAction, ProblemLog, parentCauseOf } from './flow-problems.ts'
import { type LeftOutRow, leftOutRowOf } from './left-out-rows.ts'

/** Something that the project deploys, with the actions in it. A namespace has none. */
export type FlowRow = Pick<TracedRow, 'scope' | 'ancestors' | 'invocations'> & {
  readonly packageId: PackageId
  readonly json?: TracedRow['json']
}

export type CollectedRows = {
  readonly rows: readonly FlowRow[]
  readonly leftOut: readonly LeftOutRow[]
  readonly problems: readonly FlowProblem[]
}

/** Yields after each namespace, whose build may take a while the first time. */
export function* collectProjectFlowRows(project: Project, catalog: Catalog): Generator<unknown, CollectedRows> {
  const collected: CollectedRows[] = []
  for (const pkg of project) {
    const faults = actionFieldFaults({ bound: requirePackageRevision(project, pkg), catalog })
    collected.push({ ...NOTHING, problems: faults.flatMap(problemOfField) })
    yield
    for (const root of pkg.masterDataResources.toArray()) {
      if (root.parent.kind !== 'root') continue
      collected.push(collectNamespaceRootFlowRows(root, { project, catalog, pkg }))
      yield
    }
  }
  return {
    rows: collected.flatMap(({ rows }) => rows),
    leftOut: collected.flatMap(({ leftOut }) => leftOut),
    problems: collected.flatMap(({ problems }) => problems),
  }
}

type OfPackage = { readonly project: Project; readonly catalog: Catalog; readonly pkg: Package }

const NOTHING: CollectedRows = { rows: [], leftOut: [], problems: [] }

const problemOfField = (fault: Fault<'masterData'>): readonly FlowProblem[] =>
  fault.subject.kind === 'masterDataResource'
    ? [
        {
          packageId: fault.subject.packageId,
          resourceId: fault.subject.resourceId,
          rows: [],
          kind: 'actionField',
          fault,
        },
      ]
    : []

function collectNamespaceRootFlowRows(root: MasterDataResource, built: OfPackage): CollectedRows {
  const { pkg } = built
  const notDeployed: CollectedRows = {
    ...NOTHING,
    problems: [{ packageId: pkg.id, resourceId: root.id, rows: [], kind: 'notDeployed' }],
  }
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
  if (masterData !== 'sent') return { ...NOTHING, rows: [namespace(namespaceScope(root, nameValue, built))] }
  const build = masterDataRootBuild({ ...built, rootResourceId: root.id })
  if (build.kind === 'failure' || build.value.kind === 'refused') return notDeployed
  const { trace } = build.value
  return {
    rows: [
      namespace(trace.root ?? namespaceScope(root, nameValue, built)),
      ...trace.rows.map((row) => ({ packageId: pkg.id, ...row })),
    ],
    ...leftOutRowsOf(build.value, pkg),
  }
}

/** The rows that stand nowhere, or below more parents than meant, and those whose actions lack something. */
function leftOutRowsOf({ trace, result }: TracedRootBuild, pkg: Package): Omit<CollectedRows, 'rows'> {
  const log = new ProblemLog()
  const leftOut = trace.unplaced.flatMap((row): readonly LeftOutRow[] => {
    const { reason, warnings } = row
    const found = reason.kind === 'noAction' ? undefined : leftOutRowOf(pkg, row)
    if (found === undefined) return []
    const [ofParent] = warnings.flatMap((warning) => parentCauseOf(warning) ?? [])
    log.add(found.node, ofParent ?? { kind: 'rowsLeftOut', reason: reason.kind }, found.node)
    return [found]
  })
  const concernedRow = concernedRows(trace)
  for (const report of result.warnings) {
    const resource = 'resourceId' in report && { packageId: pkg.id, resourceId: report.resourceId }
    if (!resource) continue
    const ofParent = parentCauseOf(report)
    if (ofParent !== undefined) log.add(resource, ofParent)
    else if (isAboutAction(report)) log.add(resource, { kind: 'actionIncomplete' }, concernedRow(report))
  }
  return { leftOut, problems: log.problems() }
}

/** Names the rows of reports. */
function concernedRows({ rows }: MasterDataRowTrace): (report: MasterDataBuildWarning) => ConcernedRow | undefined {
  const keyOf = (resourceId: string, instanceId: string) => `${resourceId}/${instanceId}`
  let places: ReadonlyMap<string, CapturedResourceScope> | undefined
  return (report) => {
    if (!('resourceId' in report && 'instanceId' in report) || report.instanceId === undefined) return undefined
    // Few builds report anything.
    places ??= new Map(
      rows.flatMap(({ scope }) =>
        scope.origin.kind === 'mounted' ? [[keyOf(scope.resourceId, scope.origin.instanceId), scope] as const] : [],
      ),
    )
    const scope = places.get(keyOf(report.resourceId, report.instanceId))
    const row = scope && storedRowOf(scope)
    return { name: report.instanceId, ...(row === undefined ? {} : { row }) }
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
