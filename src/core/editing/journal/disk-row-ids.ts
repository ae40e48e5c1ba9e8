import type { Catalog } from '#core/catalog/catalog.ts'
import { takenIdsOfMoves } from '#core/editing/grid/admission/move-refusals.ts'
import { rowsToRekey } from '#core/editing/grid/admission/rekey-causes.ts'
import type { AuthoredDomainInstance } from '#core/model/instances/instance-records.ts'
import type { Project } from '#core/model/project/project.ts'
import type { DanglingHolder } from '#core/rows/composition/id-changes/followed-package.ts'
import { type InstanceIdRequest, rowIdKey } from '#core/rows/composition/id-changes/id-changes.ts'
import { moveRows } from '#core/rows/composition/id-changes/renamed-instances.ts'
import type { RowEffect } from '#core/rows/composition/id-changes/row-effects.ts'
import { DomainTypeInstanceId, type PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** Ids that rows of a package get. */
type NewRowIds = { readonly packageId: PackageId; readonly requests: readonly InstanceIdRequest[] }

type RowsUnderIds = {
  readonly project: Project
  /** Rows that named an id before a row got it: they do not mean that row. */
  readonly dangling: readonly DanglingHolder[]
}

/** The project with the ids that the same rows have in another revision, in references and changes of others as well. */
export const withRowIdsOf = (other: Project, project: Project): Project =>
  underIds({ project, dangling: [] }, newRowIds(project, other)).project

/** For the rows that have another id in the other revision. */
const newRowIds = (
  project: Project,
  other: Project,
  isMeant: (packageId: PackageId, row: AuthoredDomainInstance) => boolean = () => true,
): readonly NewRowIds[] =>
  Array.from(project).flatMap(({ id: packageId, isEditable, authoredInstances }) => {
    const others = other.getPackage(packageId)?.authoredInstances
    if (!isEditable || others === undefined || others === authoredInstances) return []
    const requests = authoredInstances.toArray().flatMap((row): readonly InstanceIdRequest[] => {
      const newId = others.get(row.rowKey)?.id ?? row.id
      return newId === row.id || !isMeant(packageId, row) ? [] : [{ rowKey: row.rowKey, newId }]
    })
    return requests.length === 0 ? [] : [{ packageId, requests }]
  })

/** A package whose rows cannot have their ids keeps those that they have. */
const underIds = (rows: RowsUnderIds, ids: readonly NewRowIds[]): RowsUnderIds =>
  ids.reduce((current, { packageId, requests }) => {
    const pkg = current.project.getPackage(packageId)
    const moves = pkg && Result.valueOrUndefined(moveRows(current.project, pkg, requests, rows.dangling))
    return moves?.kind === 'moved'
      ? { project: moves.project, dangling: [...current.dangling, ...moves.dangling] }
      : current
  }, rows)

type Replay = (project: Project, catalog: Catalog) => Result<Project, unknown>

/**
 * For edits that were made before others gave rows new ids on disk. Each runs on rows under their old ids, and what it
 * has written about them follows to the new ones.
 */
export function replaysUnderOldRowIds(before: Project, disk: Project): (replay: Replay) => Replay {
  const ids = withFreedIds(disk, newRowIds(disk, before))
  if (ids.length === 0) return (replay) => replay
  /** What an edit gave before its rows got their new ids; the next edit goes on from there. */
  const underOldIds = new WeakMap<Project, RowsUnderIds>()
  return (replay) => (project, catalog) => {
    const found = underOldIds.get(project) ?? underIds({ project, dangling: [] }, presentIds(project, ids))
    return Result.flatMap(replay(found.project, catalog), (edited) => {
      if (edited === found.project) return Result.success(project)
      // A row to which the edit has given an id keeps that.
      const isAsFound = (packageId: PackageId, { rowKey, id }: AuthoredDomainInstance) =>
        found.project.getPackage(packageId)?.authoredInstances.get(rowKey)?.id === id
      const newIds = newRowIds(edited, project, isAsFound)
      // The edit is refused, or made in part, because others have taken an id that it gives.
      if (newIds.some((given) => rowsInTheWay(edited, given).length > 0)) return replay(project, catalog)
      const renamed = withFollowingKeys(project, underIds({ ...found, project: edited }, newIds)).project
      underOldIds.set(renamed, { ...found, project: edited })
      return Result.success(renamed)
    })
  }
}

/** An id that follows from its key on disk does so after the edit too, whichever of both has changed the key. */
function withFollowingKeys(disk: Project, rows: RowsUnderIds): RowsUnderIds {
  const effects = changedRows(disk, rows.project)
  const rekeyed = rowsToRekey({ before: disk, after: rows.project, effects }).filter(
    ({ oldId, newId }) => oldId !== newId,
  )
  const ids = Array.from(
    Map.groupBy(rekeyed, ({ packageId }) => packageId),
    ([packageId, moves]): NewRowIds => {
      const taken = takenIdsOfMoves(rows.project, packageId, moves)
      return { packageId, requests: moves.filter(({ rowKey }) => !taken.has(rowKey)) }
    },
  ).filter(({ requests }) => requests.length > 0)
  const moved = underIds(rows, ids)
  // The keys of further rows may hold those that have moved.
  return moved.project === rows.project ? rows : withFollowingKeys(disk, moved)
}

const changedRows = (before: Project, after: Project): readonly RowEffect[] =>
  Array.from(after).flatMap(({ id: packageId, isEditable, authoredInstances }) => {
    const earlier = before.getPackage(packageId)?.authoredInstances
    if (!isEditable || earlier === undefined || earlier === authoredInstances) return []
    return authoredInstances.types.flatMap((type) => {
      const { rows } = authoredInstances.getByType(type)
      if (rows === earlier.getByType(type).rows) return []
      return rows.flatMap((row): readonly RowEffect[] => {
        const { id: rowId, rowKey, values } = row
        const isSame = earlier.get(rowKey) === row
        const propertyIds = [...values.keys()]
        return isSame ? [] : [{ packageId, type, rowKey, rowId, propertyIds, identityMoved: false, causes: [] }]
      })
    })
  })

/** Rows that have come since under one of the old ids stand under another one meanwhile. */
const withFreedIds = (disk: Project, ids: readonly NewRowIds[]): readonly NewRowIds[] =>
  ids.map((given) => {
    const freeing = rowsInTheWay(disk, given).map(({ id, rowKey }) => ({
      rowKey,
      newId: DomainTypeInstanceId.trusted(`${id}-${rowKey}`),
    }))
    return { ...given, requests: [...given.requests, ...freeing] }
  })

/** They stay, and have ids that others get. */
function rowsInTheWay(project: Project, { packageId, requests }: NewRowIds): readonly AuthoredDomainInstance[] {
  const rows = project.getPackage(packageId)?.authoredInstances
  const newIds = new Map(requests.map(({ rowKey, newId }) => [rowKey, newId]))
  const taken = new Set(
    Array.from(newIds).flatMap(([rowKey, newId]) => {
      const type = rows?.get(rowKey)?.type
      return type === undefined ? [] : [rowIdKey(type, newId)]
    }),
  )
  return (rows?.toArray() ?? []).filter(({ type, id, rowKey }) => !newIds.has(rowKey) && taken.has(rowIdKey(type, id)))
}

/** Without rows that are gone by now. */
const presentIds = (project: Project, ids: readonly NewRowIds[]): readonly NewRowIds[] =>
  ids.map(({ packageId, requests }) => {
    const rows = project.getPackage(packageId)?.authoredInstances
    return { packageId, requests: requests.filter(({ rowKey }) => rows?.get(rowKey) !== undefined) }
  })
