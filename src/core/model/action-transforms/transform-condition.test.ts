import { expect, test } from 'vitest'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { TransformParameterName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { type ParameterType, PropertyType } from '#core/values/types/property-type.ts'
import { TransformCondition } from './transform-condition.ts'

const condition = (operator: TransformCondition['operator'], value: StaticValue): TransformCondition => ({
  sourceParameter: TransformParameterName.trusted('input'),
  operator,
  value,
})

const int32 = PropertyType.primitive('int32')
const timestamp = PropertyType.primitive('timestamp')
const text = PropertyType.primitive('string')

const noon = '2026-05-01T12:00:00Z'

test.each<[TransformCondition['operator'], StaticValue, StaticValue, ParameterType | undefined, boolean | 'failure']>([
  ['eq', 5, 5, int32, true],
  ['eq', 5, '5', undefined, false],
  ['neq', 5, 6, int32, true],
  ['eq', 5, null, int32, false],
  ['neq', 5, null, int32, true],
  ['gte', 5, 5, int32, true],
  ['gt', 5, 5, int32, false],
  ['lt', 5, 4, int32, true],
  ['lte', 5, null, int32, false],
  ['gt', 'a', 'b', text, 'failure'],
  ['gt', 'a', null, text, 'failure'],
  ['eq', null, null, int32, 'failure'],
  ['eq', 5, [5], int32, 'failure'],
  ['eq', noon, '2026-05-01T12:00:00.000Z', timestamp, true],
  ['eq', noon, '2026-05-01T12:00:00.000Z', undefined, false],
  ['gt', noon, '2026-05-01T12:00:01Z', timestamp, true],
  ['neq', noon, null, timestamp, true],
  ['eq', noon, null, timestamp, false],
  ['neq', 'noon', null, timestamp, 'failure'],
  ['eq', noon, 'noon', timestamp, 'failure'],
])('%s %j holds for %j', (operator, value, argument, type, expected) => {
  expect(TransformCondition.evaluate(condition(operator, value), argument, type)).toEqual(
    expected === 'failure'
      ? Result.failure({ kind: 'transformConditionEvalError', operator, sourceParameter: 'input' })
      : Result.success(expected),
  )
})

const choice = PropertyType.enum(['a', 'b'])

test.each<[string, TransformCondition, ParameterType | undefined, readonly object[]]>([
  ['a fitting value', condition('gt', 5), int32, []],
  ['an ordered time', condition('lt', noon), timestamp, []],
  ['a parameter that is not declared', condition('eq', 5), undefined, [{ code: 'unknownSourceParameter' }]],
  [
    'an ordered choice',
    condition('gt', 'a'),
    choice,
    [{ code: 'numericConditionOnNonNumeric', parameterKind: 'enum' }],
  ],
  [
    'a lost choice',
    condition('eq', 'c'),
    choice,
    [{ code: 'conditionValueMismatch', issue: { reason: 'notEnumValue' } }],
  ],
  [
    'no value yet',
    condition('eq', null),
    text,
    [{ code: 'conditionValueMismatch', issue: { reason: 'missingValue' } }],
  ],
  [
    'a list, which no condition can read',
    condition('eq', [1]),
    { kind: 'list', elementType: int32 },
    [{ code: 'conditionValueMismatch', issue: { reason: 'noStaticLiteralForm' } }],
  ],
])('a condition on %s', (_, tested, type, issues) => {
  expect(TransformCondition.collectStructuralIssues(tested, type)).toMatchObject(issues)
})
