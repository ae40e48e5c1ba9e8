import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import type { MountPath } from '#core/values/paths/mount-path.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { dupKeyForMasterData, dupKeyForUserData } from './resource-duplicates.ts'
import { isSameMountedTypeSite } from './site-identity.ts'

const GAME = PackageId.trusted('game')

const gameOf = (game: ShortPackage, others: Readonly<Record<string, ShortPackage>> = {}) =>
  requirePackage(buildProject({ game, ...others }), GAME)

const typeId = (name: string) => DomainTypeId.trusted(`dt_${name}`)

test('a list inside a type is another site than the type', () => {
  const bound = gameOf({ types: { Item: { properties: { drops: { elements: { id2: 'string' }, key: ['id2'] } } } } })
  const host: MountPath = { kind: 'local', typeId: typeId('Item') }
  const list: MountPath = { kind: 'inlineElement', host, propertyPath: [PropertyId.trusted('prop_drops')] }
  const [type, elements] = [host, list].map((path) => bound.resolveMountPathToSite(path))
  if (type === undefined || elements === undefined) throw new Error('The mounts do not resolve')
  expect(isSameMountedTypeSite(type, elements)).toBe(false)
  expect(isSameMountedTypeSite(elements, { ...elements })).toBe(true)
})

test('resources are the same when only their ids and parents differ', () => {
  const items = { model: 'shop/ItemModel', mount: 'Item', bindings: { name: 'static sword' } }
  const { pkg } = gameOf({
    types: { Item: {} },
    masterData: {
      Items: items,
      Copy: { ...items, parent: 'Items' },
      Others: { ...items, rowSelection: { kind: 'allRows' } },
      Loose: { model: 'shop/ItemModel' },
    },
    userData: {
      Owned: { model: 'shop/OwnedModel', master: 'Items' },
      Free: { model: 'shop/OwnedModel' },
    },
  })
  const [first, copy, others] = pkg.masterDataResources.toArray().map(dupKeyForMasterData)
  expect(copy).toBe(first)
  expect(others).not.toBe(first)
  const [owned, free] = pkg.userDataResources.toArray().map(dupKeyForUserData)
  expect(owned).not.toBe(free)
})
