import { expect, test } from 'vitest'
import type { OwnPropertySource } from '#core/model/bindings/transform-invocation.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { TransformParameterName } from '#core/values/names/names.ts'
import { argumentFrom, handedOnFrom, namedOrOnly } from './argument-sources.ts'
import { UNSELECTED_CALL } from './transform-calls.ts'

const named = (name: string) => ({ name: TransformParameterName.trusted(name) })
const [count, amount, price] = [named('count'), named('amount'), named('price')]

test.each([
  ['the one of the same name', [amount, count], count],
  ['the only one', [amount], amount],
  ['nothing of several', [amount, price], undefined],
  ['nothing when none fits', [], undefined],
])('a value comes from %s', (_, offered, expected) => {
  expect(namedOrOnly('count', offered)).toBe(expected)
})

const propertiesOf = (...names: readonly string[]) =>
  names.map((name) => {
    const source: OwnPropertySource = { kind: 'domainProperty', propertyId: PropertyId.trusted(`prop_${name}`) }
    return { name, source }
  })

test.each([
  [
    'the property of its name',
    argumentFrom('domainProperty', count.name, () => propertiesOf('price', 'count')),
    'prop_count',
  ],
  [
    'no property as long as two fit',
    argumentFrom('domainProperty', count.name, () => propertiesOf('price', 'amount')),
    undefined,
  ],
])('a parameter gets %s', (_, change, propertyId) => {
  expect(change).toEqual(
    propertyId === undefined ? { kind: 'toChoose' } : { kind: 'given', source: { kind: 'domainProperty', propertyId } },
  )
})

test.each([
  ['static', undefined],
  ['actionLiteral', undefined],
  ['placeholder', { kind: 'placeholder', value: '' }],
  ['actionTransformRef', { kind: 'actionTransformRef', invocation: UNSELECTED_CALL }],
] as const)('a parameter begins anew: %s', (kind, source) => {
  expect(argumentFrom(kind, count.name, () => [])).toEqual({ kind: 'given', source })
})

test.each([
  ['a parameter of the same name', 'parameter', [price, count], { kind: 'parameter', sourceParameter: 'count' }],
  ['a parameter that is still to be chosen', 'parameter', [price, amount], { kind: 'parameter' }],
  ['nothing yet', 'static', [count], undefined],
] as const)('a transform hands on %s', (_, kind, offered, expected) => {
  expect(handedOnFrom(kind, count.name, () => offered)).toEqual(expected)
})
