/*
 * Collects what the economy picture of a project is made of: the rows that are sent, the rows that
 * are left out, and the problems that cannot be drawn. It goes through the packages twice, first
 * for faulty action fields and the namespaces at the root, then for action targets that are
 * missing. Each step adds a partial result of the same shape, and these are joined field by field
 * at the end, in the order in which they were found. Where a namespace has a build, its trace
 * gives the left-out rows and its warnings give further problems, with equal ones joined in one
 * log.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import type { TracedRootBuild } from '#core/deploy/master-data/master-data-root-build.ts'
import type { MasterDataRowTrace } from '#core/deploy/master-data/row-trace.ts'
import type { CapturedResourceScope } from '#core/deploy/reads/source-reads/root-scope.ts'
import { leadingReports } from '#core/deploy/template/preflight/leading-reports.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { LeftOutRow } from '#core/validation/action-targets/entries.ts'
import { missingActionTargets } from '#core/validation/action-targets/missing-targets.ts'
import { type SentRow, sentNamespaceOf } from '#core/validation/action-targets/sent-rows.ts'
import type { Fault } from '#core/validation/packages/findings.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { type ConcernedRow, type FlowProblem, type ProblemCause, type RowNode, storedRowOf } from './flow-graph.ts'
import { actionFieldFaults, isAboutAction, ProblemLog, parentCauseOf } from './flow-problems.ts'
import { leftOutRowOf } from './left-out-rows.ts'

export type FlowRow = SentRow & { readonly packageId: PackageId }

export type CollectedRows = {
  readonly rows: readonly FlowRow[]
  readonly leftOut: readonly LeftOutRow<RowNode>[]
  readonly problems: readonly FlowProblem[]
}

/** Yields after each namespace, whose build may take a while the first time. */
export function* collectProjectFlowRows(project: Project, catalog: Catalog): Generator<unknown, CollectedRows> {
  const collected: CollectedRows[] = []
  for (const pkg of project) {
    const faults = actionFieldFaults({ bound: requirePackageRevision(project, pkg), catalog })
    collected.push({ ...NOTHING, problems: faults.flatMap((fault) => problemOf('actionField', fault)) })
    // The checks of a package are a step of their own, so that a caller that works in slices can
    // pause here too.
    yield
    for (const root of pkg.masterDataResources.toArray()) {
      // Only a resource directly below the root starts a collection. Its build can tell of rows of
      // other resources, so left-out rows and reports are filed under the resource id that they
      // carry, not under that of the root.
      if (root.parent.kind !== 'root') continue
      collected.push(collectNamespaceRootFlowRows(root, { project, catalog, pkg }))
      yield
    }
  }
  // A pass of its own, so that missing targets stand after the problems of all fields and
  // namespaces.
  for (const pkg of project) {
    const faults = missingActionTargets({ project, catalog, pkg })
    collected.push({ ...NOTHING, problems: faults.flatMap((fault) => problemOf('targetMissing', fault)) })
    yield
  }
  return {
    rows: collected.flatMap(({ rows }) => rows),
    leftOut: collected.flatMap(({ leftOut }) => leftOut),
    problems: collected.flatMap(({ problems }) => problems),
  }
}

type OfPackage = { readonly project: Project; readonly catalog: Catalog; readonly pkg: Package }

/**
 * Partial results are spread over this, so that a step names just the fields that it fills.
 */
const NOTHING: CollectedRows = { rows: [], leftOut: [], problems: [] }

/**
 * Gives one problem without rows, or an empty list for a fault whose subject is not a master data
 * resource, so that `flatMap` drops it.
 */
const problemOf = (
  kind: Extract<ProblemCause, { readonly fault: unknown }>['kind'],
  fault: Fault<'masterData'>,
): readonly FlowProblem[] =>
  fault.subject.kind === 'masterDataResource'
    ? [{ packageId: fault.subject.packageId, resourceId: fault.subject.resourceId, rows: [], kind, fault }]
    : []

function collectNamespaceRootFlowRows(root: MasterDataResource, built: OfPackage): CollectedRows {
  const { pkg } = built
  const sent = sentNamespaceOf(root, built)
  if (sent.kind === 'notDeployed') {
    return { ...NOTHING, problems: [{ packageId: pkg.id, resourceId: root.id, rows: [], kind: 'notDeployed' }] }
  }
  const rows = sent.rows.map((row) => ({ packageId: pkg.id, ...row }))
  // Without a build the spread adds nothing, and the empty lists of `NOTHING` stay.
  return { ...NOTHING, rows, ...(sent.build && leftOutRowsOf(sent.build, pkg)) }
}

/** The rows that stand nowhere, or below more parents than meant, and those whose actions lack something. */
function leftOutRowsOf({ trace, result }: TracedRootBuild, pkg: Package): Omit<CollectedRows, 'rows'> {
  const log = new ProblemLog()
  const leftOut = trace.unplaced.flatMap((row): readonly LeftOutRow<RowNode>[] => {
    const { reason, warnings } = row
    // A row with the reason `noAction` is passed over without a problem, and so is one whose
    // resource the package does not have.
    const found = reason.kind === 'noAction' ? undefined : leftOutRowOf(pkg, row)
    if (found === undefined) return []
    // The first warning about the parent says more than the bare reason, so it is preferred as the
    // cause.
    const [ofParent] = warnings.flatMap((warning) => parentCauseOf(warning) ?? [])
    // The card serves as the resource and as the concerned row at once. Three different rows of a
    // resource with the same reason give one problem with three rows.
    log.add(found.row, ofParent ?? { kind: 'rowsLeftOut', reason: reason.kind }, found.row)
    return [found]
  })
  const concernedRow = concernedRows(trace)
  for (const { report } of leadingReports(result.warnings)) {
    // This is `false` for a report that names no resource, as there is nothing to file it under.
    const resource = 'resourceId' in report && { packageId: pkg.id, resourceId: report.resourceId }
    if (!resource) continue
    const ofParent = parentCauseOf(report)
    // The order of these cases matters: a report about the parent is told for the whole resource,
    // and one that blocks the package counts as an incomplete action even if a later case would
    // fit too.
    if (ofParent !== undefined) log.add(resource, ofParent)
    else if (isAboutAction(report)) log.add(resource, { kind: 'actionIncomplete' }, concernedRow(report))
    else if (report.kind === 'actionRequestIssue') {
      // Only the issue is compared, so that rows with the same issue share a problem although
      // their reports differ.
      log.add(resource, { kind: 'actionFaulty', report }, concernedRow(report), report.issue)
    } else if (report.kind === 'refValueTargetNotSent' && report.actionProperty !== undefined) {
      // Here the same reference, target type and reason make rows share a problem; the whole
      // report would keep them apart by instance.
      const { refId, targetType, reason } = report
      log.add(resource, { kind: 'actionFaulty', report }, concernedRow(report), { refId, targetType, reason })
    }
  }
  return { leftOut, problems: log.problems() }
}

/** Names the rows of reports. */
function concernedRows({ rows }: MasterDataRowTrace): (report: MasterDataBuildWarning) => ConcernedRow | undefined {
  const keyOf = (resourceId: string, instanceId: string) => `${resourceId}/${instanceId}`
  // Filled at the first report that names a row, then used for all later ones of this trace.
  let places: ReadonlyMap<string, CapturedResourceScope> | undefined
  return (report) => {
    if (!('resourceId' in report && 'instanceId' in report) || report.instanceId === undefined) return undefined
    // Few builds report anything.
    places ??= new Map(
      rows.flatMap(({ scope }) =>
        scope.origin.kind === 'mounted' ? [[keyOf(scope.resourceId, scope.origin.instanceId), scope] as const] : [],
      ),
    )
    // Only mounted rows can be found. For others the name still comes from the report, and `row`
    // is left out.
    const scope = places.get(keyOf(report.resourceId, report.instanceId))
    const row = scope && storedRowOf(scope)
    return { name: report.instanceId, ...(row === undefined ? {} : { row }) }
  }
}
