import { GridInstanceId, type GridRename, type InstanceDefinitionScope } from '#core/editing/grid/grid-payload.ts'
import { parseInstanceId } from '#core/editing/grid/planning/instance-ids.ts'
import { refusedRow } from '#core/editing/grid/row-refusals.ts'
import { rowTypeForUpdate } from '#core/editing/grid/values/row-type-errors.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { canonicalIdentityOf } from '#core/model/project/types/canonical-identity.ts'
import type { RowMove } from '#core/rows/composition/id-changes/id-changes.ts'
import { ApplicationError } from '#core/values/errors/application-error.ts'
import { Result } from '#core/values/result.ts'
import { rowIdComposer } from './composed-id.ts'

/** The rename that was asked for, when the type leaves the id of the row to people. Whether it is free comes later. */
export function readRename(
  scope: InstanceDefinitionScope,
  { oldInstanceId, newInstanceId, target }: GridRename,
): Result<RowMove, ApplicationError> {
  const { project, packageId } = scope
  const parsed = parseInstanceId(newInstanceId)
  if (parsed.kind === 'failure') return parsed
  const newId = parsed.value
  const row = requirePackage(project, packageId).pkg.authoredInstances.get(target.rowKey)
  // Somebody else may have given it another id since.
  if (row === undefined || GridInstanceId.fromInstanceId(row.id) !== oldInstanceId) {
    return Result.failure(ApplicationError.notFound('Instance', oldInstanceId))
  }
  const { type, rowKey, id: oldId, values } = row
  const move = { type, rowKey, oldId, newId }
  if (oldId === newId) return Result.success(move)
  return Result.flatMap(rowTypeForUpdate(scope, type), ({ snapshot }): Result<RowMove, ApplicationError> => {
    const { singleEntry } = canonicalIdentityOf(project.structure, type)
    if (singleEntry.kind === 'singleEntry' && singleEntry.fixedId !== newId) {
      return Result.failure(refusedRow({ kind: 'singleEntryFixedId', rowId: singleEntry.fixedId }))
    }
    // An id that no longer follows from its key may be corrected by hand.
    const isKeyed = snapshot.resolved.identity.compositeKey !== undefined
    const composed = rowIdComposer(project, packageId, snapshot.resolved)(values)
    return isKeyed && Result.valueOrUndefined(composed) !== newId
      ? Result.failure(refusedRow({ kind: 'rowIdFollowsKey', rowId: oldId }))
      : Result.success(move)
  })
}
