import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import {
  inoperableBindingMounts,
  storedMasterModelBindingMount,
} from '#core/transforms/binding-checks/resources/stored-binding-mounts.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { dependencyMountRepair } from './dependency-mount-repair.ts'
import { detectInvalidInstances, invalidUserDataReference } from './invalid-references.ts'

const game = PackageId.trusted('game')
const item = { Item: { properties: { code: 'string' } } }

const withGame = (pkg: ShortPackage) =>
  requirePackage(
    buildProject({ base: { types: item, rows: { Item: { sword: { code: 'a' } } } }, game: { on: ['base'], ...pkg } }),
    game,
  )

test.each<[string, ShortPackage, string, object]>([
  ['a package that cannot be edited', { from: 'npm' }, 'Item', { kind: 'packageNotEditable' }],
  ['a type that is gone', {}, 'Gone', { kind: 'chooseAnother' }],
  ['a type without an overlay', {}, 'Item', { kind: 'chooseAgain' }],
  [
    'a type with overlays',
    { overlays: { Gold: { of: 'base.Item' }, Bronze: { of: 'base.Item' } } },
    'Item',
    { kind: 'chooseOverlay', overlayNames: ['Bronze', 'Gold'] },
  ],
  ['a type whose name is taken', { types: item }, 'Item', { kind: 'renameTakenType', name: 'Item' }],
])('a mount on a dependency is mended for %s', (_, pkg, type, expected) => {
  const bound = withGame(pkg)
  const mountPath = MountPath.dependency(PackageId.trusted('base'), DomainTypeId.trusted(`dt_${type}`))
  expect(dependencyMountRepair({ pkg: bound.pkg, project: bound.project, mountPath })).toEqual(expected)
  expect(bound.project.getPackage(game)).toBe(bound.pkg)
})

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
  expect(broken && inoperableBindingMounts(broken, bound)).toMatchObject([
    { site: { kind: 'modelBindings' }, parameterNames: ['name'] },
    {
      site: { kind: 'actionProperty', propertyName: 'paid', programIndex: 0, groupIndex: 0 },
      parameterNames: ['itemName'],
    },
  ])
  const [lost] = bound.pkg.userDataResources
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
  expect(mountOf({ ...binding })).toBeUndefined()
})

test('rows are lost with their type, changes of rows only when they hold values', () => {
  const { pkg, project } = withGame({
    types: item,
    rows: { Item: { axe: { code: 'b' } }, Gone: { ghost: { code: 'c' } } },
    changes: { 'base.Item': { sword: { code: 'd' } }, 'base.Gone': { ghost: { code: 'e' } } },
  })
  const invalidIds = (typeIds: readonly string[]) =>
    Array.from(detectInvalidInstances(pkg, project, new Set(typeIds.map(DomainTypeId.trusted))), (key) =>
      key.slice(key.lastIndexOf('/') + 1),
    )
  expect(invalidIds([])).toEqual(['ghost'])
  expect(invalidIds(['dt_Item'])).toEqual(['axe', 'ghost'])
})
