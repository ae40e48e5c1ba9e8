/*
 * Evaluates the expressions of one row and checks the bindings, the warnings and what is recorded
 * on the way. A text passes through collect, which parses it, and then expand, which evaluates it
 * against a row state filled from plain values. The cases cover circular references, evaluation
 * order, unusable values, failures that spread to dependent expressions, and aggregation. The last
 * one counts how often stored values are read when many rows share a call.
 */
import { expect, test, vi } from 'vitest'
import { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { type AggregationSelector, createAggregateReader } from './aggregation.ts'
import { BindingExpression } from './binding-expression.ts'
import { ParsedExpression } from './parsed-expression.ts'
import {
  collectExpressionBinding,
  type ExpressionRowState,
  expandExpressionBindings,
  trackResolvedOrInvalidExpressionValue,
} from './row-evaluation.ts'

const instanceId = 'row'
const typeId = DomainTypeId.trusted('dt_item')
const priceId = PropertyId.trusted('prop_price')
/**
 * Answers with the same entry whatever it is asked for, so it suits tests with a single domain
 * type.
 */
const vocabulary = { entryOf: () => ({ name: 'Item', propertyNames: new Map([[priceId, 'price']]) }) }

const expression = (name: string, text: string): BindingExpression => ({
  ...BindingExpression.empty(BindingParameterPath.trusted(name)),
  expression: text,
})

const collect = (binding: BindingExpression) =>
  collectExpressionBinding({
    binding,
    instanceId,
    vocabulary: () => vocabulary,
    expressionContext: ParsedExpression,
  })

/**
 * The overrides replace the defaults before the values are tracked, so tracking already works on
 * the final state.
 */
function rowState(values: Record<string, unknown>, overrides: Partial<ExpressionRowState> = {}): ExpressionRowState {
  const state = {
    resolvedValues: new Map(),
    unreadableValues: new Map(),
    skippedParameters: new Set<string>(),
    // Fails the test if aggregation is asked for, so a case that reads aggregates has to override
    // it.
    aggregation: () => expect.unreachable('nothing here reads an aggregate'),
    recordAggregatedSelector: () => {},
    ...overrides,
  }
  // Values go in through the tracking function and not straight into the maps, so unusable ones
  // such as null or NaN are sorted out as part of the test.
  for (const [name, value] of Object.entries(values)) trackResolvedOrInvalidExpressionValue({ name, value, state })
  return state
}

/**
 * Every text has to parse, since the collected result is unwrapped. The key order of the record is
 * the order in which the expressions are handed over.
 */
function expand(texts: Record<string, string>, state: ExpressionRowState) {
  const expressions = Object.entries(texts).map(([name, text]) => Result.unwrap(collect(expression(name, text))))
  return expandExpressionBindings({ instanceId, bindings: [], expressions, state, warnings: [] })
}

test('a circle is reported once, what reads it is blocked, and the other expressions are evaluated', () => {
  const state = rowState({ price: 5 })
  // Both 'a' and 'b' lie on the circle, but a single warning under 'a' covers them. 'c' only reads
  // 'a' and gets a warning of its own, and 'd' is still evaluated.
  expect(expand({ a: '$b', b: '$a', c: '$a', d: '$price' }, state)).toEqual({
    bindings: [{ parameterName: 'd', value: 5 }],
    warnings: [
      { kind: 'expressionCircularRef', instanceId, parameterName: 'a', cyclePath: ['a', 'b'] },
      {
        kind: 'expressionUnresolvedRef',
        instanceId,
        parameterName: 'c',
        unresolvedRef: 'a',
        reason: 'upstreamSkipped',
      },
    ],
  })
  // The state passed in is left as it was: neither the result of 'd' nor the skipped names are
  // written into it.
  expect([...state.resolvedValues.keys(), ...state.skippedParameters]).toEqual(['price'])
})

test('expressions are evaluated in the order of their references', () => {
  // Given in reverse order on purpose: net is 50 * 2 = 100, tax is 100 / 10 = 10, total is 110.
  // The bindings come back in the order of evaluation, not in the order given.
  expect(
    expand({ total: '$net + $tax', tax: '$net / 10', net: '$price * 2' }, rowState({ price: 50 })).bindings,
  ).toEqual([
    { parameterName: 'net', value: 100 },
    { parameterName: 'tax', value: 10 },
    { parameterName: 'total', value: 110 },
  ])
})

// The last column holds just the fields that differ between the warnings. Negative infinity is
// reported as 'Infinity', without its sign.
test.each([
  ['absent', undefined, { reason: 'valueMissing' }],
  ['null', null, { reason: 'invalidValueType', actualType: 'null' }],
  ['true', true, { reason: 'invalidValueType', actualType: 'boolean' }],
  ['a record', {}, { reason: 'invalidValueType', actualType: 'object' }],
  ['a list', [1], { reason: 'arrayValue' }],
  ['no number', Number.NaN, { reason: 'invalidValueType', actualType: 'NaN' }],
  ['infinite', Number.NEGATIVE_INFINITY, { reason: 'invalidValueType', actualType: 'Infinity' }],
])('a parameter whose value is %s blocks the expression that reads it', (_, value, reason) => {
  const { bindings, warnings } = expand({ a: '$x' }, rowState({ x: value }))
  expect(bindings).toEqual([])
  expect(warnings).toEqual([
    { kind: 'expressionUnresolvedRef', instanceId, parameterName: 'a', unresolvedRef: 'x', ...reason },
  ])
})

test('a reference that nothing binds, and a failed expression, block what reads them', () => {
  // The helper aggregation is declared further down; that works because the test body runs after
  // the whole module has been loaded.
  const row = rowState({ price: 5, title: 'Sword' }, { aggregation })
  const { warnings } = expand({ a: '$gone', b: '1 / 0', c: '$b' }, row)
  // The list of numbers offered for the unknown name holds price but not title, whose value is a
  // text. A failed evaluation blocks its reader with the same reason as a circle does.
  expect(warnings).toMatchObject([
    { parameterName: 'a', unresolvedRef: 'gone', reason: 'noBinding', numbers: ['price'] },
    { kind: 'expressionEvalError', parameterName: 'b', error: { code: 'EXPR_DIVISION_BY_ZERO' } },
    { parameterName: 'c', unresolvedRef: 'b', reason: 'upstreamSkipped' },
  ])
})

/**
 * Has no sources, and the test fails if an inline list is asked for.
 */
const aggregation = () => ({ vocabulary, readAggregate: createAggregateReader(new Map(), () => expect.unreachable()) })

test('a binding that does not parse is reported with its names shown', () => {
  const binding = expression('a', 'SUM("dt_item", "prop_price") +')
  // The warning shows the names Item and price from the vocabulary in place of the stored ids.
  // Position 30 is the end of the stored text.
  expect(collect(binding)).toEqual(
    Result.failure({
      kind: 'expressionParseError',
      instanceId,
      parameterName: 'a',
      expression: 'SUM("Item", "price") +',
      inlineElements: [],
      error: { code: 'EXPR_SYNTAX_ERROR', position: 30, unexpected: { kind: 'endOfInput' } },
    }),
  )
})

test('the selectors read are recorded also when the evaluation fails', () => {
  // The mount is the first entry of the binding's inline elements, so the call names it as "#0".
  const mount = MountPath.inlineElement(MountPath.local(typeId), [PropertyId.trusted('prop_rewards')])
  const recorded: AggregationSelector[] = []
  // The source exists but has no properties, so the selector resolves and the read then fails on
  // prop_x.
  const readAggregate = createAggregateReader(new Map(), () =>
    Result.success({ name: 'Reward', properties: [], rows: [] }),
  )
  const state = rowState(
    {},
    {
      aggregation: () => ({ vocabulary, readAggregate }),
      recordAggregatedSelector: (selector) => recorded.push(selector),
    },
  )
  const binding = { ...expression('a', 'SUM("#0", "prop_x")'), inlineElements: [mount] }
  const expressions = [Result.unwrap(collect(binding))]
  const { warnings } = expandExpressionBindings({ instanceId, bindings: [], expressions, state, warnings: [] })
  expect(warnings).toMatchObject([{ kind: 'expressionEvalError', error: { code: 'EXPR_UNKNOWN_PROPERTY' } }])
  // What is recorded is the resolved selector with its mount, not the alias written in the call.
  expect(recorded).toEqual([{ kind: 'inlineElement', mount }])
})

test('10,000 rows with the same call read the stored values of its source once', () => {
  // One counter is shared by all source rows, so it gives the total number of reads.
  const storedValue = vi.fn(() => 2)
  const rows = Array.from({ length: 10_000 }, () => ({ storedValue }))
  const properties = [{ id: priceId, name: 'price', type: { kind: 'primitive', primitiveType: 'int32' } as const }]
  const readAggregate = createAggregateReader(new Map([[typeId, { name: 'Item', properties, rows }]]), () =>
    expect.unreachable('no inline list is read'),
  )
  // One reader serves all evaluations; a new one for each row could not share what was read
  // before.
  const state = rowState({}, { aggregation: () => ({ vocabulary, readAggregate }) })
  const expressions = [Result.unwrap(collect(expression('total', 'SUM("dt_item", "prop_price")')))]
  // The array that serves as the source also sets the number of evaluations. Its 10,000 rows of
  // value 2 give the sum 20,000 each time.
  for (let row = 0; row < rows.length; row += 1) {
    const { bindings } = expandExpressionBindings({ instanceId, bindings: [], expressions, state, warnings: [] })
    if (bindings[0]?.value !== 20_000) expect.unreachable(`row ${row} has another sum`)
  }
  // One read per source row in total. Without sharing it would be 10,000 times 10,000, or 100
  // million.
  expect(storedValue).toHaveBeenCalledTimes(10_000)
})
