import { expect, test } from 'vitest'
import { DomainTypeId, DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { AuthoredInstanceCollection, authoredRowsById, OverlayInstanceCollection } from './instance-collections.ts'
import { AuthoredValueRowKey, restoreAuthored, restoreOverlay } from './instance-records.ts'

const base = PackageId.trusted('base')
const price = PropertyId.trusted('prop_price')
const item = typeOf('dt_Item')
const shop = typeOf('dt_Shop')
const sword = authored(item, 'sword', 5)
const bow = authored(item, 'bow', 3)
const market = authored(shop, 'market', 0)
const rows = Result.unwrap(AuthoredInstanceCollection.from([sword, market, bow]))

test('rows are held by type, in stored order', () => {
  expect(rows.types).toEqual([item, shop])
  expect(rows.getByType({ ...item }).toArray()).toEqual([sword, bow])
  expect(rows.getByType(typeOf('dt_Quest')).isEmpty).toBe(true)
  expect(rows.get(bow.rowKey)).toBe(bow)
  expect(rows.size).toBe(3)
})

test('an edit of rows leaves the rows of other types as they were', () => {
  const cheaper = new Map([[price, 1]])
  const edited = Result.unwrap(rows.withValues(new Map([[sword.rowKey, cheaper]])))
  expect(edited.getByType(shop)).toBe(rows.getByType(shop))
  expect(edited.getByType(item).toArray()).toEqual([{ ...sword, values: cheaper }, bow])
  expect(edited.get(bow.rowKey)).toBe(bow)
  expect(rows.get(sword.rowKey)).toBe(sword)
})

test('an edit that changes nothing gives the same collection', () => {
  expect(Result.unwrap(rows.withValues(new Map([[sword.rowKey, new Map([[price, 5]])]])))).toBe(rows)
  expect(rows.withUpserted([sword, market])).toBe(rows)
  expect(rows.withRemovedKeys([AuthoredValueRowKey.trusted('row_ghost')])).toBe(rows)
  expect(rows.removeByType(typeOf('dt_Quest'))).toBe(rows)
  expect(Result.unwrap(rows.renamePackageId(PackageId.trusted('event'), base))).toBe(rows)
})

test('values for a row that is not there are refused', () => {
  expect(rows.withValues(new Map([[AuthoredValueRowKey.trusted('row_ghost'), new Map()]]))).toMatchObject({
    error: { kind: 'notFound', key: 'row_ghost' },
  })
})

test('two rows of a package never share a row key, whatever their types', () => {
  const twin = { ...sword, type: shop }
  const refusal = { error: { kind: 'duplicate', entity: 'AuthoredInstanceRowKey', value: 'row_sword' } }
  expect(AuthoredInstanceCollection.from([sword, twin])).toMatchObject(refusal)
  expect(rows.addNew([twin])).toMatchObject(refusal)
  expect(rows.withUpserted([twin]).toArray()).toEqual([bow, market, twin])
})

test('rows come and go, and the last one takes its type along', () => {
  const ring = authored(item, 'ring', 9)
  const added = Result.unwrap(rows.addNew([ring]))
  expect(added.get(ring.rowKey)).toBe(ring)
  const removed = added.withRemovedKeys([market.rowKey, sword.rowKey])
  expect(removed.types).toEqual([item])
  expect(removed.toArray()).toEqual([bow, ring])
  expect(removed.get(market.rowKey)).toBeUndefined()
  expect(removed.removeByType(item)).toBe(AuthoredInstanceCollection.empty())
})

test('rows that share an id are found together', () => {
  const second = { ...bow, id: sword.id }
  const bucket = rows.withUpserted([second]).getByType(item)
  expect(authoredRowsById(bucket).get(sword.id)).toEqual([sword, second])
})

test('a new package id reaches the types of all rows', () => {
  const renamed = Result.unwrap(rows.renamePackageId(base, PackageId.trusted('core')))
  expect(renamed.types.map(({ packageId }) => packageId)).toEqual(['core', 'core'])
  expect(renamed.getByType({ ...item, packageId: PackageId.trusted('core') }).size).toBe(2)
})

test('a package overrides a row of another one once', () => {
  const overlay = override('sword', { prop_price: 3 })
  expect(OverlayInstanceCollection.from([overlay, { ...overlay, type: shop }])).toMatchObject({ kind: 'success' })
  expect(OverlayInstanceCollection.from([overlay, override('sword', {})])).toMatchObject({
    error: { kind: 'duplicate', value: 'sword' },
  })
})

test('a record that is left without effect goes, but for that of a hidden row', () => {
  const hidden = { ...override('bow', { prop_price: 3 }), suppressed: true }
  const sword = override('sword', { prop_price: 3 })
  const overlays = Result.unwrap(OverlayInstanceCollection.from([sword, hidden]))
  const reset = overlays.withStates([sword, hidden].map((overlay) => ({ ...overlay, overrides: new Map() })))
  expect(reset.toArray()).toEqual([{ ...hidden, overrides: new Map() }])
  expect(reset.withStates([override('sword', {})])).toBe(reset)
})

test('overrides whose rows get one id are refused', () => {
  const overlays = Result.unwrap(OverlayInstanceCollection.from([override('sword', {}), override('bow', {})]))
  const moved = overlays.mapRows((overlay) => ({ ...overlay, sourceInstanceId: DomainTypeInstanceId.trusted('axe') }))
  expect(moved).toMatchObject({ error: { kind: 'duplicate', value: 'axe' } })
})

function typeOf(id: string) {
  return { packageId: base, domainTypeId: DomainTypeId.trusted(id) }
}

function authored(type: ReturnType<typeof typeOf>, id: string, value: number) {
  return Result.unwrap(restoreAuthored({ type, id, rowKey: `row_${id}`, values: { prop_price: value } }))
}

function override(sourceInstanceId: string, overrides: Record<string, number>) {
  return Result.unwrap(restoreOverlay({ type: typeOf('dt_Item'), sourceInstanceId, overrides, suppressed: false }))
}
