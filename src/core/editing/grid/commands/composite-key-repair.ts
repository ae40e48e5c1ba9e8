import { admitWholeRowWrite } from '#core/editing/grid/admission/admit-row-write.ts'
import { noticesOfRowsEdit } from '#core/editing/grid/admission/removal-notices.ts'
import type { GridNotice } from '#core/editing/grid/grid-payload.ts'
import { refusedRow } from '#core/editing/grid/row-refusals.ts'
import { recordInstanceRowsChange } from '#core/editing/grid/undo/rows-change.ts'
import type { PackageCommand, PackageCommandContext } from '#core/model/project/edits/package-command.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { CompositeKeyFailureDetail } from '#core/rows/identity/keys/composite-key-failure.ts'
import { compositeKeyResolvabilityIssueError } from '#core/validation/types/composite-key-issues.ts'
import { type CompositeKeyRepairFailure, planCompositeKeyRepair } from '#core/validation/types/composite-key-repair.ts'
import { ApplicationError, typedValidationError } from '#core/values/errors/application-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { DomainTypeId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

type RepairedIds = {
  readonly project: Project
  readonly notices: readonly GridNotice[]
}

/** Gives the rows of a type the ids that follow from its key, after the key has changed. References follow. */
export function repairDomainTypeCompositeKeyIdsInPackage({
  pkg,
  typeId,
  project,
}: Pick<PackageCommandContext, 'pkg' | 'project'> & { readonly typeId: DomainTypeId }): Result<
  RepairedIds,
  ApplicationError
> {
  const plan = planCompositeKeyRepair({ project, pkg, typeId })
  if (plan.kind === 'failure') return Result.failure(repairError(plan.error, project))
  const { type, renames } = plan.value
  const entries = renames.map(({ rowKey, newId: rowId }) => ({ type, rowId, changes: 'row', rowKey }) as const)
  const write = admitWholeRowWrite({ packageId: pkg.id, before: project, edited: project, entries, renames })
  return Result.map(write, ({ project: after, moves }) => {
    const change = recordInstanceRowsChange({ before: pkg, after: requirePackage(after, pkg.id).pkg, moves })
    return {
      project: after,
      notices: noticesOfRowsEdit({ before: project, after, change, moves }),
    }
  })
}

/** The same as a command of the package: the journal runs it again. */
export const repairCompositeKeyIds =
  (typeId: DomainTypeId): PackageCommand<Omit<RepairedIds, 'project'>, ApplicationError> =>
  ({ pkg, project }) =>
    Result.map(
      repairDomainTypeCompositeKeyIdsInPackage({ pkg, project, typeId }),
      ({ project: repaired, ...result }) => ({
        project: repaired,
        result,
      }),
    )

function repairError(failure: CompositeKeyRepairFailure, project: Project): ApplicationError {
  switch (failure.kind) {
    case 'typeNotFound':
      return ApplicationError.notFound('DomainType', failure.typeId)
    case 'resolvabilityIssue':
      return compositeKeyResolvabilityIssueError(failure.issue, project)
    case 'repairUnavailable':
      return typedValidationError({ field: 'compositeKey', code: 'compositeKeyRepairUnavailable' })
    case 'compositionFailure':
      return refusedRow({ kind: 'rowKeyValueInvalid', failure: CompositeKeyFailureDetail.from(failure.failure) })
    case 'idCollision':
      return refusedRow({ kind: 'rowIdTaken', type: failure.host, rowId: failure.id })
    default:
      return assertNever(failure)
  }
}
