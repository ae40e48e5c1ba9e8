/*
 * Checks, against the real catalog, which rows of a resource get aliases and by which keys the
 * game finds them. The tests hand rows of Bag to one helper, which builds a small project with a
 * namespace, a mounted resource below it and player data linked to that resource, and returns the
 * aliases for whichever of the two was asked about.
 */
import { expect, test } from 'vitest'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { masterDataId } from '#fixtures/deploy-reads.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { expectedRuntimeAliases } from './expected-runtime-aliases.ts'

type Rows = Readonly<Record<string, Readonly<Record<string, unknown>>>>

const core = PackageId.trusted('core')
const BAGS = ExternalResourceRef.masterData(core, masterDataId('Bags'))
const OWN_BAGS = ExternalResourceRef.userData(core, UserDataResourceId.trusted('ud_OwnBags'))

/**
 * Without a second argument the question is about the master data; player data has to be named.
 */
const bags = (rows: Rows, resource = BAGS) => {
  const project = buildProject({
    core: {
      types: { Bag: { key: ['code'], properties: { code: 'string', label: 'string' } } },
      rows: { Bag: rows },
      masterData: {
        Root: { model: 'inventory/Namespace', bindings: { name: 'static "bags"' } },
        Bags: { model: 'inventory/InventoryModel', parent: 'Root', mount: 'Bag', bindings: { name: 'Bag.label' } },
      },
      userData: { OwnBags: { model: 'inventory/Inventory', master: 'Bags' } },
    },
  })
  return expectedRuntimeAliases(project, realCatalog, resource)
}

test('a row is tied to the keys by which the game finds it, with its former id', () => {
  // Row old has the code small, so it is sent as small and keeps old as an alias. Row big has a
  // code equal to its id, so its list of aliases is empty.
  const aliases = bags({ old: { code: 'small', label: 'Small' }, big: { code: 'big', label: 'Big' } })
  expect(aliases).toMatchObject({
    kind: 'available',
    unresolved: false,
    rows: [
      {
        scopes: [{ keys: [{ value: 'bags' }] }, { keys: [{ externalName: 'inventoryName', value: 'Small' }] }],
        deployId: 'small',
        aliasIds: ['old'],
        backingIdentity: '["core","dt_Bag","core","core/dt_Bag/row_old"]',
      },
      { deployId: 'big', aliasIds: [] },
    ],
  })
})

test('rows that the game cannot tell apart are left out', () => {
  // The label is bound to the name, so a and b share the key Same and both drop out; c stays.
  const aliases = bags({
    a: { code: 'a', label: 'Same' },
    b: { code: 'b', label: 'Same' },
    c: { code: 'c', label: 'C' },
  })
  expect(aliases).toMatchObject({ kind: 'available', unresolved: true, rows: [{ deployId: 'c' }] })
})

test('data of players is found by the rows of the master data that it belongs to', () => {
  expect(bags({ big: { code: 'big', label: 'Big' } }, OWN_BAGS)).toMatchObject({ rows: [{ deployId: 'big' }] })
})
