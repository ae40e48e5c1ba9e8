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

type RowsEdit = {
  readonly before: Package
  readonly after: Package
  /** The rows that got new ids on the way. */
  readonly moves: Pick<MadeMoves, 'moved' | 'effects' | 'dangling'>
  readonly judgedAgainstHostRows: boolean
}

/** What an edit changed in the rows of a package. Values that followed a new id are left out: they follow it back. */
export function recordInstanceRowsChange({
  before,
  after,
  moves,
  judgedAgainstHostRows,
}: RowsEdit): InstanceRowsChange {
  const isFollowed = followedValues(before, moves)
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
    if (was.id !== is.id) renames.push({ type: is.type, rowKey, oldId: was.id, newId: is.id })
    for (const change of changedValues(was.values, is.values)) {
      if (!isFollowed(rowKey, change)) values.push({ rowKey, ...change })
    }
  }
  const overrides: InstanceRowsChange['overrides'][number][] = []
  const suppressions: InstanceRowsChange['suppressions'][number][] = []
  const movedIds = new Set(
    moves.moved.flatMap(({ type, oldId, newId }) => [rowIdKey(type, oldId), rowIdKey(type, newId)]),
  )
  for (const [{ type, sourceInstanceId }, was, is] of changedOverlays(before, after)) {
    const place = rowIdKey(type, sourceInstanceId)
    if (movedIds.has(place)) continue
    const target = { kind: 'overlay', type, sourceInstanceId } as const
    for (const change of changedValues(was?.overrides, is?.overrides)) {
      if (!isFollowed(place, change)) overrides.push({ target, ...change })
    }
    const [wasSuppressed, isSuppressed] = [was, is].map((overlay) => overlay?.suppressed === true)
    if (isSuppressed !== undefined && wasSuppressed !== isSuppressed) suppressions.push({ target, after: isSuppressed })
  }
  return {
    packageId: after.id,
    judgedAgainstHostRows,
    created,
    deleted,
    renames,
    danglingHolders: moves.dangling,
    values,
    overrides,
    suppressions,
  }
}

export const renamedRowsOf = ({ renames }: Pick<InstanceRowsChange, 'renames'>): readonly RenamedRow[] =>
  renames.map(({ type, rowKey, oldId, newId }) => ({
    from: { kind: 'authored', type, id: oldId, rowKey },
    to: { kind: 'authored', type, id: newId, rowKey },
  }))

type Pairs<Key, Row> = readonly (readonly [key: Key, before: Row | undefined, after: Row | undefined])[]

/** Rows that are another record now, or gone, or new. */
function changedRows(before: Package, after: Package): Pairs<AuthoredDomainInstance['rowKey'], AuthoredDomainInstance> {
  const [rowsBefore, rowsAfter] = [before.authoredInstances, after.authoredInstances]
  return typesOf(rowsBefore, rowsAfter).flatMap((type) =>
    changedEntries(rowsBefore.getByType(type), rowsAfter.getByType(type)),
  )
}

function changedOverlays(
  before: Package,
  after: Package,
): Pairs<Pick<OverlayDomainInstance, 'type' | 'sourceInstanceId'>, OverlayDomainInstance> {
  const [rowsBefore, rowsAfter] = [before.overlayInstances, after.overlayInstances]
  return typesOf(rowsBefore, rowsAfter).flatMap((type) =>
    changedEntries(rowsBefore.getByType(type), rowsAfter.getByType(type)).map(
      ([sourceInstanceId, was, is]) => [{ type, sourceInstanceId }, was, is] as const,
    ),
  )
}

type RowsByType = { readonly types: readonly PackageTypeKey[] }

const typesOf = (before: RowsByType, after: RowsByType): readonly PackageTypeKey[] =>
  before === after ? [] : PackageTypeKey.distinct([...before.types, ...after.types])

type Bucket<Key, Row> = {
  readonly size: number
  readonly get: (key: Key) => Row | undefined
  readonly entries: () => IterableIterator<[Key, Row]>
}

function changedEntries<Key, Row>(before: Bucket<Key, Row>, after: Bucket<Key, Row>): Pairs<Key, Row> {
  if (before === after) return []
  const changed: (readonly [Key, Row | undefined, Row | undefined])[] = []
  // An edit leaves the order, so that nearly all rows stand beside each other.
  const previous = before.entries()
  for (const [key, row] of after.entries()) {
    const beside = previous.next().value
    if (beside !== undefined && beside[1] === row) continue
    const was = before.get(key)
    if (was !== row) changed.push([key, was, row])
  }
  const kept = after.size - changed.filter(([, was]) => was === undefined).length
  if (kept === before.size) return changed
  for (const [key, row] of before.entries()) if (after.get(key) === undefined) changed.push([key, row, undefined])
  return changed
}

type ValueChanged = Pick<InstanceRowsChange['values'][number], 'propertyId' | 'before' | 'after'>

const NO_VALUES: InstanceValues = new Map()

function changedValues(before: InstanceValues = NO_VALUES, after: InstanceValues = NO_VALUES): readonly ValueChanged[] {
  const changed: ValueChanged[] = []
  if (before === after) return changed
  for (const [propertyId, is] of after) {
    const was = before.get(propertyId)
    if (was === undefined) changed.push({ propertyId, after: is })
    else if (!StaticValue.equals(was, is)) changed.push({ propertyId, before: was, after: is })
  }
  for (const [propertyId, was] of before) if (!after.has(propertyId)) changed.push({ propertyId, before: was })
  return changed
}

/** Whether a value is the earlier one with nothing but new ids in it. */
function followedValues(
  { id: packageId }: Package,
  { moved, effects }: RowsEdit['moves'],
): (place: string, change: ValueChanged) => boolean {
  if (moved.length === 0) return () => false
  const newIds = new Map<string, string>(moved.map(({ oldId, newId }) => [oldId, newId]))
  const touched = new Map<string, Set<PropertyId>>()
  for (const effect of effects) {
    if (effect.packageId !== packageId) continue
    const ofRow = entryOf(touched, effect.rowKey ?? rowIdKey(effect.type, effect.rowId), () => new Set<PropertyId>())
    for (const propertyId of effect.propertyIds) ofRow.add(propertyId)
  }
  return (place, { propertyId, before, after }) =>
    before !== undefined &&
    touched.get(place)?.has(propertyId) === true &&
    StaticValue.equals(withNewIds(before, newIds), after)
}

function withNewIds(value: StaticValue, newIds: ReadonlyMap<string, string>): StaticValue {
  if (typeof value === 'string') return newIds.get(value) ?? value
  if (isStaticList(value)) return value.map((element) => withNewIds(element, newIds))
  if (!isStaticObject(value)) return value
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, withNewIds(member, newIds)]))
}
