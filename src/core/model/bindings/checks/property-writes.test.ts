import { expect, test } from 'vitest'
import { DomainTypeId, MasterDataResourceId, PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import {
  groupUserWrites,
  type PropertyWriter,
  PropertyWriterConflict,
  ReadBackOverwrite,
  type UserDataWriter,
} from './property-writes.ts'

const packageId = PackageId.trusted('base')
const userData = (name: string) => ({
  resourceKind: 'userData' as const,
  packageId,
  resourceId: UserDataResourceId.trusted(`ud_${name}`),
  propertyName: 'owned',
})
const key = (name: string): UserDataWriter => ({ ...userData(name), kind: 'keyProjection', parameterName: 'itemName' })
const existence = (name: string): UserDataWriter => ({ ...userData(name), kind: 'existence' })
const price: PropertyWriter = {
  resourceKind: 'masterData',
  packageId,
  resourceId: MasterDataResourceId.trusted('md_items'),
  parameterName: 'price',
}
const icon: PropertyWriter = {
  resourceKind: 'assetDelivery',
  packageId,
  domainTypeId: DomainTypeId.trusted('dt_Item'),
  domainTypeName: 'Item',
}

const nameOf = (writer: PropertyWriter) =>
  writer.resourceKind === 'userData' ? `${writer.kind} ${writer.resourceId}` : writer.resourceKind
const conflictsOf = (...origins: PropertyWriter[]) =>
  PropertyWriterConflict.among(origins.map((origin) => ({ targetKey: 'owned', origin }))).map(
    ({ writer, other }) => `${nameOf(writer)} / ${nameOf(other)}`,
  )

test('values that are read back may share a property, master data may not join them', () => {
  expect(conflictsOf(key('a'), key('b'))).toEqual([])
  expect(conflictsOf(price, key('a'), key('b'), price)).toEqual([
    'keyProjection ud_a / masterData',
    'keyProjection ud_b / masterData',
  ])
})

test('a flag shares its property with nothing', () => {
  expect(conflictsOf(key('a'), existence('b'), icon, existence('c'))).toEqual([
    'existence ud_b / assetDelivery',
    'existence ud_c / assetDelivery',
    'keyProjection ud_a / assetDelivery',
    'existence ud_b / keyProjection ud_a',
    'existence ud_b / existence ud_c',
    'existence ud_c / keyProjection ud_a',
  ])
})

test('properties without player data have no group, and a repeated write counts once', () => {
  const zuqRef: UserDataWriter = { ...userData('a'), kind: 'zuqRef', parameterName: 'itemName', keyName: 'itemName' }
  const groups = groupUserWrites([
    { targetKey: 'price', origin: price },
    { targetKey: 'owned', origin: price },
    { targetKey: 'owned', origin: key('a') },
    { targetKey: 'owned', origin: { ...key('a'), propertyName: 'shown otherwise' } },
    { targetKey: 'owned', origin: zuqRef },
  ])
  expect([...groups]).toEqual([['owned', [key('a'), zuqRef, price]]])
})

/** Writers such as "a1": a letter for the assignment; those in capitals read back their own key. */
const overwrites = (...writers: string[]) =>
  ReadBackOverwrite.pairs(
    { propertyName: 'count', writers },
    (writer) => writer.charAt(0).toLowerCase(),
    (writer) => /^[A-Z]/.test(writer),
  ).map(({ writer, competitor, assignedTogether, keptWhenLoaded }) =>
    [writer, competitor, assignedTogether && 'together', keptWhenLoaded && 'kept'].filter(Boolean).join(' '),
  )

test.each([
  ['the last of one assignment wins', ['a1', 'a2', 'a3'], ['a1 a3 together kept', 'a2 a3 together kept']],
  ['the last assignment wins', ['a1', 'b1', 'c1'], ['a1 c1 kept', 'b1 c1 kept']],
  ['a writer of its own key comes last and hides who is kept', ['a1', 'b1', 'C1'], ['a1 b1']],
  ['writers of their own keys agree', ['A1', 'A2', 'B1'], []],
  ['both kinds of pairs', ['a1', 'b1', 'a2'], ['a1 a2 together kept', 'a2 b1 kept']],
])('%s', (_, writers, expected) => {
  expect(overwrites(...writers)).toEqual(expected)
})
