import { expect, test } from 'vitest'
import { z } from 'zod'
import { ownKeyRecord } from './own-key-record.ts'

const prices = ownKeyRecord(z.strictObject({ amount: z.number() }))

test('a record keeps its members in their order, whatever their names', () => {
  const input = JSON.parse('{"b":{"amount":1},"__proto__":{"amount":2}}')
  expect(Object.entries(prices.parse(input))).toEqual(Object.entries(input))
})

test('an invalid member is reported under its key', () => {
  const { error } = prices.safeParse({ sword: { amount: 1 }, shield: { amount: 'x' } })
  expect(error?.issues).toMatchObject([{ code: 'invalid_type', path: ['shield', 'amount'] }])
})

test('a list is no record', () => {
  expect(prices.safeParse([]).error?.issues).toMatchObject([{ path: [], message: 'Expected a record' }])
})
