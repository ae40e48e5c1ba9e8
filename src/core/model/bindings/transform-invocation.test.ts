import { expect, test } from 'vitest'
import { MAX_NESTING_DEPTH } from '#core/values/json/nested-traversal.ts'
import { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { STORED_PROGRAMS } from '#fixtures/stored-bindings.ts'
import { addedDuplicateArguments } from './checks/argument-duplicates.ts'
import { matchedInvocations, TransformCall, TransformInvocation, TransformTarget } from './transform-invocation.ts'

type StoredCall = { readonly target: object; readonly arguments: readonly object[] }

const target = (name: string) => TransformTarget.selected(PackageId.trusted('base'), ActionTransformId.trusted(name))
const argument = (parameterName: string, value: unknown = 0) => ({ parameterName, source: { kind: 'static', value } })
const calling = (parameterName: string, invocation: StoredCall) => ({
  parameterName,
  source: { kind: 'actionTransformRef', invocation },
})
const stored = (name: string, ...args: object[]): StoredCall => ({ target: target(name), arguments: args })
const call = (name: string, ...args: object[]) => Result.unwrap(TransformInvocation.restore(stored(name, ...args)))

const nested = (levels: number, innermost = stored('at_give')): StoredCall =>
  levels === 1 ? innermost : stored('at_give', calling('reward', nested(levels - 1, innermost)))

test('calls nest as deep as values do, and no deeper', () => {
  expect(TransformInvocation.restore(nested(MAX_NESTING_DEPTH)).kind).toBe('success')
  const refused = TransformInvocation.restore(nested(MAX_NESTING_DEPTH + 1))
  expect(refused).toMatchObject({ error: { problem: { kind: 'invalidValue', reason: 'depthLimitExceeded' } } })
  expect(refused.kind === 'failure' && refused.error.path.slice(-4)).toEqual(['arguments', 0, 'source', 'invocation'])
})

test.each([
  ['an argument with a further key', { ...argument('count'), note: '' }, ['note']],
  ['an unknown source', { ...argument('count'), source: { kind: 'expression' } }, ['source', 'kind']],
  [
    'a fault in a nested call',
    calling('reward', stored('at_give', argument('Count'))),
    ['source', 'invocation', 'arguments', 0, 'parameterName'],
  ],
  [
    'a property named as domain types do',
    { ...argument('count'), source: { kind: 'domainProperty', propertyId: 'prop_a' } },
    ['source', 'propertyId'],
  ],
])('%s is refused at its place', (_, faulty, path) => {
  expect(TransformInvocation.restore(stored('at_give', argument('item'), faulty))).toMatchObject({
    error: { path: ['arguments', 1, ...path] },
  })
})

test('the calls of domain types name properties of their own rows', () => {
  const reading = (source: object) => stored('at_give', { parameterName: 'count', source })
  const own = reading({ kind: 'domainProperty', propertyId: 'prop_count' })
  const restored = TransformInvocation.restoreOfDomainType(own)
  expect(restored).toEqual(Result.success(own))
  const { source } = STORED_PROGRAMS.domainProperty
  expect(TransformInvocation.restoreOfDomainType(reading({ kind: 'domainProperty', source })).kind).toBe('failure')
})

test('the order of arguments counts unless they are paired by name', () => {
  const [a, b] = [call('at_give', argument('a'), argument('b')), call('at_give', argument('b'), argument('a'))]
  expect(TransformInvocation.equals(a, b)).toBe(false)
  expect(TransformInvocation.equals(a, b, { pairArgumentsBy: 'name' })).toBe(true)
  const twice = call('at_give', argument('a'), argument('a'))
  expect(TransformInvocation.equals(twice, a, { pairArgumentsBy: 'name' })).toBe(false)
})

test('a fixed value is no fixed action', () => {
  const literal = { parameterName: 'a', source: { kind: 'actionLiteral', value: 'KvxShop:Buy' } }
  expect(TransformInvocation.equals(call('at_give', literal), call('at_give', literal))).toBe(true)
  expect(TransformInvocation.equals(call('at_give', literal), call('at_give', argument('a', 'KvxShop:Buy')))).toBe(
    false,
  )
})

test('a package rename leaves the arguments alone that do not name it', () => {
  const [base, core] = [PackageId.trusted('base'), PackageId.trusted('core')]
  const outer = call('at_give', argument('count'), calling('reward', stored('at_give')))
  const renamed = TransformInvocation.renamePackageId(outer, base, core)
  expect(renamed.arguments[0]).toBe(outer.arguments[0])
  expect(TransformCall.callsDepthFirst(renamed).map((one) => one.target)).toEqual([
    { ...target('at_give'), transformPackageId: 'core' },
    { ...target('at_give'), transformPackageId: 'core' },
  ])
  expect(TransformInvocation.renamePackageId(renamed, base, core)).toBe(renamed)
})

test.each([
  ['moved calls continue themselves', ['a 1', 'b 1'], ['b 1', 'a 1'], ['b 1', 'a 1']],
  ['an equal call comes before one with the same transform', ['a 1', 'a 2'], ['a 2', 'a 3'], ['a 2', 'a 1']],
  ['an exchanged transform continues what is called no more', ['a 1', 'b 1'], ['a 1', 'c 1'], ['a 1', 'b 1']],
  ['an unchanged call keeps its own beside a changed one', ['a 1', 'a 2'], ['a 1', 'a 3'], ['a 1', 'a 2']],
  ['changed calls continue those in their places', ['a 1', 'a 2'], ['a 3', 'a 4'], ['a 1', 'a 2']],
  ['equal calls continue equal ones', ['a 1', 'a 2', 'a 1'], ['a 1', 'a 1'], ['a 1', 'a 1']],
  ['a further call is new', ['a 1'], ['a 1', 'a 1', 'b 1'], ['a 1', undefined, undefined]],
])('%s', (_, previous, next, expected) => {
  const parse = (text: string) => {
    const [name = '', value] = text.split(' ')
    return call(`at_${name}`, argument('value', value))
  }
  const before = previous.map(parse)
  expect(matchedInvocations(before, next.map(parse))).toEqual(expected.map((text) => text && parse(text)))
})

const duplicates = (previous: StoredCall | undefined, next: StoredCall) =>
  addedDuplicateArguments(
    previous && Result.unwrap(TransformInvocation.restore(previous)),
    Result.unwrap(TransformInvocation.restore(next)),
  ).map(({ argumentName, argumentPath = [] }) => [...argumentPath, argumentName].join(' > '))

const withArguments = (...names: string[]) => stored('at_give', ...names.map((name) => argument(name)))
const inside = (...calls: StoredCall[]) => stored('at_give', ...calls.map((inner) => calling('reward', inner)))

test.each([
  ['every argument of a new call that shares its parameter', undefined, withArguments('a', 'b', 'a'), ['a', 'a']],
  ['no old duplicate', withArguments('a', 'a'), withArguments('a', 'b', 'a'), []],
  ['one argument more', withArguments('a', 'a'), withArguments('a', 'a', 'a'), ['a']],
  ['an argument in a nested call', undefined, inside(withArguments('a', 'a')), ['reward > a', 'reward > a']],
  ['no old duplicate in a nested call', inside(withArguments('a', 'a')), inside(withArguments('a', 'a')), []],
])('an edit of arguments adds %s', (_, previous, next, expected) => {
  expect(duplicates(previous, next)).toEqual(expected)
})

test('one nested call explains the duplicates of one other', () => {
  const faulty = withArguments('a', 'a')
  expect(duplicates(inside(faulty, withArguments()), inside(faulty, faulty))).toEqual(['reward > a', 'reward > a'])
})

test('a fault at the bottom of a deep call is found at once', () => {
  expect(duplicates(undefined, nested(MAX_NESTING_DEPTH, withArguments('a', 'a')))).toHaveLength(2)
})
