/*
 * Checks how restoring JSON reports its first failure: a helper locates the fault relative to the
 * value it was given, and the caller puts its own path before that, so the error ends with the
 * path from the root.
 */
import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { RestoreError } from './restore-error.ts'

/**
 * The guard gives undefined for an object it accepts, so ?? goes on to parse the id; otherwise its
 * failure is the result.
 */
const restorePackage = (json: unknown) =>
  RestoreError.unlessClosedObject(json, 'package', ['id']) ??
  RestoreError.parseAt(['id'], RestoreError.fieldsOf(json).id, PackageId)

test('a failure deep inside is located from the root', () => {
  // The second id fails at ['id'], and traverseArray puts ['packages', 1] before it.
  const restored = RestoreError.traverseArray(['packages'], [{ id: 'game' }, { id: 'my game' }], restorePackage)
  expect(restored).toEqual(
    Result.failure({
      kind: 'restoreError',
      path: ['packages', 1, 'id'],
      problem: { kind: 'invalidComposition', value: 'my game' },
      cause: { kind: 'identifierFormat', subject: 'PackageId', reason: 'containsWhitespace' },
    }),
  )
})

test('a missing field has no value, a wrong one holds the value found', () => {
  const problem = (value: unknown) => {
    const read = RestoreError.textAt(['name'], value)
    return read.kind === 'failure' ? read.error.problem : undefined
  }
  // Keys are compared because toEqual would treat a value of undefined like a missing one.
  expect(Object.keys(problem(undefined) ?? {})).toEqual(['kind', 'expected'])
  expect(problem(null)).toEqual({ kind: 'invalidField', expected: 'text', value: null })
  expect(problem('Game')).toBeUndefined()
  expect(RestoreError.parseAt(['id'], undefined, PackageId)).toEqual(
    Result.failure({ kind: 'restoreError', path: ['id'], problem: { kind: 'invalidField', expected: 'text' } }),
  )
})

// `constructor` fails because the kind is looked up with Object.hasOwn, which ignores inherited
// members.
test.each([
  ['a list', [], []],
  ['an unknown kind', { kind: 'circle' }, ['kind']],
  ['a kind that every object inherits', { kind: 'constructor' }, ['kind']],
  ['a field of another kind', { kind: 'point', width: 1 }, ['width']],
])('a tagged object is refused for %s', (_, value, path) => {
  const refusal = RestoreError.unlessTaggedObject(value, 'shape', { point: [], box: ['width'] }, 'shape kind')
  expect(refusal?.error.path).toEqual(path)
})

test('an absent optional value succeeds with nothing, a null is restored', () => {
  expect(RestoreError.optionalParseAt(['id'], undefined, PackageId)).toEqual(Result.success(undefined))
  expect(RestoreError.optionalParseAt(['id'], null, PackageId).kind).toBe('failure')
})
