/*
 * Pins down how the member changes of UI component items behave, above all where a change does not
 * fit the kind of item or empties a member. The table pairs the result of one call with the item
 * expected; the second test follows the arguments of a button through adding, replacing and
 * removing.
 */
import { expect, test } from 'vitest'
import {
  emptyUiComponentItem,
  type UiComponentItem,
  type UiComponentItemKind,
} from '#core/model/ui-components/component-item.ts'
import { type UiTableBandSource, UiValueSource } from '#core/model/ui-components/value-source.ts'
import { PropertyId, UiComponentItemId } from '#core/values/names/identifiers.ts'
import { withArgument, withBand, withDescription, withFallback, withSource } from './item-members.ts'

/**
 * Starts from the empty item of the kind with a fixed id, so two items of one kind differ only in
 * the members given here.
 */
const itemOf = (kind: UiComponentItemKind, members: object = {}): UiComponentItem => ({
  ...emptyUiComponentItem(kind, UiComponentItemId.trusted('a')),
  ...members,
})
const [label, gauge, image, value] = [itemOf('label'), itemOf('gauge'), itemOf('image'), itemOf('value')]
const cost = UiValueSource.property(PropertyId.trusted('prop_cost'))
/**
 * Passing unset is how a caller takes a value away: min and an argument vanish, while max stays as
 * a member that holds unset.
 */
const { unset } = UiValueSource
const band: UiTableBandSource = { kind: 'tableBand', table: cost, position: unset, edge: 'upper' }

test.each([
  ['a label shows another value', withSource(label, 'source', cost), { ...label, source: cost }],
  ['a gauge gets a lowest value', withSource(gauge, 'min', cost), { ...gauge, min: cost }],
  ['and loses it', withSource(itemOf('gauge', { min: cost }), 'min', unset), gauge],
  ['no other member is lost by that', withSource(gauge, 'max', unset), { ...gauge, max: unset }],
  ['a label has no highest value', withSource(label, 'max', cost), label],
  [
    'the other end of a band',
    withBand(itemOf('gauge', { max: band }), 'max', { edge: 'lower' }),
    { ...gauge, max: { ...band, edge: 'lower' } },
  ],
  ['a gauge without a band has no end of one', withBand(gauge, 'max', { edge: 'lower' }), gauge],
  ['a note for the team', withDescription(label, ' new '), { ...label, description: 'new' }],
  ['which is emptied', withDescription({ ...label, description: 'new' }, ' '), label],
  ['a text for no value', withFallback(label, '–'), { ...label, fallbackText: '–' }],
  ['and a picture', withFallback(image, 'none'), { ...image, fallback: 'none' }],
  ['which is emptied, too', withFallback(itemOf('image', { fallback: 'none' }), ''), image],
  ['a plain value has none', withFallback(value, '–'), value],
])('%s', (_, item, expected) => {
  // toEqual treats a member that is undefined like a missing one, so a fallback cleared to
  // undefined still matches an item without it.
  expect(item).toEqual(expected)
})

test('a press hands over one value for each parameter', () => {
  const button = itemOf('buttonAction')
  // Narrows the type, as withArgument accepts only button items.
  if (button.kind !== 'buttonAction') throw new Error('expected a button')
  const two = withArgument(withArgument(button, 'count', cost), 'price', cost)
  // count is replaced where it stands and keeps its place before price; it is not added a second
  // time.
  expect(withArgument(two, 'count', band).arguments).toEqual([
    { parameterName: 'count', source: band },
    { parameterName: 'price', source: cost },
  ])
  expect(withArgument(two, 'count', unset).arguments).toEqual([{ parameterName: 'price', source: cost }])
})
