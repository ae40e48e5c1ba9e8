/*
 * Decides which id changes of a package have to be refused when all of them are made together. A
 * first pass takes the moves in order and checks each against ids claimed by earlier moves, rows
 * that stay and other packages. A second pass spreads each refusal to the moves that counted on
 * the refused row leaving its id. A row that is missing from the resulting map has no objection
 * against it.
 */
import { refusedRow } from '#core/editing/grid/row-refusals.ts'
import { authoredRowsById } from '#core/model/instances/instance-collections.ts'
import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { type RowMove, rowIdKey } from '#core/rows/composition/id-changes/id-changes.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { hostDependencyRowCollisionError } from './free-ids.ts'

export type MoveErrors = ReadonlyMap<AuthoredValueRowKey, ApplicationError>

/** The moves to an id that is not free once all of them are made. Two rows may change places. */
export function takenIdsOfMoves(project: Project, packageId: PackageId, moves: readonly RowMove[]): MoveErrors {
  const moving = new Set(moves.map(({ rowKey }) => rowKey))
  const claimed = new Set<string>()
  const collisions = new Map<string, ReturnType<typeof hostDependencyRowCollisionError>>()
  const errors = new Map<AuthoredValueRowKey, ApplicationError>()
  for (const { type, rowKey, newId } of moves) {
    const place = rowIdKey(type, newId)
    const rows = project.getPackage(packageId)?.authoredInstances.getByType(type)
    const holders = (rows && authoredRowsById(rows).get(newId)) ?? []
    // With a → b and b → a, the holder of b is itself moving, so neither id is taken. With a → c
    // and b → c, the first move claims c and the second is refused.
    const isTaken = claimed.has(place) || holders.some((row) => !moving.has(row.rowKey))
    const collisionOf = entryOf(collisions, PackageTypeKey.toKeyString(type), () =>
      hostDependencyRowCollisionError({ project, packageId, type }),
    )
    // Here every holder is known to be moving, so a holder at all means that the id is being left.
    const error = isTaken
      ? refusedRow({ kind: 'rowIdTaken', type, rowId: newId })
      : collisionOf(newId, { isLeft: holders.length > 0 })
    if (error === undefined) claimed.add(place)
    else errors.set(rowKey, error)
  }
  return propagateWaitingMoveRefusals(errors, moves)
}

/** A row whose id does not become free keeps others waiting: they are refused with its error. */
export function propagateWaitingMoveRefusals(errors: MoveErrors, moves: readonly RowMove[]): MoveErrors {
  if (errors.size === 0) return errors
  const waiting = Map.groupBy(moves, ({ type, newId }) => rowIdKey(type, newId))
  const all = new Map(errors)
  // The list grows while it is walked, so refusals travel along chains. With a → b, b → c and c
  // taken, b → c is refused first, and a → b then gets the same error.
  const refused = moves.filter(({ rowKey }) => errors.has(rowKey))
  for (const { type, oldId, rowKey } of refused) {
    const error = all.get(rowKey)
    for (const move of waiting.get(rowIdKey(type, oldId)) ?? []) {
      // A move that has an error already keeps it and is not queued again, which also ends the
      // walk on a ring of moves.
      if (error === undefined || all.has(move.rowKey)) continue
      all.set(move.rowKey, error)
      refused.push(move)
    }
  }
  return all
}
