/*
 * Pins down by object identity what the weak chain cache and the list of recent variants give
 * back.
 */
import { expect, test } from 'vitest'
import { cachedComputeWeakChain, recentVariant, WeakChainCache } from './identity-cache.ts'

test('a value is remembered for exactly its inputs, their order and the text', () => {
  // `equalToA` has the same content as `a` but is another object, so it has to get an answer of
  // its own.
  const [a, b, equalToA] = [{}, {}, {}]
  const questions: [object[], string][] = [
    [[a, b], ''],
    [[a, b], 'closure'],
    [[b, a], ''],
    [[equalToA, b], ''],
    [[a], ''],
    [[a, b, b], ''],
    [[], ''],
  ]
  const cache = new WeakChainCache<object>()
  const ask = () => questions.map(([inputs, text]) => cachedComputeWeakChain(cache, inputs, text, () => ({})))

  const answers = ask()
  expect(new Set(answers).size).toBe(questions.length)
  // A miss would compute a fresh object, so `toBe` holds only when the answer was remembered.
  ask().forEach((answer, index) => {
    expect(answer).toBe(answers[index])
  })
})

test('of many variants those that were used last are remembered', () => {
  const variants: { readonly key: string }[] = []
  const ask = (key: string) =>
    recentVariant({ variants, limit: 2, matches: (variant) => variant.key === key, compute: () => ({ key }) })

  const first = ask('first')
  ask('second')
  expect(ask('first')).toBe(first)
  // The limit is two and 'first' was used after 'second', so 'third' pushes out 'second'.
  ask('third')
  expect(ask('first')).toBe(first)
  expect(variants.map(({ key }) => key)).toEqual(['first', 'third'])
})
