/*
 * Checks how the keys of an entry follow from the namespaces above it, with Items below Inner
 * below Outer in each case. The cases vary only the name bindings of the two namespaces, then ask
 * which of them supplies namespaceName, what is injected into the ZUQ parameters, and which keys
 * user data takes over.
 */
import { expect, test } from 'vitest'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import { boundMasterDataResources } from './bound-resources.ts'
import {
  collectParentKeyBindingPreferences,
  type KeyedResource,
  planZuqParentKeyInjection,
  resolveUserDataKeys,
} from './parent-keys.ts'

/** Items below two namespaces, one inside the other. */
function itemsBelow(outerName: string, innerName: string | undefined): KeyedResource {
  const [pkg] = buildProject({
    game: {
      types: { Shop: { properties: { name: 'string' } }, Item: { properties: { code: 'string' } } },
      masterData: {
        Outer: { model: 'shop/Namespace', bindings: { name: outerName } },
        Inner: {
          model: 'shop/Namespace',
          parent: 'Outer',
          bindings: innerName === undefined ? {} : { name: innerName },
        },
        Items: { model: 'shop/ItemModel', parent: 'Inner', bindings: { name: 'Item.code' } },
      },
    },
  }).structure
  // Items is declared last and is therefore the last resource in the order of the package.
  const resource = pkg && boundMasterDataResources(pkg).at(-1)?.resource
  if (pkg === undefined || resource === undefined) throw new Error('the package has resources')
  return { resource, pkg, catalog }
}

const PROPERTY = 'Shop.name'
const ZUQ_KEY = 'replacedItemId.{namespaceName}'

// A static name wins even from further out, as in the second row, where Outer beats the property
// at Inner. Without a static name the nearest binding counts, and the last row skips Inner because
// it binds nothing.
test.each([
  ['static main', 'static event', 'authored', 'md_Inner'],
  ['static main', PROPERTY, 'authored', 'md_Outer'],
  [PROPERTY, PROPERTY, 'nearest', 'md_Inner'],
  [PROPERTY, undefined, 'nearest', 'md_Outer'],
])('of %s, and %s nearer to the entry, the %s one at %s supplies the key', (outer, inner, kind, owner) => {
  const keyed = itemsBelow(outer, inner)
  const parentKeys = catalog.getModelFor(keyed.resource.location)?.parentKeys ?? []
  const preferences = [...collectParentKeyBindingPreferences(parentKeys, keyed)]
  expect(preferences).toMatchObject([['namespaceName', { kind, owner: { id: owner }, fieldName: 'name' }]])
})

// Only a static text is injected. In the first row main is taken from Outer past the property at
// Inner, while the static 5 of the third row stays unresolved just as a property does.
test.each([
  ['static main', PROPERTY, 'main'],
  ['static main', 'static event', 'event'],
  ['static 5', PROPERTY, undefined],
  [PROPERTY, PROPERTY, undefined],
])('below %s and %s an entry gets the ZUQ key %s', (outer, inner, value) => {
  const plan = planZuqParentKeyInjection(itemsBelow(outer, inner))
  // The parameter name is reported in its two parts, the property before the dot and the key
  // inside the braces.
  const unresolved = [[ZUQ_KEY, { keyName: 'namespaceName', propertyName: 'replacedItemId' }]]
  expect(plan?.forEntry(new Set())).toEqual(
    value === undefined
      ? { injected: [], unresolved }
      : { injected: [{ parameterName: ZUQ_KEY, value }], unresolved: [] },
  )
  // An entry that already has the parameter is left alone: nothing is injected, and nothing counts
  // as unresolved even where no value was found.
  expect(plan?.forEntry(new Set([ZUQ_KEY]))).toEqual({ injected: [], unresolved: [] })
})

test('user data takes over the keys of its master: those of the parents, then its own', () => {
  // Inner has no name here, so main comes from Outer. The spread map also fixes the order of the
  // keys.
  expect([...resolveUserDataKeys(itemsBelow('static main', undefined))]).toMatchObject([
    ['namespaceName', { keyKind: 'parentKey', binding: { kind: 'static', value: 'main' } }],
    ['itemName', { keyKind: 'ownKey', binding: { kind: 'domainProperty' } }],
  ])
})
