/*
 * Checks that conditions written with property names are evaluated against values keyed by
 * property id, and how often an evaluator asks for the values of a row. Each call of `level` makes
 * a new level, which matters where contexts are shared.
 */
import { expect, test, vi } from 'vitest'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { PropertyIdCondition } from './property-id-condition.ts'
import { Requirement } from './requirement.ts'

const id = PropertyId.trusted('prop_1')
const type = PropertyType.primitive('string')
const level = () => PropertyIdCondition.forLevel([{ id, name: 'type', type, requirement: Requirement.always() }])
const isAction = { kind: 'eq', propertyName: 'type', value: 'action' } as const

test('values are found by property id, and other ids are ignored', () => {
  const condition = level()(isAction)
  expect(PropertyIdCondition.evaluate(condition, new Map([[id, 'action']]))).toBe('met')
  // Here the key is the name instead of the id, so the value is dropped and the comparison finds
  // nothing.
  expect(PropertyIdCondition.evaluate(condition, new Map([['type', 'action']]))).toBe('notMet')
})

test('a text that was emptied is no value', () => {
  const condition = level()({ kind: 'isSet', propertyName: 'type' })
  const outcomeFor = (value: string) => PropertyIdCondition.evaluate(condition, new Map([[id, value]]))
  expect(['action', '', ' '].map(outcomeFor)).toEqual(['met', 'notMet', 'notMet'])
})

test('all conditions of a level read a row once', () => {
  const valuesOf = vi.fn((row: { type: string }) => new Map([[id, row.type]]))
  const evaluate = PropertyIdCondition.createEvaluator(valuesOf)
  // Both conditions come from this one level, so the second reuses the context of the first.
  const conditionOf = level()
  const row = { type: 'action' }
  expect(evaluate(row, conditionOf(isAction))).toBe('met')
  expect(evaluate(row, conditionOf({ kind: 'not', child: isAction }))).toBe('notMet')
  expect(valuesOf).toHaveBeenCalledTimes(1)
  expect(evaluate({ type: 'other' }, conditionOf(isAction))).toBe('notMet')
  // The row is known but the level is new, so its values are read again: one read for the first
  // two calls, one for the other row and one here.
  expect(evaluate(row, level()(isAction))).toBe('met')
  expect(valuesOf).toHaveBeenCalledTimes(3)
})
