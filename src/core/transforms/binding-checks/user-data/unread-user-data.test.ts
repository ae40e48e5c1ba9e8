import fc from 'fast-check'
import { expect, test } from 'vitest'
import { collectMasterLinkFindings } from '#core/model/bound-resources/master-links.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import { readUserDataResourceIds } from '#core/rows/binding-access/loaders/refused-binders.ts'
import { PackageId, UserDataResourceId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { collectDroppedLoaderCtorLiterals, findUnreadUserData, userDataWritesWhenLoaded } from './unread-user-data.ts'

const properties = {
  value: { type: 'int32', bindingHint: 'userData' },
  isOwned: { type: 'bool', bindingHint: 'userData' },
}
const parts = { elements: properties, key: [] }

const gameWith = (userData: ShortPackage['userData']): ProjectPackage =>
  requirePackage(
    buildProject({
      core: { types: { Base: { properties } } },
      game: {
        on: ['core'],
        types: { Item: { properties: { ...properties, parts } }, Shop: { properties } },
        masterData: {
          Staminas: { model: 'stamina/StaminaModel', mount: 'Item' },
          Parts: { model: 'stamina/StaminaModel', mount: 'Item/parts' },
          Elsewhere: { model: 'stamina/StaminaModel', mount: 'Shop' },
        },
        userData,
      },
    }),
    PackageId.trusted('game'),
  )

/** Reads a number of the player's data into the row. */
const stamina = (mount: string, more: object = {}) => ({
  model: 'stamina/Stamina',
  mount,
  bindings: { value: `${mount}.value` },
  ...more,
})
/** Tells whether the player has any data. */
const unloadable = (mount: string, more: object = {}) => ({
  model: 'inventory/SimpleInventory',
  mount,
  existencePropertyId: 'prop_isOwned',
  ...more,
})

const asked = (bound: ProjectPackage) => {
  const resource = bound.pkg.userDataResources.get(UserDataResourceId.trusted('ud_Asked'))
  return { resource: resource ?? expect.fail('The game has the resource'), bound, catalog }
}

test.each<[string, ShortPackage['userData'], object | undefined]>([
  ['on its own type', { Asked: stamina('Item') }, undefined],
  [
    'on a type of another package',
    { Asked: stamina('core.Base') },
    { kind: 'mountedOnDependencyType', typeName: 'Base', unwritten: { existence: false, parameterNames: ['value'] } },
  ],
  ['there without a value', { Asked: stamina('core.Base', { bindings: {} }) }, undefined],
  ['in a list without a master', { Asked: stamina('Item/parts') }, { kind: 'inheritedMountWithoutMaster' }],
  [
    'below a resource that names the master',
    { Above: stamina('Item', { master: 'Staminas' }), Asked: stamina('Item', { mount: undefined, parent: 'Above' }) },
    { kind: 'inheritedMasterOnType', masterResource: { resourceId: 'md_Staminas' } },
  ],
  ['without a loader', { Asked: unloadable('Item') }, { kind: 'loaderAbsent', absence: 'sdkLoaderMissing' }],
  ['without a loader and a value', { Asked: unloadable('Item', { existencePropertyId: undefined }) }, undefined],
  [
    'for which the client names no class',
    { Asked: unloadable('Item', { master: 'Staminas', existencePropertyId: undefined }) },
    { kind: 'binderNotGenerated', typeName: 'Item' },
  ],
  [
    'beside others that refuse the class',
    {
      First: unloadable('Item', { master: 'Staminas' }),
      Second: unloadable('Item', { master: 'Staminas' }),
      Asked: stamina('Item'),
    },
    { kind: 'binderRefusedByOther', refusingResources: [{ resourceId: 'ud_First' }, { resourceId: 'ud_Second' }] },
  ],
])('player data %s', (_, userData, expected) => {
  const found = findUnreadUserData(asked(gameWith(userData)))
  if (expected === undefined) expect(found).toBeUndefined()
  else expect(found).toMatchObject(expected)
})

test('of player data that would fill a row, just that is read which has no finding', () => {
  const resource = fc.record({
    make: fc.constantFrom(stamina, unloadable),
    mount: fc.constantFrom('Item', 'Shop', 'Item/parts', 'core.Base'),
    master: fc.constantFrom(undefined, 'Staminas', 'Parts', 'Elsewhere'),
    parent: fc.constantFrom(undefined, 'First'),
    hasMount: fc.boolean(),
  })
  fc.assert(
    fc.property(resource, resource, resource, (...chosen) => {
      const bound = gameWith(
        Object.fromEntries(
          chosen.map(({ make, mount, hasMount, ...more }, index) => [
            ['First', 'Second', 'Third'][index] ?? '',
            make(mount, { ...more, ...(!hasMount && { mount: undefined }), ...(index === 0 && { parent: undefined }) }),
          ]),
        ),
      )
      const read = readUserDataResourceIds(bound, catalog)
      for (const each of bound.pkg.userDataResources) {
        const question = { resource: each, bound, catalog }
        if (!userDataWritesWhenLoaded(question)) continue
        const isSound =
          findUnreadUserData(question) === undefined &&
          collectMasterLinkFindings(bound.pkg.structure, each, catalog).every(({ code }) => !code.includes('NotFound'))
        expect(isSound).toBe(read.has(each.id))
      }
    }),
    { numRuns: 200 },
  )
})

test('fixed values for loaders that take none are listed with the type', () => {
  const bound = gameWith({
    Asked: stamina('Item', { model: 'friend/FollowUser', bindings: { targetUserId: 'static u1' } }),
  })
  expect([...collectDroppedLoaderCtorLiterals(bound, catalog).values()]).toMatchObject([
    { parameters: ['targetUserId'], typeName: 'Item' },
  ])
})
