/*
 * Checks scanner, parser and evaluation together on short expression texts: which error is given
 * and where, which value comes out, and which references are listed. It also covers very long
 * inputs, scanning past an error, and the round trip of a string literal.
 */
import { expect, test } from 'vitest'
import { writeStringLiteral } from '#core/values/json/string-literal.ts'
import { parseBindingExpression } from './parser.ts'
import { evaluateNode } from './syntax-tree.ts'
import { scanExpressionTokens } from './tokens.ts'

/**
 * The position is in code points, counted from 0.
 */
const syntaxError = (position: number, unexpected: object) => ({ code: 'EXPR_SYNTAX_ERROR', position, unexpected })
const character = (text: string) => ({ kind: 'character', character: text })

// Positions pin down what is blamed. In '"💎" ? 1' the question mark is at code unit 5 but at code
// point 4, which is the position reported. In the unclosed string the last quote is escaped and so
// closes nothing; the position is that of the opening quote.
test.each([
  ['empty text', '', { code: 'EXPR_EMPTY', position: 0 }],
  ['spaces only', ' \n ', { code: 'EXPR_EMPTY', position: 0 }],
  ['string without its closing quote', '1 + "a\\"', { code: 'EXPR_UNCLOSED_STRING', position: 4 }],
  ['dollar sign alone', '$', syntaxError(1, { kind: 'endOfInput' })],
  ['dollar sign before something else', '$+1', syntaxError(1, character('+'))],
  ['reference that ends in a full stop', '$a.b. + 1', syntaxError(5, character(' '))],
  ['list position in a reference', '$rewards[0]', syntaxError(8, character('['))],
  ['error after a character of two code units', '"💎" ? 1', syntaxError(4, character('?'))],
  ['unknown character of two code units', '1 💎', syntaxError(2, character('💎'))],
  ['first of two lexical errors', '$ ? "open', syntaxError(1, character(' '))],
  ['missing operand', '1 +', syntaxError(3, { kind: 'endOfInput' })],
  ['two operands in a row', '$a $b', syntaxError(3, { kind: 'token', token: '$b' })],
  ['open parenthesis', '(1', syntaxError(2, { kind: 'endOfInput' })],
  ['unknown function', '1 + AVG("a", "b")', syntaxError(4, { kind: 'identifier', identifier: 'AVG' })],
  [
    'too few arguments',
    '2 * SUM("a")',
    {
      code: 'EXPR_INVALID_ARGUMENT',
      functionName: 'SUM',
      position: 4,
      reason: 'argumentCount',
      expected: 2,
      actual: 1,
    },
  ],
  [
    'no argument',
    'MAX()',
    {
      code: 'EXPR_INVALID_ARGUMENT',
      functionName: 'MAX',
      position: 0,
      reason: 'argumentCount',
      expected: 2,
      actual: 0,
    },
  ],
  [
    'argument that is no plain string',
    'SUM("a", $b)',
    { code: 'EXPR_INVALID_ARGUMENT', functionName: 'SUM', position: 9, reason: 'nonStringArgument' },
  ],
])('%s is refused', (_, text, error) => {
  expect(parseBindingExpression(text)).toEqual({ kind: 'failure', error })
})

// Operators of equal rank go from left to right: 10 - 2 - 3 is 5, and $price + 1 + "G" first adds
// 5 and 1, then appends the text to give 6G. A one with 400 zeros exceeds the largest double, so
// it has no usable value.
test.each([
  ['1 + 2 * 3 - 4 / 2', 5],
  ['10 - 2 - 3', 5],
  ['-(1 + 2) * -2.5', 7.5],
  ['$price * 2', 10],
  ['"item_" + $reward.count', 'item_3'],
  ['$price + 1 + "G"', '6G'],
  ['"\\"a\\"\\n\\\\"', '"a"\n\\'],
  ['$price / ($reward.count - 3)', { code: 'EXPR_DIVISION_BY_ZERO' }],
  ['$name * 2', { code: 'EXPR_NON_NUMERIC_OPERAND', operator: '*', operand: 'sword' }],
  [`1${'0'.repeat(400)}`, { code: 'EXPR_NUMBER_OUT_OF_RANGE' }],
])('%s gives its value or says why it has none', (text, expected) => {
  // Keys are the reference names without the dollar sign; a dotted name is one key and not a path
  // into a record.
  const values = new Map<string, string | number>([
    ['price', 5],
    ['reward.count', 3],
    ['name', 'sword'],
  ])
  const parsed = parseBindingExpression(text)
  // No text in the table calls an aggregation, so the value 0 does not enter a result.
  const result =
    parsed.kind === 'success'
      ? evaluateNode(parsed.value.ast, { values, aggregate: () => ({ kind: 'success', value: 0 }) })
      : parsed
  expect(result.kind === 'success' ? result.value : result.error).toEqual(expected)
})

test('references are listed in the order met, calls read none', () => {
  // The name 'b' is listed twice because it is read twice; the two string arguments of SUM are not
  // references.
  const parsed = parseBindingExpression('$b + SUM("dt_1", "prop_1") * ($a.c - $b) + $script.{name}')
  expect(parsed).toMatchObject({ value: { references: ['b', 'a.c', 'b', 'script.{name}'] } })
})

test('neither deep nesting nor a long sum overflows the call stack', () => {
  // The parser stops at its depth limit, long before the 100,000 parentheses are read.
  expect(parseBindingExpression('('.repeat(100_000))).toMatchObject({ error: { code: 'EXPR_SYNTAX_ERROR' } })
  // A sum becomes one node with a flat list of 100,000 steps and not a tree of that depth, so the
  // depth limit does not apply.
  const sum = parseBindingExpression(`0${'+1'.repeat(100_000)}`)
  if (sum.kind === 'failure') throw new Error('the sum does not parse')
  expect(evaluateNode(sum.value.ast, { values: new Map(), aggregate: () => ({ kind: 'success', value: 0 }) })).toEqual({
    kind: 'success',
    value: 100_000,
  })
})

test('scanning goes on after an error and covers the bad stretch with one token', () => {
  // The first error, at 4, is the one kept. The unclosed string from 12 on leaves no token, and
  // the end token stands at the text length, 17.
  const { tokens, error } = scanExpressionTokens(' $a.1 + "x" "open')
  expect(error).toEqual(syntaxError(4, character('1')))
  expect(tokens).toEqual([
    { kind: 'INVALID', value: '$a.1', pos: 1, end: 5 },
    { kind: '+', value: '+', pos: 6, end: 7 },
    { kind: 'STRING', value: 'x', pos: 8, end: 11 },
    { kind: 'EOF', value: '', pos: 17, end: 17 },
  ])
})

test('a written string literal reads back as the same text', () => {
  // Holds both a backslash followed by the letter n and a real line break, which must stay
  // distinct after escaping.
  const text = 'a "b" \\n \n\r\t \\ $c 💎'
  expect(scanExpressionTokens(writeStringLiteral(text)).tokens[0]).toMatchObject({ kind: 'STRING', value: text })
})
