/*
 * Checks how stored calls of transforms are restored, compared, renamed and searched for repeated
 * arguments. Small builders make the stored form: `target`, `argument` and `calling` give the
 * parts, `stored` joins them into a plain object, and `call` also restores that object and unwraps
 * the result. The tests of refusals hand the plain form to the restoring functions, while those of
 * equality and renaming start from restored calls.
 */
import { expect, test } from 'vitest'
import { MAX_NESTING_DEPTH } from '#core/values/json/nested-traversal.ts'
import { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { STORED_PROGRAMS } from '#fixtures/stored-bindings.ts'
import { duplicateArguments } from './checks/argument-duplicates.ts'
import { TransformCall, TransformInvocation, TransformTarget } from './transform-invocation.ts'

/**
 * The parts are typed as bare objects, so that faulty arguments can be built too.
 */
type StoredCall = { readonly target: object; readonly arguments: readonly object[] }

const target = (name: string) => TransformTarget.selected(PackageId.trusted('base'), ActionTransformId.trusted(name))
/**
 * With the default value, two arguments differ by their names alone.
 */
const argument = (parameterName: string, value: unknown = 0) => ({ parameterName, source: { kind: 'static', value } })
const calling = (parameterName: string, invocation: StoredCall) => ({
  parameterName,
  source: { kind: 'actionTransformRef', invocation },
})
const stored = (name: string, ...args: object[]): StoredCall => ({ target: target(name), arguments: args })
const call = (name: string, ...args: object[]) => Result.unwrap(TransformInvocation.restore(stored(name, ...args)))

/**
 * Counts calls: `nested(1)` is the innermost call alone, and `nested(3)` has two calls around it,
 * each holding the next in `reward`.
 */
const nested = (levels: number, innermost = stored('at_give')): StoredCall =>
  levels === 1 ? innermost : stored('at_give', calling('reward', nested(levels - 1, innermost)))

test('calls nest as deep as values do, and no deeper', () => {
  expect(TransformInvocation.restore(nested(MAX_NESTING_DEPTH)).kind).toBe('success')
  const refused = TransformInvocation.restore(nested(MAX_NESTING_DEPTH + 1))
  expect(refused).toMatchObject({ error: { problem: { kind: 'invalidValue', reason: 'depthLimitExceeded' } } })
  // Each level adds these four parts to the path, so the last four show that the refusal lies at a
  // nested call and not at the outermost.
  expect(refused.kind === 'failure' && refused.error.path.slice(-4)).toEqual(['arguments', 0, 'source', 'invocation'])
})

// Each row gives a faulty argument and the path to its fault, counted from that argument. `Count`
// differs from the accepted `count` just by its capital letter.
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
  // A sound argument stands first, so the path must carry the index 1.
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
  // The lengths agree, but both arguments named `a` fit the same single partner, so one of them is
  // left over.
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
  // `toBe` asks for the same object, not for an equal copy.
  expect(renamed.arguments[0]).toBe(outer.arguments[0])
  expect(TransformCall.callsDepthFirst(renamed).map((one) => one.target)).toEqual([
    { ...target('at_give'), transformPackageId: 'core' },
    { ...target('at_give'), transformPackageId: 'core' },
  ])
  // No target in `base` is left after the first rename, so the second must return its input.
  expect(TransformInvocation.renamePackageId(renamed, base, core)).toBe(renamed)
})

const duplicates = (faulty: StoredCall) =>
  duplicateArguments(Result.unwrap(TransformInvocation.restore(faulty))).map(({ argumentName, argumentPath = [] }) =>
    [...argumentPath, argumentName].join(' > '),
  )

const withArguments = (...names: string[]) => stored('at_give', ...names.map((name) => argument(name)))

test('arguments that share a parameter are told, also those of calls inside arguments', () => {
  expect(duplicates(withArguments('a', 'b', 'a'))).toEqual(['a', 'a'])
  const inner = calling('reward', withArguments('a', 'a'))
  expect(duplicates(stored('at_give', inner))).toEqual(['reward > a', 'reward > a'])
  // The repeated names sit in the innermost call at the depth limit, so the search has to reach as
  // deep as restoring allows.
  expect(duplicates(nested(MAX_NESTING_DEPTH, withArguments('a', 'a')))).toHaveLength(2)
})
