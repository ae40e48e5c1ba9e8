/*
 * Pins how `Result` stops early: the first failure ends the work and is handed back, and only
 * `unwrapInvariant` turns one into an exception.
 */
import { expect, test, vi } from 'vitest'
import { Result } from './result.ts'

/**
 * Gives a step, not a result, because `combine` calls its steps itself.
 */
const refuse = (reason: string) => () => Result.failure({ kind: 'refused', reason })

test('combine gives a record of the steps, or the first failure without running later steps', () => {
  expect(Result.combine({ a: () => Result.success(1), b: () => Result.success('x') })).toEqual(
    Result.success({ a: 1, b: 'x' }),
  )
  const later = vi.fn(() => Result.success(3))
  // `d` would fail too, so getting 'second' shows that failures are not gathered.
  expect(Result.combine({ a: () => Result.success(1), b: refuse('second'), c: later, d: refuse('fourth') })).toEqual(
    Result.failure({ kind: 'refused', reason: 'second' }),
  )
  expect(later).not.toHaveBeenCalled()
})

test('traverse stops at the first failure', () => {
  const visited: number[] = []
  const result = Result.traverse([0, 1, 2, 3, 4], (item) => {
    visited.push(item)
    return item === 2 ? Result.failure('two') : Result.success(item)
  })
  expect(result).toEqual(Result.failure('two'))
  expect(visited).toEqual([0, 1, 2])
  // With no elements the visitor is not called, so even one that always fails gives a success.
  expect(Result.traverse([], () => Result.failure('never'))).toEqual(Result.success([]))
})

test('a failure passes through map as the same object, extras included', () => {
  const failure = { ...Result.failure('no'), warnings: ['w'] }
  // `toBe` rules out a rebuilt failure, which would lose `warnings`.
  expect(Result.map(failure, () => 1)).toBe(failure)
})

test('unwrapInvariant throws with its statement', () => {
  expect(() => Result.unwrapInvariant(Result.failure('no'), 'the package revision is registered')).toThrow(
    'the package revision is registered',
  )
})
