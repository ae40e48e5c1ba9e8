import { globSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { formatConditionDslAtDepth, parseRequirementCondition } from './condition-language.ts'
import { tryParseNumber, tryParseString } from './condition-tokens.ts'
import { MAX_REQUIREMENT_CONDITION_DEPTH, type RequirementCondition } from './requirement-condition.ts'

const eq = (propertyName: string, value: string | number | boolean) => ({ kind: 'eq', propertyName, value }) as const

test.each<[string, RequirementCondition | undefined]>([
  ['{flag}', eq('flag', true)],
  ['{id} == ""', eq('id', '')],
  ['{id} != null', { kind: 'isSet', propertyName: 'id' }],
  ['{id} == null', { kind: 'isNotSet', propertyName: 'id' }],
  ['{limit} >= -12.5', { kind: 'gte', propertyName: 'limit', value: -12.5 }],
  ['{type} in ["a", "b"]', { kind: 'or', children: [eq('type', 'a'), eq('type', 'b')] }],
  ['{type} in ["a"]', eq('type', 'a')],
  [
    '{a} or {b} and not {c}',
    {
      kind: 'or',
      children: [eq('a', true), { kind: 'and', children: [eq('b', true), { kind: 'not', child: eq('c', true) }] }],
    },
  ],
  [
    '({a} or {b}) and {c}',
    { kind: 'and', children: [{ kind: 'or', children: [eq('a', true), eq('b', true)] }, eq('c', true)] },
  ],
  ['', undefined],
  ['{a} ==', undefined],
  ['{a} > "1"', undefined],
  ['{a} > null', undefined],
  ['{a} in []', undefined],
  ['{a} {b}', undefined],
  ['({a}', undefined],
  ['a == 1', undefined],
  ['{a} == 1.x', undefined],
])('the condition %s', (text, condition) => {
  expect(parseRequirementCondition(text)).toEqual(condition)
})

test.each(['(', 'not '])('a condition that repeats "%s" without end is refused', (opening) => {
  expect(parseRequirementCondition(opening.repeat(100_000))).toBeUndefined()
})

test('every condition of the catalog is read, and its printed form means the same', () => {
  const catalog = fileURLToPath(new URL('../../../../catalog', import.meta.url))
  const texts = new Set<string>()
  for (const file of globSync('**/*.json', { cwd: catalog })) {
    JSON.parse(readFileSync(`${catalog}/${file}`, 'utf8'), (key, value) => {
      if (key === 'condition' && typeof value === 'string' && value !== '') texts.add(value)
      return value
    })
  }
  expect(texts.size).toBeGreaterThan(80)
  for (const text of texts) {
    const condition = parseRequirementCondition(text)
    if (condition === undefined) expect.fail(`not read: ${text}`)
    expect(parseRequirementCondition(formatConditionDslAtDepth(condition, 0) ?? '')).toEqual(condition)
  }
})

const number = fc.double({ noNaN: true, noDefaultInfinity: true })
const leaf = fc.oneof(
  fc.record({
    kind: fc.constantFrom('eq' as const, 'neq' as const),
    propertyName: fc.constantFrom('a', 'b'),
    value: fc.oneof(fc.string({ unit: 'binary' }), fc.boolean(), fc.integer(), number),
  }),
  fc.record({ kind: fc.constant('lt' as const), propertyName: fc.constant('a'), value: number }),
  fc.record({ kind: fc.constantFrom('isSet' as const, 'isNotSet' as const), propertyName: fc.constant('a') }),
)
const { tree } = fc.letrec<{ tree: RequirementCondition }>((tie) => ({
  tree: fc.oneof(
    { maxDepth: 4 },
    leaf,
    fc.record({
      kind: fc.constantFrom('and' as const, 'or' as const),
      children: fc.array(tie('tree'), { minLength: 2, maxLength: 3 }),
    }),
    fc.record({ kind: fc.constant('not' as const), child: tie('tree') }),
  ),
}))

test('a printed condition is read back as the same tree', () => {
  fc.assert(
    fc.property(tree, (condition) => {
      expect(parseRequirementCondition(formatConditionDslAtDepth(condition, 0) ?? '')).toEqual(condition)
    }),
  )
})

test.each([0.1, -0, 1e21, Number.MAX_VALUE, 1.2345678901234566e-90, -Number.MIN_VALUE])(
  'the printed number %d is read back as the same number',
  (value) => {
    expect(parseRequirementCondition(formatConditionDslAtDepth(eq('a', value), 0) ?? '')).toEqual(eq('a', value))
  },
)

test('a tree that reaches the depth limit is not printed in part', () => {
  const negation: RequirementCondition = { kind: 'not', child: eq('a', 1) }
  expect(formatConditionDslAtDepth(negation, MAX_REQUIREMENT_CONDITION_DEPTH - 2)).toBe('not ({a} == 1)')
  expect(formatConditionDslAtDepth(negation, MAX_REQUIREMENT_CONDITION_DEPTH - 1)).toBeUndefined()
})

test.each([
  [`'say "x"' rest`, false, 'say "x"', 9],
  [String.raw`"a\n\t\"\\"`, false, 'a\n\t"\\', 11],
  [String.raw`"\x"`, true, 'x', 4],
  [String.raw`"\x"`, false, undefined, undefined],
  ['"open', false, undefined, undefined],
  ['"open\\', true, undefined, undefined],
])('%s is read as a text', (text, lenient, value, end) => {
  expect(tryParseString(text, 0, lenient)).toEqual(
    value === undefined ? undefined : { token: { kind: 'STRING', value }, end },
  )
})

test.each([
  ['-12.5', '-12.5'],
  ['7.x', '7'],
  ['- 5', undefined],
  ['.5', undefined],
])('%s is read as a number', (text, value) => {
  expect(tryParseNumber(text, 0)?.token.value).toBe(value)
})
