/*
 * Pins the exact JSON text that results when raw values are normalized and then formatted, so a
 * change of member order, spacing or quoting fails here.
 */
import { expect, test } from 'vitest'
import { PropertyName } from '#core/values/names/names.ts'
import { CompositeKeyMetadata } from './composite-key-metadata.ts'

test('the text tells each member of a key in the type that the game reads', () => {
  const members = Object.entries({ slot: 7, shop: 'east.7', isRare: true }).map(([name, stored]) => {
    const value = CompositeKeyMetadata.normalizeMemberValue(stored)
    if (value === undefined) throw new Error(`${name} has no value`)
    return { name: PropertyName.trusted(name), value }
  })
  expect(CompositeKeyMetadata.format(members)).toBe(
    '{"slot":{"present":true,"value":7},"shop":{"present":true,"value":"east.7"},"isRare":{"present":true,"value":true}}',
  )
  // A fraction, an empty text, null and a list each give undefined, so a caller has to check
  // before it formats.
  expect([1.5, '', null, ['a']].map(CompositeKeyMetadata.normalizeMemberValue)).toEqual(Array(4).fill(undefined))
})
