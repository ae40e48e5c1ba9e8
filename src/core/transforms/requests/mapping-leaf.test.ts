import { expect, test } from 'vitest'
import { KvxActionName } from '#core/values/names/catalog-names.ts'
import { PropertyPath } from '#core/values/paths/property-path.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { resolveMappingPathLeaf } from './mapping-leaf.ts'

test.each([
  ['depositTransactions', '[]money2::DepositTransaction'],
  ['depositTransactions[3]', 'money2::DepositTransaction'],
  ['depositTransactions[0].price', 'float64'],
  ['depositTransactions.price', 'parameterNotInnerModel'],
  ['depositTransactions[0].price[1]', 'indexBelowFirstStep'],
  ['depositTransactions[0].cost', 'unknownInnerModelProperty'],
  ['slot[0]', 'parameterNotArray'],
  ['slot.value', 'parameterNotInnerModel'],
  ['pocket', 'unknownActionParameter'],
])('the path %s leads to %s', (text, expected) => {
  const action = realCatalog.getTransactionAction(KvxActionName.trusted('KvxMoney2:DepositByUserId'))
  const path = PropertyPath.parse(text)
  if (action === undefined || path === undefined) throw new Error('The action and the path exist')
  const leaf = resolveMappingPathLeaf(path, action, realCatalog)
  expect(leaf.kind === 'success' ? leaf.value.parsedType.typeString : leaf.error.kind).toBe(expected)
  if (leaf.kind === 'success') {
    expect(leaf.value.levelFields.map(({ name }) => name)).toContain(path.segments.at(-1)?.name)
  }
})
