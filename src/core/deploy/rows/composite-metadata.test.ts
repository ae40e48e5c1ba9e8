import { expect, test } from 'vitest'
import { tracedRoot } from '#fixtures/built-master-data.ts'
import type { ShortBindings } from '#fixtures/short-form/resources.ts'

const bags = (
  { model = 'inventory/InventoryModel', bindings = {} }: { model?: string; bindings?: ShortBindings },
  bag: object = { size: 2, owner: 'old' },
) =>
  tracedRoot(
    {
      types: {
        Owner: { key: ['code'], properties: { code: 'string' } },
        Bag: { key: ['size', 'owner'], properties: { size: 'int32', owner: 'ref Owner' } },
      },
      rows: { Owner: { old: { code: 'ann' } }, Bag: { first: { ...bag } } },
      masterData: {
        Root: { model: 'inventory/Namespace', bindings: { name: 'static "bags"' } },
        Bags: { model, parent: 'Root', mount: 'Bag', bindings: { name: 'Bag.id', ...bindings } },
      },
    },
    'Root',
  )

test('the record of a row holds the members of its key, references by the id that is sent', () => {
  const { result, trace } = bags({})
  expect(trace.failures).toEqual([])
  const [record] = result.json.inventoryModels as readonly { readonly metadata: string }[]
  expect(JSON.parse(record?.metadata ?? '')).toEqual({
    owner: { present: true, value: 'ann' },
    size: { present: true, value: 2 },
  })
})

test('a text that somebody else wrote into the field is kept and told', () => {
  const { trace } = bags({ bindings: { metadata: 'static "mine"' } })
  expect(trace.failures).toMatchObject([{ kind: 'compositeKeyMetadataConflict', resourceId: 'md_Bags' }])
})

test('a row whose key does not compose has no members to write', () => {
  const { trace } = bags({}, { size: 2 })
  expect(trace.failures).toMatchObject([
    { kind: 'compositeKeyMetadataUnsupported', reason: { kind: 'memberValueInvalid', memberName: 'owner' } },
  ])
})
