import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { Requirement } from './requirement.ts'
import { MAX_REQUIREMENT_CONDITION_DEPTH } from './requirement-condition.ts'

const set = { kind: 'isSet', propertyName: 'a' }
const conditional = (condition: unknown) => ({ kind: 'conditional', requiredWhenMet: true, condition })

const nested = (depth: number): unknown => (depth === 0 ? set : { kind: 'not', child: nested(depth - 1) })

test('a stored requirement is restored, also when it uses one condition twice', () => {
  const stored = conditional({ kind: 'and', children: [set, { kind: 'not', child: set }] })
  expect(Requirement.restore(stored)).toEqual(Result.success(stored))
  expect(Result.unwrap(Requirement.restore({ kind: 'always' }))).toBe(Requirement.always())
  expect(Result.unwrap(Requirement.restore({ kind: 'never' }))).toBe(Requirement.never())
  expect(Requirement.restore(conditional(nested(MAX_REQUIREMENT_CONDITION_DEPTH - 1))).kind).toBe('success')
})

const circular: Record<string, unknown> = { kind: 'not' }
circular.child = circular

test.each([
  ['an unknown kind', { kind: 'sometimes' }, ['kind'], { expected: 'always, never or conditional' }],
  ['a text for a flag', { ...conditional(set), requiredWhenMet: 'true' }, ['requiredWhenMet'], {}],
  [
    'an empty junction',
    conditional({ kind: 'and', children: [] }),
    ['condition', 'children'],
    { expected: 'non-empty condition list' },
  ],
  [
    'an object as literal',
    conditional({ kind: 'or', children: [set, { kind: 'eq', propertyName: 'a', value: {} }] }),
    ['condition', 'children', 1, 'value'],
    { expected: 'string, number or boolean' },
  ],
  ['a field too many', conditional({ kind: 'gt', propertyName: 'a', value: 1, unit: 'x' }), ['condition', 'unit'], {}],
  ['a circle', conditional(circular), ['condition', 'child'], { reason: 'circularReference' }],
  [
    'a tree that is too deep',
    conditional(nested(MAX_REQUIREMENT_CONDITION_DEPTH)),
    ['condition', ...Array(MAX_REQUIREMENT_CONDITION_DEPTH).fill('child')],
    { reason: 'depthLimitExceeded' },
  ],
])('%s is refused where it stands', (_, stored, path, problem) => {
  expect(Requirement.restore(stored)).toMatchObject({ kind: 'failure', error: { path, problem } })
})
