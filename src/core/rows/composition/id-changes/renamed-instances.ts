/*
 * Gives authored rows of one package new ids and lets the packages that mean those rows follow.
 * The requests become groups of rows with one type and old id. For each group the code looks up
 * which packages write the old id, then decides for each reading package whether its references
 * surely mean the moving rows. Sure ones follow, doubtful ones are kept. The package edits are all
 * worked out against the same project, which holds the edited package still under its old ids, and
 * they are merged only if no row was refused.
 */
import { authoredRowsById } from '#core/model/instances/instance-collections.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageNotEditable } from '#core/values/errors/application-error.ts'
import type { NotFoundError } from '#core/values/errors/core-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import {
  type DanglingHolder,
  followInPackage,
  type MoveRefusal,
  type PackageShare,
  type UnfollowedChanges,
} from './followed-package.ts'
import {
  type InstanceIdChange,
  type InstanceIdRequest,
  type MoveGroup,
  type MoveRequestRefusal,
  planMoves,
  type RowMove,
  rowIdKey,
} from './id-changes.ts'
import type { RowEffect } from './row-effects.ts'

export type RowMoves = {
  readonly project: Project
  readonly moved: readonly RowMove[]
  readonly effects: readonly RowEffect[]
  readonly unfollowed: readonly UnfollowedChanges[]
  /** Rows that named a new id when it led nowhere. They would follow if the id were taken back. */
  readonly dangling: readonly DanglingHolder[]
}

type RefusedMove = { readonly rowKey: AuthoredValueRowKey; readonly error: MoveRefusal }

/**
 * A refusal counts as a result here, not as a failure, so it can carry an error for each row; no
 * project comes with it.
 */
type RowMoveOutcome =
  (RowMoves & { readonly kind: 'moved' }) | { readonly kind: 'refused'; readonly refused: readonly RefusedMove[] }

type RowMoveFailure = MoveRequestRefusal | NotFoundError | PackageNotEditable

/** Puts an edited package into the project and gives rows of it new ids; a refused row refuses them all. */
export const withRenamedInstances = (
  project: Project,
  pkg: Package,
  renames: Iterable<InstanceIdRequest>,
): Result<RowMoves, RowMoveFailure | MoveRefusal> =>
  Result.flatMap(moveRows(project, pkg, renames), (outcome): Result<RowMoves, MoveRefusal> => {
    if (outcome.kind === 'moved') return Result.success(outcome)
    // Only the first refusal is reported. The list cannot be empty, since `moveRows` answers
    // `refused` only when it found at least one.
    const [refused] = outcome.refused
    return refused === undefined
      ? invariantViolation('Invariant violation: a refusal names a row')
      : Result.failure(refused.error)
  })

/** The same, with an answer for each row that cannot move. */
export function moveRows(
  before: Project,
  pkg: Package,
  requests: Iterable<InstanceIdRequest>,
  /** Rows whose references stay. */
  staying: readonly DanglingHolder[] = [],
): Result<RowMoveOutcome, RowMoveFailure> {
  const plan = planMoves(pkg, requests)
  if (plan.kind === 'failure') return plan
  const updated = before.withUpdatedPackage(pkg)
  if (updated.kind === 'failure') return updated
  const project = updated.value
  const { moved, groups } = plan.value
  const authorIds = new Map(Array.from(groups.values(), (group) => [group, authorIdsOf(project, group)]))
  const source = { packageId: pkg.id, groups }
  const newIds = new Map(moved.map(({ rowKey, newId }) => [rowKey, newId]))
  // An id is vacant if no package, the moving one included, writes a row of that type under it
  // before the move.
  const vacant = moved.filter(({ type, newId }) => authorIdsOf(project, { type, oldId: newId }).length === 0)
  const edits = Array.from(project).flatMap((reader) => {
    const moving = shareOf(project, reader, pkg, authorIds)
    // Vacant ids and staying rows alone do not make a package touched; without a change to follow
    // or keep it gets no edit.
    const isTouched = moving.follow.length > 0 || moving.keep.length > 0
    const share = {
      ...moving,
      vacant: reader.isEditable ? vacant : [],
      staying: staying.filter(({ packageId }) => packageId === reader.id),
    }
    return isTouched ? [followInPackage({ project, reader, share, source, newIds })] : []
  })
  // There is one error for each type and old id: when several packages refuse the same one, the
  // later package's error stands.
  const errors = new Map(
    edits.flatMap(({ refused }) => refused.map(([{ type, oldId }, e]) => [rowIdKey(type, oldId), e])),
  )
  const refused = Array.from(groups).flatMap(([key, { rowKeys }]) => {
    const error = errors.get(key)
    return error === undefined ? [] : rowKeys.map((rowKey) => ({ rowKey, error }))
  })
  if (refused.length > 0) return Result.success({ kind: 'refused', refused })
  return Result.success({
    kind: 'moved',
    project: edits.reduce(
      (revision, { edit }) =>
        Result.unwrapInvariant(revision.withReplacedPackage(edit), 'the project holds the packages that it gave'),
      project,
    ),
    moved,
    effects: edits.flatMap(({ effects }) => effects),
    unfollowed: edits.flatMap(({ unfollowed }) => unfollowed),
    dangling: edits.flatMap(({ dangling }) => dangling),
  })
}

/** The packages that write a row of the old id. */
const authorIdsOf = (project: Project, { type, oldId }: Pick<MoveGroup, 'type' | 'oldId'>): readonly PackageId[] =>
  Array.from(project).flatMap(({ id, authoredInstances }) =>
    authoredRowsById(authoredInstances.getByType(type)).has(oldId) ? [id] : [],
  )

function shareOf(
  project: Project,
  reader: Package,
  moving: Package,
  authorIds: ReadonlyMap<MoveGroup, readonly PackageId[]>,
): Pick<PackageShare, 'follow' | 'keep'> {
  const follow: InstanceIdChange[] = []
  const keep: InstanceIdChange[] = []
  for (const [group, authors] of authorIds) {
    const meant = authorsMeantBy(project, reader.id, authors)
    if (!meant.includes(moving.id)) continue
    const { type, oldId, newIds, rowKeys } = group
    const changes = newIds.map((newId) => ({ type, oldId, newId }))
    const sharers = authoredRowsById(moving.authoredInstances.getByType(type)).get(oldId) ?? []
    // A reference may follow only when one author is meant, the group has one new id, and all rows
    // of the old id move. If two rows share `x` and one of them moves to `y`, there are 2 sharers
    // but 1 row key, so the change is kept.
    const isCertain = meant.length === 1 && newIds.length === 1 && sharers.length === rowKeys.length
    const share = reader.isEditable && isCertain ? follow : keep
    share.push(...changes)
  }
  return { follow, keep }
}

/** The last authors of a row among those that a package reads, or of all when it reads none. */
function authorsMeantBy(
  { dependencyGraph: { facts } }: Project,
  readerId: PackageId,
  authorIds: readonly PackageId[],
): readonly PackageId[] {
  // A lone author is meant even by a package that does not depend on it.
  if (authorIds.length === 1) return authorIds
  const read = authorIds.filter((id) => facts.closureIncludes(readerId, id))
  // If b builds on a and both write the row, a reader of a alone means a, and a reader of both
  // means b. Unrelated authors all remain, which makes the move uncertain in `shareOf`.
  return facts.maximalFrontier(read.length > 0 ? read : authorIds)
}
