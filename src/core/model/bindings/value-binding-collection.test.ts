import { expect, test } from 'vitest'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { STORED_BINDINGS } from '#fixtures/stored-bindings.ts'
import { restoreBinding } from './restore-binding.ts'
import type { ValueBinding } from './value-binding.ts'
import { ValueBindingCollection } from './value-binding-collection.ts'

/** "price 5" is a constant, "price" alone leaves the parameter out. */
const binding = (text: string): ValueBinding => {
  const [parameterName, value] = text.split(' ')
  const kind = value === undefined ? 'skip' : 'static'
  return Result.unwrap(restoreBinding({ kind, parameterName, ...(value === undefined ? {} : { value }) }))
}
const collection = (...texts: string[]) => ValueBindingCollection.of(texts.map(binding))
const restored = (...stored: object[]) =>
  ValueBindingCollection.of(stored.map((one) => Result.unwrap(restoreBinding(one))))

test('of several bindings of a parameter the last that fills it takes effect', () => {
  const bindings = collection('a 1', 'b', 'a 2', 'b', 'a', 'c 1')
  expect(bindings.preferredBindings.toArray()).toEqual([binding('a 2'), binding('b'), binding('c 1')])
  expect(bindings.preferredBindings).toBe(bindings.preferredBindings)
  expect(bindings.preferredBindings.preferredBindings).toBe(bindings.preferredBindings)
})

test('bindings that did not change stay the stored objects', () => {
  const stored = collection('a 1', 'b 1')
  expect(collection('a 1', 'b 1').reusingEqualFrom(stored)).toBe(stored)
  const [first, second] = collection('b 1', 'a 2').reusingEqualFrom(stored)
  expect(first).toBe(stored.toArray()[1])
  expect(second).toEqual(binding('a 2'))
})

const shop = DomainTypeId.trusted('dt_Shop')
const ofShop = (kind: string) => ({ kind, typeId: shop, ...(kind === 'local' ? {} : { firstHopPackageId: 'base' }) })
const read = (kind: string) => ({
  scopes: [],
  terminal: { kind: 'direct', mountPath: ofShop(kind), propertyId: 'prop_name' },
})

test('a deleted type takes its reads along, but not those of a dependency’s type of the same id', () => {
  const { domainProperty, domainProperties, expression, transformDecode, zuqRef } = STORED_BINDINGS
  const [own, foreign] = [read('local'), read('dependency')]
  const kept = restored(
    { ...domainProperty, source: foreign },
    { ...domainProperty, source: { ...own, scopes: STORED_BINDINGS.domainPropertyKey.source.scopes } },
    { ...domainProperties, sources: [foreign] },
    expression,
  )
  expect(kept.withClearedLocalTypeRefs(shop)).toBe(kept)
  const cleared = restored(
    { ...domainProperty, source: own },
    { ...domainProperties, sources: [own, foreign] },
    { ...expression, expression: 'SUM("dt_Shop", "prop_price")', inlineElements: [] },
    { ...zuqRef, keyMappings: [{ ...zuqRef.keyMappings[0], targetMountPath: ofShop('local') }] },
    transformDecode,
  ).withClearedLocalTypeRefs(shop)
  expect(cleared.toArray()).toEqual([{ ...domainProperties, sources: [foreign] }])
})
