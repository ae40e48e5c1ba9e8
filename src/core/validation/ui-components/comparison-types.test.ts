import fc from 'fast-check'
import { expect, test } from 'vitest'
import type { UiLiteralValue, UiValueSource } from '#core/model/ui-components/value-source.ts'
import { UiValueSource as Source } from '#core/model/ui-components/value-source.ts'
import { COMPARISON_OPERATORS, type ComparisonOperator } from '#core/values/conditions/requirement-condition.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { floatText, resolveComparison, wholeNumberText } from './comparison-types.ts'

const typeOf = (source: UiValueSource) =>
  source.kind === 'property' && PrimitiveType.is(source.propertyId)
    ? PropertyType.primitive(source.propertyId)
    : undefined

const operandOf = (text: UiLiteralValue): UiValueSource =>
  PrimitiveType.is(text) ? Source.property(PropertyId.trusted(text)) : { kind: 'literal', value: text }

/** A name of a type stands for a property of it. */
const compare = (lhs: UiLiteralValue, operator: ComparisonOperator, rhs: UiLiteralValue) => {
  const typed = resolveComparison({ kind: 'comparison', operator, lhs: operandOf(lhs), rhs: operandOf(rhs) }, typeOf)
  return typed.kind === 'success' ? typed.value : typed.error.map(({ kind, side }) => `${side} ${kind}`).join()
}

test.each<[UiLiteralValue, ComparisonOperator, UiLiteralValue, string]>([
  ['int64', 'eq', '12', 'integer'],
  ['int64', 'eq', 'x', 'rhs nonNumericEqualityLiteral'],
  ['int64', 'eq', null, 'text'],
  ['int32', 'gt', 2 ** 63, 'rhs outOfRangeIntegerLiteral'],
  ['int32', 'gt', '9223372036854775808', 'rhs outOfRangeIntegerLiteral'],
  ['float64', 'gt', 2 ** 63, 'float'],
  ['int32', 'lt', 0.5, 'float'],
  ['string', 'lt', 5, 'lhs incompatibleRelationalOperand'],
  ['string', 'lt', 'timestamp', 'lhs incompatibleRelationalOperand,rhs incompatibleRelationalOperand'],
  ['bool', 'eq', 1, 'rhs nonBooleanEqualityLiteral'],
  ['true', 'eq', 'bool', 'lhs nonBooleanEqualityLiteral'],
  ['bool', 'neq', true, 'bool'],
  ['bool', 'eq', null, 'text'],
  ['string', 'eq', '12', 'text'],
  [5, 'eq', 'x', 'text'],
])('%s %s %s: %s', (lhs, operator, rhs, expected) => expect(compare(lhs, operator, rhs)).toBe(expected))

const literal = fc.oneof(
  fc.constantFrom<UiLiteralValue[]>(null, '-0', '+7', '007', '1e5', '1e999', '9'.repeat(400), ' 1', ''),
  fc.integer(),
  fc.double({ noNaN: true, noDefaultInfinity: true }),
  fc.boolean(),
  fc.string(),
  fc.bigInt().map(String),
)

test('a fixed value has an order exactly when it is a number, and then a text that means it', () => {
  fc.assert(
    fc.property(literal, (value) => {
      const isNumber = Source.literalIsNumeric(value)
      expect(compare('float64', 'lt', value) === 'float').toBe(isNumber)
      expect(floatText(value) !== undefined).toBe(isNumber)
      if (isNumber) expect(Number(floatText(value))).toBeCloseTo(Number(value), 0)
      const whole = wholeNumberText(value)
      if (whole !== undefined) expect(BigInt(whole)).toBe(BigInt(value as string))
    }),
  )
})

test('each comparison has a type or a fault at a side', () => {
  fc.assert(
    fc.property(
      fc.oneof(literal, fc.constantFrom<UiLiteralValue[]>(...PrimitiveType.kinds)),
      fc.constantFrom(...COMPARISON_OPERATORS),
      fc.oneof(literal, fc.constantFrom<UiLiteralValue[]>(...PrimitiveType.kinds)),
      (lhs, operator, rhs) => {
        expect(compare(lhs, operator, rhs)).toMatch(/^(text|bool|integer|float|[lr]hs .+)$/)
      },
    ),
  )
})
