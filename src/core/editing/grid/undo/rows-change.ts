/*
 * Compares two states of a package and records what differs in its authored rows and overlays.
 * Collections, types and rows that are the same object on both sides are passed over, and what
 * remains is compared value by value. The moves tell which cells changed only because an id did,
 * and those stay out of the record. A row that was copied without a change costs time but adds
 * nothing.
 */
import type { MadeMoves } from '#core/editing/grid/admission/row-moves.ts'
import type { InstanceRowsChange, RenamedRow } from '#core/editing/grid/grid-payload.ts'
import type {
  AuthoredDomainInstance,
  InstanceValues,
  OverlayDomainInstance,
} from '#core/model/instances/instance-records.ts'
import type { Package } from '#core/model/packages/package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { type RowMove, rowIdKey } from '#core/rows/composition/id-changes/id-changes.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import { isStaticList, isStaticObject, StaticValue } from '#core/values/json/static-value.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'

/**
 * Both have to be states of the same package: the effects are picked by the id of `before`, while
 * the record carries the id of `after`.
 */
type RowsEdit = {
  readonly before: Package
  readonly after: Package
  /** The rows that got new ids on the way. */
  readonly moves: Pick<MadeMoves, 'moved' | 'effects' | 'dangling' | 'fitting'>
}

/** What an edit changed in the rows of a package. Values that followed a new id are left out: they follow it back. */
export function recordInstanceRowsChange({ before, after, moves }: RowsEdit): InstanceRowsChange {
  const followed = followedCells(before, moves)
  const newIds = new Map<string, string>(moves.moved.map(({ oldId, newId }) => [oldId, newId]))
  const created: AuthoredDomainInstance[] = []
  const deleted: AuthoredDomainInstance[] = []
  const renames: RowMove[] = []
  const values: InstanceRowsChange['values'][number][] = []
  for (const [rowKey, was, is] of changedRows(before, after)) {
    if (was === undefined) {
      if (is !== undefined) created.push(is)
      continue
    }
    if (is === undefined) {
      deleted.push(was)
      continue
    }
    // A renamed row goes on to the comparison of its values, so one row can appear in both lists.
    if (was.id !== is.id) renames.push({ type: is.type, rowKey, oldId: was.id, newId: is.id })
    const cells = { newIds, followed: followed.get(rowKey) }
    eachChangedValue(was.values, is.values, cells, (change) => values.push({ rowKey, ...change }))
  }
  const overrides: InstanceRowsChange['overrides'][number][] = []
  const suppressions: InstanceRowsChange['suppressions'][number][] = []
  // An overlay that goes along when its row moves from A to B would look like one that is gone and
  // one that is new. Overlays at either id are therefore passed over.
  const movedIds = new Set(
    moves.moved.flatMap(({ type, oldId, newId }) => [rowIdKey(type, oldId), rowIdKey(type, newId)]),
  )
  for (const [{ type, sourceInstanceId }, was, is] of changedOverlays(before, after)) {
    const place = rowIdKey(type, sourceInstanceId)
    if (movedIds.has(place)) continue
    const target = { kind: 'overlay', type, sourceInstanceId } as const
    const cells = { newIds, followed: followed.get(place) }
    eachChangedValue(was?.overrides, is?.overrides, cells, (change) => overrides.push({ target, ...change }))
    // A missing overlay counts as not suppressed, so one that appears with overrides alone records
    // no suppression.
    const [wasSuppressed, isSuppressed] = [was, is].map((overlay) => overlay?.suppressed === true)
    if (isSuppressed !== undefined && wasSuppressed !== isSuppressed) suppressions.push({ target, after: isSuppressed })
  }
  return {
    packageId: after.id,
    created,
    deleted,
    renames,
    danglingHolders: moves.dangling,
    fittingRows: moves.fitting,
    values,
    overrides,
    suppressions,
  }
}

/**
 * The row key is the same on both sides, as a rename changes nothing but the id.
 */
export const renamedRowsOf = ({ renames }: Pick<InstanceRowsChange, 'renames'>): readonly RenamedRow[] =>
  renames.map(({ type, rowKey, oldId, newId }) => ({
    from: { kind: 'authored', type, id: oldId, rowKey },
    to: { kind: 'authored', type, id: newId, rowKey },
  }))

/**
 * Without `before` the row is new, without `after` it is gone. Rows that are the same object in
 * both states are not listed.
 */
type Pairs<Key, Row> = readonly (readonly [key: Key, before: Row | undefined, after: Row | undefined])[]

/** Rows that are another record now, or gone, or new. */
function changedRows(before: Package, after: Package): Pairs<AuthoredDomainInstance['rowKey'], AuthoredDomainInstance> {
  const [rowsBefore, rowsAfter] = [before.authoredInstances, after.authoredInstances]
  return typesOf(rowsBefore, rowsAfter).flatMap((type) =>
    changedEntries(rowsBefore.getByType(type), rowsAfter.getByType(type), ({ rowKey }) => rowKey),
  )
}

function changedOverlays(
  before: Package,
  after: Package,
): Pairs<Pick<OverlayDomainInstance, 'type' | 'sourceInstanceId'>, OverlayDomainInstance> {
  const [rowsBefore, rowsAfter] = [before.overlayInstances, after.overlayInstances]
  return typesOf(rowsBefore, rowsAfter).flatMap((type) =>
    changedEntries(rowsBefore.getByType(type), rowsAfter.getByType(type), (row) => row.sourceInstanceId).map(
      ([sourceInstanceId, was, is]) => [{ type, sourceInstanceId }, was, is] as const,
    ),
  )
}

type RowsByType = { readonly types: readonly PackageTypeKey[] }

/**
 * The same collection on both sides yields no types, which ends the comparison at once. Otherwise
 * the types of both sides count, so that a type whose last row was deleted is still looked at.
 */
const typesOf = (before: RowsByType, after: RowsByType): readonly PackageTypeKey[] =>
  before === after ? [] : PackageTypeKey.distinct([...before.types, ...after.types])

type Bucket<Key, Row> = {
  readonly rows: readonly Row[]
  readonly get: (key: Key) => Row | undefined
}

function changedEntries<Key, Row>(
  before: Bucket<Key, Row>,
  after: Bucket<Key, Row>,
  keyOf: (row: Row) => Key,
): Pairs<Key, Row> {
  // A type whose rows were not touched can share its bucket between both states, which spares the
  // walk through them.
  if (before === after) return []
  const changed: (readonly [Key, Row | undefined, Row | undefined])[] = []
  // An edit leaves the order, so that nearly all rows stand beside each other.
  after.rows.forEach((row, index) => {
    // The cheap test by position comes first. A row that has only shifted fails it, but is then
    // found by its key as the same object and not listed.
    if (before.rows[index] === row) return
    const key = keyOf(row)
    const was = before.get(key)
    if (was !== row) changed.push([key, was, row])
  })
  // Counts the later rows that were there before. With 5 rows before, and 5 after of which 1 is
  // new, 4 were kept, so one is gone and the second walk is needed. If the numbers agree, nothing
  // was deleted. This relies on keys being unique within a bucket.
  const kept = after.rows.length - changed.filter(([, was]) => was === undefined).length
  if (kept === before.rows.length) return changed
  for (const row of before.rows) if (after.get(keyOf(row)) === undefined) changed.push([keyOf(row), row, undefined])
  return changed
}

type ValueChanged = Pick<InstanceRowsChange['values'][number], 'propertyId' | 'before' | 'after'>

const NO_VALUES: InstanceValues = new Map()

type NewIds = {
  readonly newIds: ReadonlyMap<string, string>
  /** The properties of the row whose values followed them. */
  readonly followed: ReadonlySet<PropertyId> | undefined
}

/** Leaves out those that are the earlier value with new ids in it. */
function eachChangedValue(
  before: InstanceValues = NO_VALUES,
  after: InstanceValues = NO_VALUES,
  { newIds, followed }: NewIds,
  visit: (change: ValueChanged) => void,
): void {
  // With A renamed to B, a followed cell that went from A to B is left out, while one that went
  // from A to C is recorded. A followed cell that held X before and after is recorded too, since
  // no new id explains why it is listed as followed.
  const isChanged = (propertyId: PropertyId, was: StaticValue, is: StaticValue): boolean => {
    if (!followed?.has(propertyId)) return !StaticValue.equals(was, is)
    const renamed = withNewIds(was, newIds)
    // A value can be written and follow a new id in one edit, and look as before in the end.
    return !StaticValue.equals(renamed, is) || StaticValue.equals(renamed, was)
  }
  for (const [propertyId, is] of after) {
    const was = before.get(propertyId)
    // A value that was not there before is reported without `before`, and a restore then deletes
    // it.
    if (was === undefined) visit({ propertyId, after: is })
    else if (isChanged(propertyId, was, is)) visit({ propertyId, before: was, after: is })
  }
  // Removed values are missing from the later map, so they need a walk of their own and are
  // reported without `after`.
  for (const [propertyId, was] of before) if (!after.has(propertyId)) visit({ propertyId, before: was })
}

type FollowedCells = ReadonlyMap<string, ReadonlySet<PropertyId>>

/** By row key, or by type and id for what the package changes in rows of others. */
function followedCells({ id: packageId }: Package, { effects }: RowsEdit['moves']): FollowedCells {
  const cells = new Map<string, Set<PropertyId>>()
  for (const { rowKey, type, rowId, propertyIds, ...effect } of effects) {
    // Effects can reach into other packages, but the record is about this one.
    if (effect.packageId !== packageId) continue
    // Several effects on the same row add to one set.
    const ofRow = entryOf(cells, rowKey ?? rowIdKey(type, rowId), () => new Set<PropertyId>())
    for (const propertyId of propertyIds) ofRow.add(propertyId)
  }
  return cells
}

/**
 * Replaces texts that are an id as a whole, at any depth of lists and objects; longer texts that
 * contain an id and the names of members stay. Each text is looked up once, so ids that were
 * swapped come out right: with A to B and B to A, the list A, B becomes B, A.
 */
function withNewIds(value: StaticValue, newIds: ReadonlyMap<string, string>): StaticValue {
  if (typeof value === 'string') return newIds.get(value) ?? value
  if (isStaticList(value)) return value.map((element) => withNewIds(element, newIds))
  if (!isStaticObject(value)) return value
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, withNewIds(member, newIds)]))
}
