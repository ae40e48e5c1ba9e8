/*
 * Checks how built rows are matched with the keys by which a game looks them up. The helper builds
 * a small project in which `Bags` is mounted on the type `Bag` below `Root`, and asks for the
 * aliases of `Bags`; the tests differ in the rows they pass.
 */
import { expect, test } from 'vitest'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { masterDataId } from '#fixtures/deploy-reads.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { expectedRuntimeAliases } from './expected-runtime-aliases.ts'

/**
 * The property name of a row is its stored id, `code` is its declared key, and `label` becomes the
 * name of the model.
 */
const bags = (rows: Readonly<Record<string, object>>) => {
  const project = buildProject({
    core: {
      types: { Bag: { key: ['code'], properties: { code: 'string', label: 'string' } } },
      rows: { Bag: rows as Readonly<Record<string, Readonly<Record<string, unknown>>>> },
      masterData: {
        Root: { model: 'inventory/Namespace', bindings: { name: 'static "bags"' } },
        Bags: { model: 'inventory/InventoryModel', parent: 'Root', mount: 'Bag', bindings: { name: 'Bag.label' } },
      },
    },
  })
  const resource = ExternalResourceRef.masterData(PackageId.trusted('core'), masterDataId('Bags'))
  return expectedRuntimeAliases(project, realCatalog, resource)
}

// The row stored as `old` has the code `small`, so it deploys as `small` and keeps `old` as an
// alias. For `big` both are the same, and no alias is needed.
test('a row is tied to the keys by which the game finds it, with its former id', () => {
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

// Rows `a` and `b` both get the name `Same`, so neither is listed and `unresolved` turns true,
// while `c` still gets its entry.
test('rows that the game cannot tell apart are left out', () => {
  const aliases = bags({
    a: { code: 'a', label: 'Same' },
    b: { code: 'b', label: 'Same' },
    c: { code: 'c', label: 'C' },
  })
  expect(aliases).toMatchObject({ kind: 'available', unresolved: true, rows: [{ deployId: 'c' }] })
})
