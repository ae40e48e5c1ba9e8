import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import { blockingCauseOfDeployReport } from '#core/deploy/template/blocking-causes.ts'
import type { CheckedPackage, Fault } from '#core/validation/packages/findings.ts'
import { masterDataFaults } from '#core/validation/resources/master-data-checks.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import type { ConcernedRow, FlowProblem, ProblemCause } from './flow-graph.ts'

/** Joins what several rows of a resource have in common. */
export class ProblemLog {
  readonly #found = new Map<string, FlowProblem & { readonly rows: ConcernedRow[] }>()

  /** Without a row it is about the resource as a whole. `shared` is what the cause has in common for several rows. */
  add(
    { packageId, resourceId }: Pick<FlowProblem, 'packageId' | 'resourceId'>,
    cause: ProblemCause,
    row?: ConcernedRow,
    shared: object = cause,
  ) {
    const { rows } = entryOf(this.#found, JSON.stringify([packageId, resourceId, cause.kind, shared]), () => ({
      packageId,
      resourceId,
      rows: [],
      ...cause,
    }))
    if (row !== undefined && !isSameRow(rows.at(-1), row)) rows.push(row)
  }

  problems = (): readonly FlowProblem[] => [...this.#found.values()]
}

const isSameRow = (one: ConcernedRow | undefined, other: ConcernedRow): boolean =>
  one?.name === other.name && one.row?.authorPackageId === other.row?.authorPackageId

/** Why nobody can tell to which row of the parent a row belongs; nothing for all other reports. */
export function parentCauseOf(report: MasterDataBuildWarning): ProblemCause | undefined {
  switch (report.kind) {
    case 'rowScopeUnresolved':
    case 'parentScopeUnresolved':
      return { kind: 'parentUnresolved', issue: report.issue }
    case 'ambiguousAncestorRef':
      return report.scopeResolution === 'unresolved' ? { kind: 'parentAmbiguous', report } : undefined
    default:
      return undefined
  }
}

/** The report keeps the package from being sent, and an action of the resource is at fault. */
export const isAboutAction = (report: MasterDataBuildWarning): boolean =>
  'actionProperty' in report && report.actionProperty !== undefined && blockingCauseOfDeployReport(report) !== undefined

/** Fields whose actions are of another kind than they take, or that are filled twice. */
export const actionFieldFaults = (checked: CheckedPackage): readonly Fault<'masterData'>[] =>
  masterDataFaults(checked).filter(
    (fault): fault is Fault<'masterData'> => fault.family === 'masterData' && isAboutActionField(fault.source),
  )

function isAboutActionField(source: Fault<'masterData'>['source']): boolean {
  if (source.kind === 'resourceStructure') {
    return source.error.code === 'duplicateActionPropertyGroup' || source.error.code === 'actionPropertyRootConflict'
  }
  if (source.kind !== 'bindingError') return false
  const { issue } = source
  if (issue.code === 'actionCategoryMismatch') return true
  if (issue.code !== 'bindingTypeIncompatible') return false
  const { incompatibility } = issue
  return (
    incompatibility.kind === 'kindMismatch' &&
    PropertyType.isAction({ kind: incompatibility.expected }) &&
    PropertyType.isAction({ kind: incompatibility.actual })
  )
}
