/*
 * Checks that bindings to rows which no longer exist are found in master data and in player data,
 * and that a mount is looked up only for the stored binding itself. The projects name a type
 * `Gone` that no package declares, next to `Item`, which exists.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import {
  inoperableBindingMounts,
  storedMasterModelBindingMount,
} from '#core/transforms/binding-checks/resources/stored-binding-mounts.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { invalidUserDataReference } from './invalid-references.ts'

const game = PackageId.trusted('game')
const item = { Item: { properties: { code: 'string' } } }

/**
 * `game` builds on `base`, and `pkg` is spread last, so a test adds its types and resources
 * without repeating the dependency.
 */
const withGame = (pkg: ShortPackage) =>
  requirePackage(
    buildProject({ base: { types: item, rows: { Item: { sword: { code: 'a' } } } }, game: { on: ['base'], ...pkg } }),
    game,
  )

test('resources that name rows which are gone are told with the bindings that do so', () => {
  const bound = withGame({
    types: item,
    masterData: {
      Whole: { model: 'shop/ItemModel', mount: 'Item', bindings: { name: 'Item.code' } },
      Broken: {
        model: 'shop/ItemModel',
        mount: 'Item',
        bindings: { name: 'Gone.code', kind: 'Item.code' },
        groups: { paid: { action: 'KvxShop:Buy', request: { itemName: 'Gone.code' } } },
      },
    },
    userData: {
      Lost: { model: 'shop/Purchase', mount: 'Gone', bindings: { count: 'Gone.code', itemName: 'Item.code' } },
    },
  })
  const [whole, broken] = bound.pkg.masterDataResources
  expect(whole && inoperableBindingMounts(whole, bound)).toEqual([])
  // `kind` reads `Item` and so is not listed beside `name`. The request of the action is a site of
  // its own, reported apart from the bindings of the model.
  expect(broken && inoperableBindingMounts(broken, bound)).toMatchObject([
    { site: { kind: 'modelBindings' }, parameterNames: ['name'] },
    {
      site: { kind: 'actionProperty', propertyName: 'paid', programIndex: 0, groupIndex: 0 },
      parameterNames: ['itemName'],
    },
  ])
  const [lost] = bound.pkg.userDataResources
  // The mount and `count` both name `Gone`, and both are told in one answer; `itemName` reads
  // `Item` and stays out.
  expect(lost && invalidUserDataReference(lost, bound)).toEqual({ ownMount: true, parameterNames: ['count'] })
})

test('only a stored binding has an authored mount', () => {
  const bound = withGame({ masterData: { Broken: { model: 'shop/ItemModel', bindings: { name: 'Gone.code' } } } })
  const [resource] = bound.pkg.masterDataResources
  const [binding] = resource?.declaredBindings ?? []
  if (resource === undefined || binding === undefined) throw new Error('the fixture has no binding')
  const mountOf = (asked: typeof binding) =>
    storedMasterModelBindingMount({ resourceId: resource.id, binding: asked, bound })
  expect(mountOf(binding)?.sourceKey).toMatch(/dt_Gone/)
  // A copy with the same content finds no mount, so the lookup goes by the identity of the binding
  // object and not by its parameter name.
  expect(mountOf({ ...binding })).toBeUndefined()
})
