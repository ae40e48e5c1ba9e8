/*
 * Checks the three outcomes of a condition, the order in which conditions are settled, and how a
 * property that does not apply affects those that read it. The conditions are written as text and
 * parsed, so the tables rely on the condition language as well.
 */
import { expect, test } from 'vitest'
import {
  buildRequirementContext,
  type ConditionValue,
  conditionOrder,
  evaluateCondition,
  INDETERMINATE,
} from './condition-evaluation.ts'
import { parseRequirementCondition } from './condition-language.ts'
import { Requirement } from './requirement.ts'

const condition = (text: string) => {
  const parsed = parseRequirementCondition(text)
  // Without this a mistyped condition would go on as undefined and fail somewhere less telling.
  if (parsed === undefined) throw new Error(`${text} is no condition`)
  return parsed
}
const when = (text: string) => Requirement.conditional(condition(text), true)

/**
 * There is no entry for 'absent': the rows that name it read a missing property, which counts as
 * null, whereas 0 and false are values.
 */
const context = new Map<string, ConditionValue>([
  ['zero', 0],
  ['no', false],
  ['text', 'x'],
  ['five', 5],
  ['bound', INDETERMINATE],
])

test.each([
  ['{zero} != null', 'met'],
  ['{no} != null', 'met'],
  ['{absent} != null', 'notMet'],
  ['{absent} == null', 'met'],
  ['{absent} == ""', 'met'],
  ['{absent} != ""', 'notMet'],
  ['{absent} == 0', 'notMet'],
  ['{absent} != 0', 'met'],
  ['{absent} < 1', 'notMet'],
  ['{text} == "x"', 'met'],
  ['{five} == "5"', 'notMet'],
  ['{five} > 5', 'notMet'],
  ['{five} >= 5', 'met'],
  ['{five} < 5', 'notMet'],
  ['{five} <= 5', 'met'],
  ['{bound} == "x"', 'indeterminate'],
  ['{bound} != null', 'indeterminate'],
  ['not {bound}', 'indeterminate'],
  ['{bound} and {text} == "y"', 'notMet'],
  ['{bound} and {text} == "x"', 'indeterminate'],
  ['{bound} or {text} == "x"', 'met'],
  ['{bound} or {text} == "y"', 'indeterminate'],
  ['not ({text} == "x" and {five} == 5)', 'notMet'],
])('%s is %s', (text, outcome) => {
  expect(evaluateCondition(condition(text), context)).toBe(outcome)
})

test('conditions are ordered behind those that they read, and circles are marked', () => {
  const order = conditionOrder([
    { name: 'last', requirement: when('{middle} == 1 and {always} == 1') },
    { name: 'middle', requirement: when('{first} == 1') },
    { name: 'first', requirement: when('{always} == 1') },
    { name: 'always', requirement: Requirement.always() },
    { name: 'a', requirement: when('{b} == 1') },
    { name: 'b', requirement: when('{a} == 1') },
    { name: 'self', requirement: when('{self} == 1') },
  ])
  // 'always' has no entry, because only conditional properties are ordered. 'last' is listed first
  // but waits for 'middle', which waits for 'first'.
  expect([...order].map(([name, found]) => [name, found === INDETERMINATE])).toEqual([
    ['first', false],
    ['middle', false],
    ['last', false],
    ['a', true],
    ['b', true],
    ['self', true],
  ])
})

test('a property that does not apply has no value for the conditions of others', () => {
  const properties = [
    { name: 'unit', requirement: when('{mode} == "own"') },
    { name: 'mode', requirement: when('{enabled}') },
    { name: 'enabled', requirement: Requirement.always() },
  ]
  const build = (values: Record<string, ConditionValue>) =>
    Object.fromEntries(buildRequirementContext(properties, ({ name }) => values[name]))

  const values = { mode: 'own', unit: 'kg' }
  expect(build({ ...values, enabled: true })).toEqual({ ...values, enabled: true })
  // `enabled` is false, so `mode` loses its stored value; `unit` then reads null where it needs
  // "own" and loses its value in turn.
  expect(build({ ...values, enabled: false })).toEqual({ enabled: false, mode: null, unit: null })
  // Both conditions are open here. `mode` has a stored value that may or may not count, so it is
  // indeterminate; `unit` has none, and stays null whichever way its condition turns out.
  expect(build({ mode: 'own', enabled: INDETERMINATE })).toEqual({
    enabled: INDETERMINATE,
    mode: INDETERMINATE,
    unit: null,
  })
})
