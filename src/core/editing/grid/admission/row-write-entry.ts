import type { CandidateRowRefusal, SelectedEdit } from '#core/deploy/rows/views/candidate-row-refusal.ts'
import { deployViewReading } from '#core/deploy/rows/views/deploy-view.ts'
import { ownValueRefusal, valueOutsideDeployViewDiagnostic } from '#core/deploy/rows/views/deploy-view-judge.ts'
import { type RowWriteRefusal, refusedRow } from '#core/editing/grid/row-refusals.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { namedRowCompositionConflict } from '#core/rows/composition/named-row-conflicts.ts'
import type { RowComposition } from '#core/rows/composition/row-composition.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'

/** A row or a cell that a write touches; a row that moves is named by its new id. */
export type RowWriteEntry = SelectedEdit & { readonly type: PackageTypeKey }

/** Why the deployment would lose something by a write. */
export const deployWriteRefusalError = (
  project: Project,
  candidate: RowComposition,
  refusal: CandidateRowRefusal,
): ApplicationError => refusedRow(deployWriteRefusalIssue(project, candidate, refusal))

function deployWriteRefusalIssue(
  project: Project,
  candidate: RowComposition,
  refusal: CandidateRowRefusal,
): RowWriteRefusal {
  switch (refusal.kind) {
    case 'rowConflicts': {
      const [first] = refusal.conflicts
      if (first === undefined) return invariantViolation('Invariant violation: a refused conflict is named')
      const { rowId, packages } = namedRowCompositionConflict(project, candidate.type, first)
      return { kind: 'writeCreatesRowConflict', rowId, packageNames: packages.map(({ packageName }) => packageName) }
    }
    case 'movesDeployView': {
      const { rowId, propertyId } = refusal.moved
      return { kind: 'writeRefusedByDeploy', rowId, propertyId, finding: refusal.moved }
    }
    case 'valueOutsideDeployView': {
      const { value, written } = refusal
      const { rowId, propertyId, propertyName } = value
      const view = deployViewReading(project, candidate) ?? { viewPackage: value.writer.toRef() }
      const { cause } = valueOutsideDeployViewDiagnostic(
        { rowId, propertyId, propertyName },
        { refusal: ownValueRefusal(view, value), written, rowPackageEditable: true },
      )
      return { kind: 'writeRefusedByDeploy', rowId, propertyId, finding: cause }
    }
    default:
      return assertNever(refusal)
  }
}
