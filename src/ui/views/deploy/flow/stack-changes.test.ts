import { expect, test } from 'vitest'
import { changedRowsOf } from '#core/deploy/template/changed-rows.ts'
import { StackChange } from './stack-changes.ts'

const bagOf = (...names: readonly string[]) =>
  ['inventoryModels:', '  - name: "bag"', '    itemModels:', ...names.map((name) => `      - name: "${name}"`)].join(
    '\n',
  )

test.each([
  ['a sword that got another ID', ['gold', 'steel-sword'], true],
  ['a deleted sword', ['gold'], false],
  ['a new shield', ['gold', 'sword', 'shield'], false],
])('%s', (_, names, mayBeRenamed) => {
  const rows = changedRowsOf(bagOf('gold', 'sword'), bagOf(...names))
  const item = { operation: 'update', resourceName: 'Items', resourceType: 'KVX::Inventory::Items', rows } as const
  expect(StackChange.mayBeRenamed(StackChange.listOf([item]))).toBe(mayBeRenamed)
})
