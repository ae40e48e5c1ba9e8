import type { UnplacedReason } from '#core/deploy/expansion/unplaced-rows/unplaced-rows.ts'
import type { BuildBlockerCause } from '#core/deploy/master-data/build-blockers.ts'
import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import type { NamespaceNotBuiltReason } from '#core/deploy/master-data/namespaces/namespace-judgement.ts'
import type { RowPlace } from '#core/deploy/template/preflight/row-places.ts'
import type { InstanceCellCauseKind, ValidationTier } from '#core/rows/checks/cell-causes.ts'
import { CellPlace, type FindingPlace } from '#core/rows/checks/finding-place.ts'
import type { InstanceIdentityFinding } from '#core/rows/identity/findings/identity-findings.ts'
import type { CellFault } from '#core/validation/instances/row-checks.ts'
import type { Fault } from '#core/validation/packages/findings.ts'
import { placeOf } from '#core/validation/packages/place-of.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { SingleBuildError } from './build-error-places.ts'
import { propertiesTo } from './cell-findings.ts'
import { placeAround } from './fault-places.ts'
import type { SingleDeployWarning } from './warning-places.ts'

/** The record that tells what is wrong. */
export type DeployFaultSource =
  | { readonly kind: 'finding'; readonly finding: Fault }
  | { readonly kind: 'warning'; readonly warning: SingleDeployWarning }
  | { readonly kind: 'report'; readonly report: MasterDataBuildWarning }
  /** Of rows whose cells an action needs. */
  | { readonly kind: 'emptyCells' }
  | {
      readonly kind: 'namespace'
      readonly reason: Exclude<NamespaceNotBuiltReason, { readonly kind: 'expansionFailed' }>
    }
  | { readonly kind: 'buildError'; readonly error: SingleBuildError }
  | { readonly kind: 'blocker'; readonly cause: BuildBlockerCause }
  | { readonly kind: 'error'; readonly error: ApplicationError }
  | { readonly kind: 'rowId'; readonly finding: InstanceIdentityFinding }
  | { readonly kind: 'unsentRow'; readonly reason: UnplacedReason<unknown>['kind'] }

/** What keeps a package from being sent, or may not arrive as it is meant. */
export type DeployFault = {
  readonly source: DeployFaultSource
  readonly tier: ValidationTier
  /** Without the row. */
  readonly place: FindingPlace
  readonly rows: readonly RowPlace[]
}

/** Findings about properties that no column shows any more stand at the IDs of their rows. */
const OF_NO_CELL: ReadonlySet<InstanceCellCauseKind> = new Set(['unknownAuthoredProperty', 'unknownOverriddenProperty'])

/** Findings as a deployment tells them: cells that have the same words in the same place are one fault. */
export const faultsOfFindings = (findings: readonly Fault[]): readonly DeployFault[] => [
  ...findings.flatMap((finding): readonly DeployFault[] =>
    finding.family === 'cell'
      ? []
      : [{ source: { kind: 'finding', finding }, tier: finding.tier, place: placeOf(finding), rows: [] }],
  ),
  ...cellFaults(findings.filter((finding) => finding.family === 'cell')),
]

/** Hundreds of rows may have one fault. */
export const cellFaults = (findings: readonly CellFault[]): readonly DeployFault[] =>
  Array.from(Map.groupBy(findings, wordsKey).values()).flatMap((alike): readonly DeployFault[] => {
    const rows = alike.map(cellOf)
    const [finding] = alike
    const [row] = rows
    if (finding === undefined || row === undefined) return []
    const place = OF_NO_CELL.has(finding.source.cause.kind)
      ? { subject: row.subject, rowType: row.rowType }
      : placeAround(row)
    return [{ source: { kind: 'finding', finding }, tier: finding.tier, place, rows }]
  })

const cellOf = ({ source, subject }: CellFault): RowPlace => ({
  subject,
  inside: CellPlace.of(source),
  rowType: source.rowType,
})

/** Findings that hold more than texts and numbers may differ in what they say. */
function wordsKey(finding: CellFault): unknown {
  const { source, subject } = finding
  const told = Object.values(source.cause)
  const isPlain = source.otherCauses === undefined && told.every((value) => typeof value !== 'object')
  return isPlain ? [subject.packageId, ...propertiesTo(source), ...told].join('\0') : finding
}
