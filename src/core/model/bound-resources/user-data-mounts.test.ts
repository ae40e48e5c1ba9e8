/*
 * Checks where user data resources get their mount from, using a package `game` that builds on
 * `base`. The user data entries of `game` stand for different ways to get a mount or to end up
 * without one. The first test resolves them one by one, the second looks at the list for the whole
 * package.
 */
import { expect, test } from 'vitest'
import { buildProject } from '#fixtures/project-builder.ts'
import { effectiveResourceMounts } from './effective-mounts.ts'
import { resolveUserDataBinderMount } from './user-data-mounts.ts'

const item = { model: 'shop/ItemModel' }
const purchase = { model: 'shop/Purchase' }
/**
 * The last package of the structure is `game`. `Offers` states no mount and gets `base.Item`
 * through its parent `Items`, which the cases linked to it depend on.
 */
const pkg = buildProject({
  base: { types: { Item: { properties: { rewards: { elements: {} } } } } },
  game: {
    on: ['base'],
    types: { Shop: { properties: { goods: { elements: {} } } } },
    masterData: { Items: { ...item, mount: 'base.Item' }, Unmounted: item, Offers: { ...item, parent: 'Items' } },
    userData: {
      OwnType: { ...purchase, mount: 'Shop', master: 'Items' },
      BelowMounted: { ...purchase, parent: 'OwnType', master: 'Offers' },
      OwnElement: { ...purchase, mount: 'Shop/goods' },
      DependencyElement: { ...purchase, mount: 'base.Item/rewards' },
      ByMaster: { ...purchase, master: 'Offers' },
      BelowLinked: { ...purchase, parent: 'ByMaster' },
      NoMount: { ...purchase, master: 'Unmounted' },
      MissingMaster: { ...purchase, master: 'Gone' },
      Alone: purchase,
    },
  },
})
  .structure.toArray()
  .at(-1)
if (pkg === undefined) throw new Error('the project has packages')

const own = (name: string) => ({ resourceKind: 'userData', resourceId: `ud_${name}` })
/**
 * The owner is the linked resource `Offers`, although the mount itself is written at `Items`.
 */
const master = { resourceKind: 'masterData', resourceId: 'md_Offers' }

// `BelowMounted` shows that mount and master are searched separately: it takes the mount of
// `OwnType` but keeps its own master `Offers`.
test.each([
  ['OwnType', { kind: 'ownType', mountOwner: own('OwnType'), masterResourceId: 'md_Items' }],
  ['BelowMounted', { kind: 'ownType', mountOwner: own('OwnType'), masterResourceId: 'md_Offers' }],
  ['OwnElement', { kind: 'ownTypeElement', mountOwner: own('OwnElement') }],
  ['DependencyElement', { kind: 'dependencyTypeElement', mountOwner: own('DependencyElement') }],
  ['ByMaster', { kind: 'dependencyType', mountOwner: master, masterResourceId: 'md_Offers' }],
  ['BelowLinked', { kind: 'dependencyType', mountOwner: master, masterResourceId: 'md_Offers' }],
  ['NoMount', { kind: 'unmounted', masterResourceId: 'md_Unmounted' }],
  ['MissingMaster', { kind: 'unmounted', masterResourceId: 'md_Gone' }],
  ['Alone', { kind: 'unmounted' }],
])('the user data %s finds its mount at itself, its ancestors or its master', (name, expected) => {
  const resource = pkg.userDataResources.find(({ id }) => id === `ud_${name}`)
  expect(resource && resolveUserDataBinderMount(pkg, resource)).toMatchObject(expected)
})

test('every resource is listed with the rows that it reads, also one that reads none', () => {
  const mounts = effectiveResourceMounts(pkg)
  expect(mounts.map(({ resource }) => resource.id)).toEqual([
    ...pkg.masterDataResources.keys(),
    ...pkg.userDataResources.keys(),
  ])
  const inherited = mounts.flatMap((mount) =>
    mount.kind === 'userData' && mount.mountInheritedFromMasterLink ? [mount.resource.id] : [],
  )
  // The last three have no mount at all, so the flag tells that neither the resource nor an
  // ancestor states one, not that the master supplied one. `BelowMounted` is absent because its
  // ancestor has a mount.
  expect(inherited).toEqual(['ud_ByMaster', 'ud_BelowLinked', 'ud_NoMount', 'ud_MissingMaster', 'ud_Alone'])
})
