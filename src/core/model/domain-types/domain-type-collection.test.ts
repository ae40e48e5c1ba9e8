import { expect, test } from 'vitest'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { DomainTypeName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { STORED_TYPES } from '#fixtures/stored-types.ts'
import { OverlayDomainType } from './domain-type.ts'
import { DomainTypeCollection } from './domain-type-collection.ts'
import { restoreDomainType } from './restore-domain-type.ts'

const item = Result.unwrap(restoreDomainType(STORED_TYPES.local))
const source = { packageId: 'base', domainTypeId: 'dt_Item' }
const overlay = (id: string, name: string) =>
  Result.unwrap(restoreDomainType({ ...STORED_TYPES.overlay, id, name, source }))
const types = Result.unwrap(DomainTypeCollection.from([item, overlay('dt_Event', 'EventItem')]))

test('types are found by id, name and kind', () => {
  expect(types.getLocalById(item.id)).toBe(item)
  expect(types.getLocalById(DomainTypeId.trusted('dt_Event'))).toBeUndefined()
  expect(types.findByDeclarationName(DomainTypeName.trusted('EventItem'))?.id).toBe('dt_Event')
  expect(types.getOverlayTypes().map(({ id }) => id)).toEqual(['dt_Event'])
})

test.each([
  ['a taken id', types.addNew(overlay('dt_Item', 'Other')), { entity: 'DomainTypeId', value: 'dt_Item' }],
  ['a taken name', types.addNew(overlay('dt_Other', 'Item')), { entity: 'DomainTypeName', value: 'Item' }],
  ['the name of another type', types.replace(overlay('dt_Event', 'Item')), { entity: 'DomainTypeName', value: 'Item' }],
  ['a change of a missing type', types.replace(overlay('dt_Gone', 'Gone')), { entity: 'DomainType', key: 'dt_Gone' }],
  ['the removal of a missing type', types.remove(DomainTypeId.trusted('dt_Gone')), { entity: 'DomainType' }],
])('the collection refuses %s', (_, result, error) => {
  expect(result).toMatchObject({ kind: 'failure', error })
})

test('a type may keep its name when it is replaced', () => {
  expect(Result.unwrap(types.replace(item))).toBe(types)
  expect(Result.unwrap(types.replace({ ...item, singleEntry: true })).get(item.id)?.singleEntry).toBe(true)
})

test('a new overlay adds nothing', () => {
  const stored = overlay('dt_Event', 'EventItem')
  if (stored.kind === 'local') throw new Error('an overlay was restored as a local type')
  expect(OverlayDomainType.empty(stored)).toEqual(stored)
})
