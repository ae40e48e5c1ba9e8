/*
 * Builds a one-package project around a single kind of resource, collects its key scopes and
 * compares them in a reduced form. The cases cover where keys can be bound and how a conditional
 * field affects them.
 */
import { expect, test } from 'vitest'
import { buildPackages } from '#fixtures/project-builder.ts'
import type { ShortMasterData } from '#fixtures/short-form/resources.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { collectActiveResourceKeyScopes } from './resource-key-scopes.ts'

const resourceKey = { kind: 'resourceKey' }
const buying = { action: 'KvxShop:Buy', request: { itemName: resourceKey, quantity: 'static 1' } }

/**
 * Keeps the kind, the property name and the parameter names of each scope, so expectations need
 * neither whole bindings nor programs.
 */
const scopesOf = (resource: Omit<ShortMasterData, 'model'>) => {
  const [pkg] = buildPackages({ game: { masterData: { Items: { model: 'shop/ItemModel', ...resource } } } })
  return (pkg?.masterDataResources.toArray() ?? [])
    .flatMap((item) => collectActiveResourceKeyScopes(item, smallCatalog))
    .map(({ kind, propertyName, bindings }) => [kind, propertyName, bindings.map(({ parameterName }) => parameterName)])
}

// The fixed `metadata` and `quantity` appear in no scope, as only key bindings are collected. The
// order is part of the expectation: model, own action, then properties.
test('keys of the referenced resource fill the model, the action and the actions of properties', () => {
  const bindings = { name: resourceKey, metadata: 'static a' }
  expect(scopesOf({ bindings, program: buying, groups: { acquireActions: buying } })).toEqual([
    ['model', undefined, ['name']],
    ['request', undefined, ['itemName']],
    ['request', 'acquireActions', ['itemName']],
  ])
})

// `bundleSize` applies depending on `kind`. A fixed `single` rules it out, and the emptied model
// scope vanishes with it; a value read from the row is not known in advance, so the field stays in
// force.
test.each([
  ['that does not apply', 'static single', []],
  ['that applies', 'static bundle', [['model', undefined, ['bundleSize']]]],
  ['that may apply', 'Item.kind', [['model', undefined, ['bundleSize']]]],
])('a key fills no field %s', (_, kind, expected) => {
  expect(scopesOf({ bindings: { kind, bundleSize: resourceKey } })).toEqual(expected)
})
