import { expect, test } from 'vitest'
import { auditAnswers, cachedCompute, entryOf } from './audited-identity-cache.ts'
import { difference } from './difference.ts'

test('an answer that follows from more than its key is found, and entries of a map are left alone', () => {
  const [answers, lists] = [new Map<string, { sum: number }>(), new Map<string, number[]>()]
  const ask = (price: number) => cachedCompute(answers, 'sword', () => ({ sum: price + 1 }))
  ask(1)
  ask(1)
  entryOf(lists, 'sword', () => []).push(1)
  entryOf(lists, 'sword', () => []).push(2)
  expect(auditAnswers()).toEqual({ count: 1, faults: [] })
  ask(2)
  expect(auditAnswers()).toMatchObject({ count: 1, faults: [expect.stringContaining('.sum differs')] })
})

class Price {
  readonly amount: number
  constructor(amount: number) {
    this.amount = amount
  }
}

const circle = (name: string) => {
  const made: Record<string, unknown> = { name }
  return Object.assign(made, { self: made })
}

test.each([
  [
    'the same members',
    { a: [1, new Map([['b', new Set([2])]])] },
    { a: [1, new Map([['b', new Set([2])]])] },
    undefined,
  ],
  ['an entry of a map inside', { a: new Map([['b', 1]]) }, { a: new Map([['b', 2]]) }, '.a.b'],
  ['another order', new Set([1, 2]), new Set([2, 1]), '.1'],
  ['a missing member', { a: 1 }, {}, ''],
  ['another class', new Price(1), { amount: 1 }, ''],
  ['objects that hold themselves', circle('a'), circle('a'), undefined],
  ['a difference beside such a circle', circle('a'), circle('b'), '.name'],
])('%s', (_, a, b, place) => {
  expect(difference(a, b)).toBe(place)
})
