import { expect, test } from 'vitest'
import { tracedRoot } from '#fixtures/built-master-data.ts'
import type { ShortPackage } from '#fixtures/project-builder.ts'
import type { ShortBindings } from '#fixtures/short-form/resources.ts'
import type { ShortOverlay } from '#fixtures/short-form/types.ts'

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

const ADD_ONS: readonly (readonly [string, ShortOverlay, string | undefined])[] = [
  ['changes nothing of the type', { of: 'core.Kind' }, '{"code":{"present":true,"value":"gold"}}'],
  [
    'calls the member otherwise',
    { of: 'core.Kind', renames: { code: 'sku' } },
    '{"sku":{"present":true,"value":"gold"}}',
  ],
  ['gives a key of its own', { of: 'core.Kind', key: ['power'] }, '{"power":{"present":true,"value":1}}'],
  ['takes the key away', { of: 'core.Kind', key: 'suppress' }, undefined],
]

test.each(ADD_ONS)('the record of a row does not depend on who wrote a cell: an add-on %s', (_, overlay, metadata) => {
  const recordsWith = (changes: ShortPackage['changes']): unknown => {
    const core = {
      types: { Kind: { key: ['code'], properties: { code: 'string', power: 'int32', note: 'string' } } },
      rows: { Kind: { gold: { code: 'gold', power: 1 } } },
      masterData: {
        Root: { model: 'inventory/Namespace', bindings: { name: 'static "bags"' } },
        Kinds: { model: 'inventory/InventoryModel', parent: 'Root', mount: 'Kind', bindings: { name: 'Kind.id' } },
      },
    }
    const { result, trace } = tracedRoot(core, 'Root', {
      addon: { on: ['core'], overlays: { Kind: overlay }, changes },
    })
    expect(trace.failures).toEqual([])
    return result.json.inventoryModels
  }
  const untouched = recordsWith({})
  expect(untouched).toMatchObject([metadata === undefined ? {} : { metadata }])
  expect(recordsWith({ 'core.Kind': { gold: { note: 'seen' } } })).toEqual(untouched)
})
