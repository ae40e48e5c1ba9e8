import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { Package } from '#core/model/packages/package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { CoreError, type NotFoundError } from '#core/values/errors/core-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import type { DomainTypeInstanceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

/** Whatever refers to the old id of a row has to name the new one. */
export type InstanceIdChange = {
  /** The type at the root. */
  readonly type: PackageTypeKey
  readonly oldId: DomainTypeInstanceId
  readonly newId: DomainTypeInstanceId
}

/** By the text of the type, then by old id. */
export type PreparedIdChanges = ReadonlyMap<string, ReadonlyMap<DomainTypeInstanceId, InstanceIdChange>>

export function prepareInstanceIdChanges(changes: Iterable<InstanceIdChange>): PreparedIdChanges {
  const prepared = new Map<string, Map<DomainTypeInstanceId, InstanceIdChange>>()
  for (const change of changes) {
    const { type, oldId, newId } = change
    if (oldId === newId) continue
    const ofType = entryOf(
      prepared,
      PackageTypeKey.toKeyString(type),
      () => new Map<DomainTypeInstanceId, InstanceIdChange>(),
    )
    if (entryOf(ofType, oldId, () => change).newId !== newId) {
      invariantViolation(`instance id '${oldId}' of '${type.domainTypeId}' is reassigned to two new ids`)
    }
  }
  return prepared
}

export const idChangeOf = (
  changes: PreparedIdChanges,
  type: PackageTypeKey,
  id: DomainTypeInstanceId,
): InstanceIdChange | undefined => changes.get(PackageTypeKey.toKeyString(type))?.get(id)

export type InstanceIdRequest = { readonly rowKey: AuthoredValueRowKey; readonly newId: DomainTypeInstanceId }

export type RowMove = InstanceIdChange & Pick<InstanceIdRequest, 'rowKey'>

/** The rows that leave one id. */
export type MoveGroup = Pick<InstanceIdChange, 'type' | 'oldId'> & {
  readonly rowKeys: readonly AuthoredValueRowKey[]
  /** Each once. */
  readonly newIds: readonly DomainTypeInstanceId[]
}

/** By `rowIdKey` of type and old id. */
export type MoveGroups = ReadonlyMap<string, MoveGroup>

type MovePlan = {
  /** Without the requests that change nothing. */
  readonly moved: readonly RowMove[]
  readonly groups: MoveGroups
}

export const rowIdKey = (type: PackageTypeKey, id: DomainTypeInstanceId): string =>
  `${PackageTypeKey.toKeyString(type)}/${id}`

/** One edit gives two ids to a row. */
type DuplicateInstanceReassignment = {
  readonly kind: 'duplicateInstanceReassignment'
  readonly rowKey: AuthoredValueRowKey
}

export type MoveRequestRefusal = NotFoundError | DuplicateInstanceReassignment

export function planMoves(pkg: Package, requests: Iterable<InstanceIdRequest>): Result<MovePlan, MoveRequestRefusal> {
  const seen = new Set<AuthoredValueRowKey>()
  const requested = Result.traverse(requests, ({ rowKey, newId }): Result<RowMove, MoveRequestRefusal> => {
    const row = pkg.authoredInstances.get(rowKey)
    if (row === undefined) return Result.failure(CoreError.notFound('Authored instance', rowKey))
    if (seen.has(rowKey)) return Result.failure({ kind: 'duplicateInstanceReassignment', rowKey })
    seen.add(rowKey)
    return Result.success({ type: row.type, rowKey, oldId: row.id, newId })
  })
  return Result.map(requested, (moves) => {
    const moved = moves.filter(({ oldId, newId }) => oldId !== newId)
    const groups = Array.from(
      Map.groupBy(moved, ({ type, oldId }) => rowIdKey(type, oldId)),
      ([key, [first, ...others]]): [string, MoveGroup][] => {
        if (first === undefined) return []
        const { type, oldId } = first
        const group = [first, ...others]
        const newIds = [...new Set(group.map(({ newId }) => newId))]
        return [[key, { type, oldId, rowKeys: group.map(({ rowKey }) => rowKey), newIds }]]
      },
    )
    return { moved, groups: new Map(groups.flat()) }
  })
}
