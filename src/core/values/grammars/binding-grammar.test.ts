import { expect, test } from 'vitest'
import { z } from 'zod'
import { MAX_NESTING_DEPTH, NestedTreeTraversal } from '#core/values/json/nested-traversal.ts'
import { Result } from '#core/values/result.ts'
import { bindingGrammar } from './binding-grammar.ts'
import { referenceGrammar } from './reference-grammar.ts'
import { guardTransformArguments } from './transform-grammar.ts'

const selection = z.string()
const references = referenceGrammar(selection, selection)
const grammar = bindingGrammar({ selection, references, exactOptionals: false, condition: z.never() })

const mount = { kind: 'local', typeId: 'dt_item' }
const elementMount = { kind: 'inlineElement', host: mount, propertyPath: ['prop_rewards'] }
const source = { scopes: [], terminal: { kind: 'direct', mountPath: elementMount, propertyId: 'prop_name' } }
const idRef = (refChain: unknown[]) => ({ scopes: [], terminal: { kind: 'idRef', refChain, propertyId: 'prop_name' } })
const binding = (kind: string, fields: object) => ({ kind, parameterName: 'name', ...fields })
const selected = { kind: 'selected', transformPackageId: 'game', transformId: 'at_1' }
const decode = (target: object) =>
  binding('transformDecode', {
    targetMountPath: mount,
    targetPropertyId: 'prop_rewards',
    entries: [{ target, arguments: [{ parameterName: 'count', source: { kind: 'static', value: 1 } }] }],
  })

test.each([
  ['a domain property', binding('domainProperty', { source }), true],
  [
    'a property behind a reference',
    binding('domainProperty', { source: idRef([{ refPropertyId: 'r', targetMountPath: mount }]) }),
    true,
  ],
  ['an empty reference chain', binding('domainProperty', { source: idRef([]) }), false],
  [
    'an expression over no elements',
    binding('expression', { expression: '$a', inlineElements: [{ ...elementMount, propertyPath: [] }] }),
    false,
  ],
  ['a constant', binding('static', { value: [{ a: null }] }), true],
  ['a constant without a value', binding('static', {}), false],
  ['a key of a domain property', binding('domainPropertyKey', { source, suffix: '' }), true],
  [
    'a decoded model array',
    binding('modelArrayDecode', { targetMountPath: mount, targetPropertyId: 'p', fieldMappings: [] }),
    true,
  ],
  ['a decoded transform', decode(selected), true],
  ['a decoded transform that is not chosen', decode({ kind: 'unselected' }), false],
  ['an unknown kind', binding('other', {}), false],
])('a binding of user data with %s', (_, input, accepted) => {
  expect(grammar.userDataValue.safeParse(input).success).toBe(accepted)
})

const invocation = (args: unknown[]) => ({ target: { kind: 'unselected' }, arguments: args })
const calling = (inner: unknown) => ({
  parameterName: 'reward',
  source: { kind: 'actionTransformRef', invocation: inner },
})
const nested = (lists: number): ReturnType<typeof invocation> =>
  invocation(lists === 1 ? [] : [calling(nested(lists - 1))])
const guard = (args: unknown) => guardTransformArguments(args, new NestedTreeTraversal())

test('an action program may call a transform that is not chosen yet, and hand it the action of another', () => {
  expect(grammar.actionProgram.safeParse({ kind: 'transform', invocation: nested(3) }).success).toBe(true)
  expect(grammar.actionProgram.safeParse({ kind: 'domainProperty' }).success).toBe(true)
})

test('transform calls that hold themselves or nest too deep are refused before the shape walks them', () => {
  const args: unknown[] = []
  args.push(calling(invocation(args)))
  expect(guard(args)).toEqual(Result.failure('circularReference'))
  expect(guard(nested(MAX_NESTING_DEPTH).arguments).kind).toBe('success')
  expect(guard(nested(MAX_NESTING_DEPTH + 1).arguments)).toEqual(Result.failure('depthLimitExceeded'))
  const shared = invocation([])
  expect(guard([calling(shared), calling(shared)]).kind).toBe('success')
  const parsed = grammar.actionProgram.safeParse({ kind: 'transform', invocation: invocation(args) })
  expect(parsed.error?.issues).toMatchObject([
    { path: ['invocation', 'arguments'], message: 'Cyclic transform invocation' },
  ])
})
