import { expect, test } from 'vitest'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { changeOfName, changeOfProperty, newProperty, orderWith } from './property-changes.ts'

const [first, second, third] = ['prop_1', 'prop_2', 'prop_3'].map((id) => PropertyId.trusted(id)) as [
  PropertyId,
  PropertyId,
  PropertyId,
]
const advanced = { isSimple: false, language: 'ja' }
const simple = { isSimple: true, language: 'ja' }

test('in simple mode a new property has its title in the language of the window, and goes to Unity', () => {
  expect(newProperty(first, '価格', simple)).toEqual({
    id: first,
    name: '価格',
    titleLanguage: 'ja',
    preferredHint: 'assetDelivery',
  })
  expect(newProperty(first, 'price', advanced)).toEqual({ id: first, name: 'price' })
})

test('in simple mode a property without a binding goes to Unity when it changes', () => {
  expect(changeOfProperty({ name: 'price' }, simple)).toEqual({ name: 'price', preferredHint: 'assetDelivery' })
  expect(changeOfProperty({ name: 'price' }, advanced)).toEqual({ name: 'price' })
})

test('a new name in simple mode is the title as people read it, and no name for the code', () => {
  const property = { localizedDisplay: { 'ja-JP': { label: '値段' } } }
  expect(changeOfName(property, '価格', simple)).toEqual({ localizedDisplay: { 'ja-JP': { label: '価格' } } })
  expect(changeOfName(property, 'price', advanced)).toEqual({ name: 'price' })
})

test.each([
  ['down', first, 1, [second, first, third]],
  ['up', third, 0, [third, first, second]],
  ['above the first one', first, -1, undefined],
  ['below the last one', third, 3, undefined],
])('a property moves %s', (_, id, place, expected) => {
  expect(orderWith([first, second, third], id, place)).toEqual(expected)
})
