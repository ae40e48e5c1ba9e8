import { expect, test } from 'vitest'
import { ownRow } from '#core/deploy/rows/views/viewer-rows.ts'
import type { GridColumn } from '#core/editing/grid/grid-payload.ts'
import { translateEnglish } from '#core/messages/english.ts'
import { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { DomainTypeId, DomainTypeInstanceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { cellReaderIn, shownText } from './cell-contents.tsx'

const reader = cellReaderIn('en', translateEnglish, (_, value) => JSON.stringify(value))
const key = PropertyId.trusted('prop_name')
const TEXT = PropertyType.primitive('string')

const shown = (value: StaticValue, propertyType: PropertyType) => {
  const column: GridColumn = { key, name: 'name', propertyType, requirement: Requirement.never() }
  const row = ownRow({
    type: { packageId: PackageId.trusted('game'), domainTypeId: DomainTypeId.trusted('dt_Item') },
    id: DomainTypeInstanceId.trusted('a'),
    rowKey: AuthoredValueRowKey.trusted('row_a'),
    values: new Map([[key, value]]),
  })
  return shownText(row, column, reader)
}

test.each<[string, StaticValue, PropertyType, string]>([
  ['a text where texts per language are expected', 'Sword', { kind: 'localizedString' }, 'Sword'],
  ['a text where several are expected', 'Sword', { kind: 'list', elementType: TEXT }, 'Sword'],
  ['several where one is expected', ['a', 'b'], TEXT, '["a","b"]'],
  ['several languages where one text is expected', { en: 'Sword', ja: '剣' }, TEXT, '{"en":"Sword","ja":"剣"}'],
  ['a list where an action is expected', ['a'], { kind: 'acquireAction' }, '["a"]'],
  ['an empty text where a number is expected', '', { kind: 'primitive', primitiveType: 'int32' }, '""'],
  ['no elements', [], { kind: 'list', elementType: TEXT }, ''],
])('a cell shows %s', (_, value, type, expected) => {
  expect(shown(value, type)).toBe(expected)
})
