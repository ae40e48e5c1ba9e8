/*
 * Builds a project with one purchase, resolves the keys of its model and compares the kind of each
 * key, not the binding behind it. The fixture's `Item` belongs to `Shop` and both have a static
 * name, so a purchase linked to `Item` can get its names from masters, while one without a link
 * has its own bindings alone.
 */
import { expect, test } from 'vitest'
import { resolveFixedKeysFromMount } from '#core/model/bound-resources/master-links.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import type { ShortBindings } from '#fixtures/short-form/resources.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { resolveUserDataKeyProperties } from './user-data-keys.ts'

const masterData = {
  Shop: { model: 'shop/Namespace', bindings: { name: 'static main' } },
  Item: { model: 'shop/ItemModel', parent: 'Shop', bindings: { name: 'static sword' } },
}

/** The kinds of the keys by field name. */
function keysOf(bindings: ShortBindings, master?: string, isMasterKnown = true) {
  const purchase = { model: 'shop/Purchase', bindings, ...(master === undefined ? {} : { master }) }
  const [pkg] = buildProject({ game: { masterData, userData: { Purchase: purchase } } })
  const [resource] = pkg?.userDataResources.toArray() ?? []
  const model = resource && smallCatalog.getModelFor(resource.location)
  if (pkg === undefined || resource === undefined || model === undefined) throw new Error('the fixture has no model')
  const { location, linkedMasterResourceId } = resource
  const schema = {
    model,
    properties: Result.unwrap(smallCatalog.resolveResourceModelProperties(model, 'userData')),
  }
  const query = { linkedMasterResourceId, pkg: pkg.structure, catalog: smallCatalog, location }
  // Undefined stands for a linked master whose keys were not looked up, which the resolver tells
  // apart from a resource that has no link.
  const mountedKeys = isMasterKnown ? resolveFixedKeysFromMount(query) : undefined
  const keys = resolveUserDataKeyProperties({ schema, resource, mountedKeys })
  return Object.fromEntries(Array.from(keys, ([name, { kind }]) => [name, kind]))
}

const user = { userId: 'currentUser' }

// The rows call `keysOf` while the table is built, so a broken fixture throws before a case
// starts. In the first row the purchase binds `itemName` itself, yet the kind is `mounted`, since
// the master goes before its own `static axe`.
test.each([
  [
    'from the master that it belongs to',
    keysOf({ itemName: 'static axe' }, 'Item'),
    { ...user, name: 'mounted', itemName: 'mounted' },
  ],
  ['from its own bindings without a master', keysOf({ itemName: 'static axe' }), { ...user, itemName: 'selfBound' }],
  ['from nowhere while the master is not known', keysOf({ itemName: 'static axe' }, 'Item', false), user],
  ['from the signed-in player when that key is left out', keysOf({ userId: { kind: 'skip' } }), user],
  ['from a binding in place of the player', keysOf({ userId: 'static u1' }), { userId: 'selfBound' }],
])('the keys of a purchase come %s', (_, keys, expected) => {
  expect(keys).toEqual(expected)
})
