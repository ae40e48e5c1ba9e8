import { expect, test } from 'vitest'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import {
  type AggregationVocabulary,
  BindingExpression,
  collectUnresolvedAggregationReferences,
} from './binding-expression.ts'
import { AggregateExpressionReferences, type CallArguments, ExpressionText } from './call-arguments.ts'

const typeId = DomainTypeId.trusted('dt_item')
const listOf = (property: string) => MountPath.inlineElement(MountPath.local(typeId), [PropertyId.trusted(property)])
const [rewards, costs, gifts] = [listOf('prop_rewards'), listOf('prop_costs'), listOf('prop_gifts')]

const binding = (expression: string, inlineElements = [rewards, costs]): BindingExpression => ({
  ...BindingExpression.empty(BindingParameterPath.trusted('price')),
  expression,
  inlineElements,
})

test('a call designates a domain type by id, an inline list by its alias, or nothing', () => {
  const calls = ExpressionText.calls(
    binding('SUM("dt_item", "a") + MIN("#1", "b") + MAX("#2", "c") + SUM("", "") + SUM($a, "b") ?'),
  )
  expect(calls.map(({ functionName, selector }) => [functionName, selector])).toEqual([
    ['SUM', { kind: 'ordinary', typeId }],
    ['MIN', { kind: 'inlineElement', mount: costs }],
    ['MAX', undefined],
    ['SUM', undefined],
  ])
})

test('a rewrite replaces changed arguments only and leaves all other text as written', () => {
  const text = 'SUM( "It\\em", "price" )+"price" * MAX("Item","a\\"b")'
  const rewritten = AggregateExpressionReferences.rewriteAll(text, (calls) =>
    calls.map(({ typeArgument, propertyArgument }) => ({
      typeArgument,
      propertyArgument: propertyArgument === 'price' ? 'say "hi"' : propertyArgument,
    })),
  )
  expect(rewritten).toBe('SUM( "It\\em", "say \\"hi\\"" )+"price" * MAX("Item","a\\"b")')
  expect(() => AggregateExpressionReferences.rewriteAll(text, () => [])).toThrow('0 rewrites returned for 2 calls')
})

test('rewritten calls share one alias for a list, and lists that no call names are dropped', () => {
  const rewritten = ExpressionText.rewriteCalls(
    binding('SUM("#0", "a") + SUM("#1", "b") + SUM("Gift", "c") + SUM("Gift", "d") + SUM("Lost", "e")'),
    ({ typeArgument, propertyArgument }) => {
      if (typeArgument === '#0') return { type: { kind: 'ordinary', typeId }, propertyArgument }
      if (typeArgument === 'Gift') return { type: { kind: 'inlineElement', mount: gifts }, propertyArgument: 'prop_c' }
      return { type: typeArgument, propertyArgument }
    },
  )
  expect(rewritten).toEqual({
    expression: 'SUM("dt_item", "a") + SUM("#0", "b") + SUM("#1", "prop_c") + SUM("#1", "prop_c") + SUM("Lost", "e")',
    inlineElements: [costs, gifts],
  })
  const stored = binding('SUM("#0", "a") + SUM("#1", "b")')
  const asWritten = ({ typeArgument, propertyArgument }: CallArguments) => ({ type: typeArgument, propertyArgument })
  expect(ExpressionText.rewriteCalls(stored, asWritten)).toBe(stored)
})

const vocabulary: AggregationVocabulary = {
  entryOf: (selector) =>
    selector.kind === 'ordinary'
      ? { name: 'Item', propertyNames: new Map([['prop_price', 'price']]) }
      : selector.mount === rewards
        ? { name: 'Item.rewards', propertyNames: new Map([['prop_count', 'count']]) }
        : undefined,
}

test('messages show names in place of stored ids and aliases', () => {
  const stored = binding('SUM("dt_item", "prop_price") + MAX("#0", "prop_count") + MIN("#1", "prop_x")')
  expect(BindingExpression.renderNames(stored, vocabulary)).toBe(
    'SUM("Item", "price") + MAX("Item.rewards", "count") + MIN("dt_item.prop_costs", "prop_x")',
  )
  const unneeded = () => expect.unreachable('no call, no vocabulary')
  expect(BindingExpression.renderNames(binding('$a + 1'), unneeded)).toBe('$a + 1')
})

test('references that the package lacks are found in the stored arguments', () => {
  const stored = binding('SUM("dt_item", "prop_gone") + MIN("#1", "prop_x") + MAX("", "") + MAX("#0", "prop_count")')
  expect(BindingExpression.findUnresolved(stored, vocabulary)).toEqual([
    { kind: 'property', typeName: 'Item', propertyArgument: 'prop_gone' },
    { kind: 'domainType', typeArgument: 'dt_item.prop_costs' },
    { kind: 'domainType', typeArgument: '' },
  ])
})

test('unresolved references are placed on the binding and the action property that hold them', () => {
  const stored = binding('SUM("Gone", "a")', [])
  const { parameterName } = stored
  const reference = { kind: 'domainType', typeArgument: 'Gone' }
  const model = { kind: 'modelBindings' }
  const action = { kind: 'actionProperty', propertyName: 'rewards' }
  const scopes = [model, action].map((site) => ({ site, bindings: [{ kind: 'static' }, stored] }))
  expect(collectUnresolvedAggregationReferences(scopes, { entryOf: () => undefined })).toEqual([
    { parameterName, actionProperty: undefined, site: model, reference, binding: stored },
    { parameterName, actionProperty: 'rewards', site: action, reference, binding: stored },
  ])
})

test('a stored binding restores only with text and inline element mounts', () => {
  const stored = binding('1')
  const { parameterName } = stored
  const restore = (json: unknown) => BindingExpression.restore(parameterName, json)
  expect(restore(stored)).toEqual({ kind: 'success', value: stored })
  expect(restore({ ...stored, expression: 1 })).toMatchObject({ error: { path: ['expression'] } })
  expect(restore({ ...stored, inlineElements: [rewards, MountPath.local(typeId)] })).toMatchObject({
    error: { path: ['inlineElements', 1, 'kind'] },
  })
})

test('renaming a package keeps a binding that does not name it', () => {
  const [oldId, newId] = [PackageId.trusted('old'), PackageId.trusted('new')]
  const stored = binding('1')
  expect(BindingExpression.renamePackageId(stored, oldId, newId)).toBe(stored)
  const foreign = (id: PackageId) =>
    MountPath.inlineElement(MountPath.dependency(id, typeId), [PropertyId.trusted('prop_rewards')])
  expect(BindingExpression.renamePackageId(binding('1', [foreign(oldId)]), oldId, newId).inlineElements).toEqual([
    foreign(newId),
  ])
})
