import { refusedRow } from '#core/editing/grid/row-refusals.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import type {
  DanglingHolder,
  MoveRefusal,
  UnfollowedChanges,
} from '#core/rows/composition/id-changes/followed-package.ts'
import { type InstanceIdRequest, planMoves, type RowMove } from '#core/rows/composition/id-changes/id-changes.ts'
import { moveRows } from '#core/rows/composition/id-changes/renamed-instances.ts'
import type { RowEffect } from '#core/rows/composition/id-changes/row-effects.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { toApplicationError } from '#core/values/errors/application-error-mapping.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type MoveErrors, propagateWaitingMoveRefusals, takenIdsOfMoves } from './move-refusals.ts'
import { fittingRowsOf, type Rekeyed, rowsToRekey } from './rekey-causes.ts'

/** What became of rows that got new ids, and of all that names them. */
export type MadeMoves = {
  /** With the rows whose keys hold one that moved. */
  readonly moved: readonly RowMove[]
  readonly effects: readonly RowEffect[]
  readonly unfollowed: readonly UnfollowedChanges[]
  readonly dangling: readonly DanglingHolder[]
  /** Rows of other packages whose keys hold one that moved. They keep their ids. */
  readonly leftBehind: readonly Rekeyed[]
  /** Rows whose ids follow from their keys only since the others moved. */
  readonly fitting: readonly AuthoredValueRowKey[]
}

export const NO_MOVES: MadeMoves = {
  moved: [],
  effects: [],
  unfollowed: [],
  dangling: [],
  leftBehind: [],
  fitting: [],
}

export const joinMoves = (a: MadeMoves, b: MadeMoves): MadeMoves => ({
  moved: [...a.moved, ...b.moved],
  effects: [...a.effects, ...b.effects],
  unfollowed: [...a.unfollowed, ...b.unfollowed],
  dangling: [...a.dangling, ...b.dangling],
  leftBehind: [...a.leftBehind, ...b.leftBehind],
  fitting: [...a.fitting, ...b.fitting],
})

export type RequestedMoves = {
  /** The project as it was before anything of the write. */
  readonly before: Project
  readonly packageId: PackageId
  readonly renames: readonly InstanceIdRequest[]
  /** Rows whose references stay, because they led nowhere before an earlier rename. */
  readonly staying?: readonly DanglingHolder[] | undefined
  /** Rows that keep their ids, whatever their keys hold afterwards. */
  readonly keepingIds?: readonly AuthoredValueRowKey[] | undefined
  /** Writes what already names the new ids, once the rows have them. */
  readonly afterMoves?: ((moved: Project) => Project) | undefined
  /** Whether rows are renamed although one whose key holds them cannot follow. Its finding then says so. */
  readonly leavesFollowers?: boolean | undefined
}

type MovesOutcome =
  | { readonly kind: 'moved'; readonly project: Project; readonly moves: MadeMoves }
  /** By the row that was asked to move. */
  | { readonly kind: 'refused'; readonly errors: MoveErrors }

/** Gives rows new ids, and then those whose keys hold them, until every id follows from its key again. */
export function moveRowsWithKeys(
  project: Project,
  { before, packageId, renames, staying, keepingIds = [], afterMoves, leavesFollowers = false }: RequestedMoves,
): Result<MovesOutcome, ApplicationError> {
  const refuse = (errors: MoveErrors): Result<MovesOutcome, never> => Result.success({ kind: 'refused', errors })
  const settled = new Set([...renames.map(({ rowKey }) => rowKey), ...keepingIds])
  let moves = NO_MOVES
  let revision = project
  /** By the row that moves, those that were asked to. */
  let roots = new Map(renames.map(({ rowKey }) => [rowKey, [rowKey]]))
  for (let requested = renames; requested.length > 0; ) {
    const { pkg } = requirePackage(revision, packageId)
    const plan = planMoves(pkg, requested)
    if (plan.kind === 'failure') return Result.failure(toApplicationError(plan.error))
    const { moved } = plan.value
    const refusedIds = takenIdsOfMoves(revision, packageId, moved)
    if (refusedIds.size > 0) return refuse(errorsOfRoots(refusedIds, roots))
    const outcome = moveRows(revision, pkg, requested, staying)
    if (outcome.kind === 'failure') return Result.failure(toApplicationError(outcome.error))
    if (outcome.value.kind === 'refused') {
      const errors = new Map(
        outcome.value.refused.map(({ rowKey, error }) => [rowKey, moveError(error, moved, rowKey)]),
      )
      return refuse(errorsOfRoots(propagateWaitingMoveRefusals(errors, moved), roots))
    }
    const { project: movedProject, effects } = outcome.value
    const after = afterMoves && requested === renames ? afterMoves(movedProject) : movedProject
    const keyed = rowsToRekey({ before, after, effects })
    const rekeyed = keyed.filter(({ oldId, newId }) => oldId !== newId)
    const followers = rekeyed.filter((row) => row.packageId === packageId && !settled.has(row.rowKey))
    const left = leavesFollowers ? takenIdsOfMoves(after, packageId, followers) : undefined
    const own = followers.filter(({ rowKey }) => !left?.has(rowKey))
    const leftBehind = rekeyed.filter((row) => row.packageId !== packageId)
    moves = joinMoves(moves, { ...outcome.value, leftBehind, fitting: fittingRowsOf(keyed, packageId) })
    revision = after
    const known = roots
    roots = new Map(
      own.map(({ rowKey, causes }) => [rowKey, [...new Set(causes.flatMap((cause) => known.get(cause) ?? []))]]),
    )
    requested = own
  }
  return Result.success({ kind: 'moved', project: revision, moves })
}

const errorsOfRoots = (
  errors: MoveErrors,
  roots: ReadonlyMap<AuthoredValueRowKey, readonly AuthoredValueRowKey[]>,
): MoveErrors =>
  new Map(
    Array.from(errors).flatMap(([rowKey, error]) => (roots.get(rowKey) ?? []).map((root) => [root, error] as const)),
  )

/** A package that changes rows under both ids would be left with two records for one row. */
function moveError(error: MoveRefusal, moves: readonly RowMove[], rowKey: AuthoredValueRowKey): ApplicationError {
  const move = error.kind === 'duplicate' ? moves.find((one) => one.rowKey === rowKey) : undefined
  return move === undefined
    ? toApplicationError(error)
    : refusedRow({ kind: 'rowIdTaken', type: move.type, rowId: move.newId })
}
