import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import type { ShortMasterData } from '#fixtures/short-form/resources.ts'
import { collectInvalidFields } from './invalid-fields.ts'

const CONSUME = 'KvxInventory:ConsumeItemSetByUserId'
const REQUEST = ['namespaceName', 'inventoryName', 'itemName', 'userId'].map((parameterName) => ({
  kind: 'static',
  parameterName,
  value: 'main',
}))
const count = { kind: 'static', parameterName: 'consumeCount', value: 500 }
const price = (...more: readonly object[]) => ({
  kind: 'concrete',
  actionName: CONSUME,
  requestBindings: [...REQUEST, count, ...more],
})

function invalidFieldsOf(rate: Partial<ShortMasterData>) {
  const project = buildProject({
    core: {
      masterData: {
        Market: { model: 'exchange/Namespace', bindings: { name: 'static market' } },
        Rate: { model: 'exchange/RateModel', parent: 'Market', bindings: { name: 'static rate' }, ...rate },
      },
    },
  })
  const pkg = project.getPackage(PackageId.trusted('core')) ?? expect.fail('The project has the package')
  return collectInvalidFields({ pkg, project, catalog })
}

test.each<[string, Partial<ShortMasterData>, readonly object[]]>([
  ['fields that the catalog has', { groups: { consumeActions: price() } }, []],
  [
    'a field that the catalog lacks',
    { bindings: { name: 'static rate', metdata: 'static a' } },
    [{ fieldName: 'metdata', reason: 'unknown' }],
  ],
  [
    'a price in a field that the catalog lacks',
    { groups: { consumeAction: price() } },
    [{ fieldName: 'consumeAction', reason: 'unknown' }],
  ],
  [
    'a price in a field for texts',
    { groups: { metadata: price() } },
    [{ fieldName: 'metadata', reason: 'takesNoActions' }],
  ],
  [
    'two prices, of which one would be lost',
    { groups: { consumeActions: price({ ...count, value: 7 }) } },
    [{ fieldName: 'consumeCount', reason: 'duplicate', actionName: CONSUME }],
  ],
])('%s', (_, rate, expected) => {
  const found = invalidFieldsOf(rate)
  expect(found).toHaveLength(expected.length)
  expect(found).toMatchObject(expected.map((field) => ({ kind: 'boundFieldInvalid', resourceId: 'md_Rate', ...field })))
})
