import fc from 'fast-check'
import { expect, test } from 'vitest'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import {
  masterAssignedRow,
  NO_ROW,
  resolveMasterLoadingModel,
} from '#core/rows/binding-access/writes/master-data-writes.ts'
import { planParentRowScope } from '#core/rows/row-scopes/parent-row-scope.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { randomResourceTrees, resourcesBelowAncestors } from '#fixtures/random-resource-trees.ts'
import { bindingFromAbove, mountPathOf, type Stored } from '#fixtures/short-form/references.ts'
import type { ShortMasterData } from '#fixtures/short-form/resources.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import type { ResourceBindingAccess, ResourceBindingWriteChecks } from './access-records.ts'
import { iterateResourceBindingAccess } from './resource-access.ts'

const CHECKS: ResourceBindingWriteChecks = { arrayMembership: () => 'written' }

test('where nothing ties rows to those of an ancestor, no value is read back into the ancestor', () => {
  let untied = 0
  fc.assert(
    fc.property(randomResourceTrees, (project) => {
      for (const { bound, resource, ancestor } of resourcesBelowAncestors(project)) {
        const context = { bound, catalog, checks: CHECKS }
        const mount = ancestor.ownMountPath ?? MountPath.local(DomainTypeId.trusted('dt_Item'))
        const source = BindingSource.parent(ancestor.id, BindingSource.direct(mount, PropertyId.trusted('prop_first')))
        const row = masterAssignedRow(context, resource, resolveMasterLoadingModel(context, resource), source)
        if (planParentRowScope({ resource, ancestor, bound, catalog }).kind === 'success') continue
        untied++
        expect(row).toBe(NO_ROW)
      }
    }),
    { numRuns: 2000 },
  )
  expect(untied).toBeGreaterThan(0)
})

const through = (reference: string, target: string, propertyId: string): Stored => ({
  kind: 'domainProperty',
  source: {
    scopes: [],
    terminal: {
      kind: 'idRef',
      refChain: [{ refPropertyId: reference, targetMountPath: mountPathOf(target) }],
      propertyId,
    },
  },
})

const typesOfGame = {
  Item: { properties: { code: 'string', note: 'string', size: 'int32', next: 'ref Item', shop: 'ref Shop' } },
  Shop: { properties: { title: 'string' } },
  Settings: { singleEntry: true, properties: { note: 'string', own: 'ref Settings' } },
}

function accessesOf(asked: ShortMasterData, checks: ResourceBindingWriteChecks): readonly ResourceBindingAccess[] {
  const project = buildProject({
    game: {
      types: typesOfGame,
      masterData: { Parent: { model: 'shop/ItemModel', mount: 'Shop' }, Asked: asked },
    },
  })
  const bound = requirePackage(project, PackageId.trusted('game'))
  const resource = bound.pkg.masterDataResources.toArray().find(({ id }) => id === 'md_Asked')
  if (resource === undefined) throw new Error('The package lacks the resource')
  return [...iterateResourceBindingAccess({ bound, catalog, resource, checks })]
}

const item = (bindings: ShortMasterData['bindings']): ShortMasterData => ({
  model: 'shop/ItemModel',
  mount: 'Item',
  bindings,
})

const mount = (reference: string) => ({ kind: 'mount', mountPath: mountPathOf(reference) })

test.each<[string, ShortMasterData, string, string, object]>([
  ['a property of the row', item({ metadata: 'Item.note' }), 'written', 'prop_note', mount('Item')],
  ['a key', item({ name: 'Item.code' }), 'refused', 'prop_code', mount('Item')],
  ['the id of the row', item({ metadata: 'Item.id' }), 'refused', 'id', mount('Item')],
  ['a number in a text', item({ metadata: 'Item.size' }), 'refused', 'prop_size', mount('Item')],
  ['an element of a list', item({ 'prices[0].currency': 'Item.note' }), 'refused', 'prop_note', mount('Item')],
  [
    'the id of the row that a reference names',
    item({ metadata: through('prop_shop', 'Shop', 'id') }),
    'written',
    'prop_shop',
    mount('Item'),
  ],
  [
    'a property of another row of the type',
    item({ metadata: through('prop_next', 'Item', 'prop_note') }),
    'refused',
    'prop_note',
    mount('Item'),
  ],
  [
    'a property of the only row of a type, through a reference to it',
    {
      model: 'shop/ItemModel',
      mount: 'Settings',
      bindings: { metadata: through('prop_own', 'Settings', 'prop_note') },
    },
    'written',
    'prop_note',
    mount('Settings'),
  ],
  [
    'a property of the parent row that the row refers to',
    { ...item({ metadata: bindingFromAbove('Parent', 'Shop.title') }), parent: 'Parent' },
    'written',
    'prop_title',
    mount('Shop'),
  ],
  [
    'a property of a parent row when all rows are taken',
    {
      ...item({ metadata: bindingFromAbove('Parent', 'Shop.title') }),
      parent: 'Parent',
      rowSelection: { kind: 'allRows' },
    },
    'written',
    'prop_title',
    mount('Shop'),
  ],
  [
    'a property of the parent row where it has no rows but these',
    { model: 'shop/ItemModel', parent: 'Parent', bindings: { metadata: bindingFromAbove('Parent', 'Shop.title') } },
    'written',
    'prop_title',
    mount('Shop'),
  ],
  [
    'the namespace of a service',
    { ...item({ description: 'Item.note' }), model: 'shop/Namespace' },
    'refused',
    'prop_note',
    mount('Item'),
  ],
  [
    'nothing without a mount',
    { model: 'shop/ItemModel', bindings: { metadata: 'Item.note' } },
    'refused',
    'prop_note',
    { kind: 'noMount' },
  ],
])('master data reads back %s', (_, asked, verdict, propertyId, location) => {
  const [read, write, ...others] = accessesOf(asked, CHECKS)
  expect(others).toEqual([])
  expect(read).toMatchObject({ kind: 'read', parameterName: Object.keys(asked.bindings ?? {})[0] })
  expect(write).toMatchObject({ kind: 'write', verdict, propertyId, location })
  expect(write).toHaveProperty('site', verdict === 'refused' ? undefined : expect.anything())
})

test('without a catalog nobody can tell whether a value is read back, and requests give none back', () => {
  const asked = {
    ...item({ name: 'Item.code', metadata: 'static x' }),
    groups: { acquireActions: { action: 'KvxShop:AcquirePurchaseByUserId', request: { count: 'Item.size' } } },
  }
  expect(accessesOf(asked, 'withoutCatalog')).toMatchObject([
    { kind: 'read', parameterName: 'name' },
    { kind: 'write', verdict: 'unchecked', propertyId: 'prop_code' },
    { kind: 'read', parameterName: 'count', actionProperty: { name: 'acquireActions', index: 0 } },
  ])
})
