/*
 * Builds one small project of four packages and checks what mounts, property keys, references and
 * resource ids mean when asked from different packages in it. Most tests put their questions to
 * `event`, which builds on `base` and `places`, or to `market`, which builds on `event` and so
 * reaches `base` through it. The project and both bound packages are shared by all tests, which
 * works because nothing here changes them: the draft in the last test gets a project of its own.
 */
import { expect, test } from 'vitest'
import {
  ActionTransformId,
  DomainTypeId,
  MasterDataResourceId,
  PackageId,
  PropertyId,
} from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { mountPathOf } from '#fixtures/short-form/references.ts'
import { bindPackage, requirePackage, requirePackageRevision } from './project-package.ts'

const packageId = PackageId.trusted
const propertyId = (name: string) => PropertyId.trusted(`prop_${name}`)
const mount = (reference: string): MountPath => Result.unwrap(MountPath.restore(mountPathOf(reference)))

const items = { model: 'shop/ItemModel' }
const project = buildProject({
  base: {
    types: {
      Shop: {},
      Item: { properties: { price: 'int32', shop: 'ref Shop', rewards: { elements: { count: 'int32' } } } },
    },
    masterData: { Items: items, Offers: items },
    transforms: { pay: {} },
  },
  places: { types: { Town: {} }, masterData: { Offers: items } },
  event: {
    on: ['base', 'places'],
    overlays: { Item: { of: 'base.Item', properties: { bonus: 'int32' } }, Gone: { of: 'missing.Item' } },
  },
  market: { on: ['event'], types: { Stall: {} }, masterData: { Items: items } },
})
const event = requirePackage(project, packageId('event'))
const market = requirePackage(project, packageId('market'))

test('a property has one key over all mounts that show it, made of the declaration that declares it', () => {
  // `event` shows `price` through its overlay, but `base` declares it, so the key names `base` and
  // `dt_Item`. The first part is the key of the row source, whose form is left open here.
  const key = event.mountPropertyKey(mount('Item'), propertyId('price'))
  expect(JSON.parse(key ?? '')).toEqual([expect.any(String), 'base', 'dt_Item', 'prop_price'])
  expect(event.mountPropertyKey(mount('base.Item'), propertyId('price'))).toBe(key)
  expect(event.mountPropertyKey(mount('Item'), propertyId('bonus'))).not.toBe(key)
  // The key of a list element's property is made of the row source key and the property id alone.
  // Both mounts get the same key only because their row source keys agree.
  const elementKey = event.mountPropertyKey(mount('Item/rewards'), propertyId('count'))
  expect(elementKey).toBeDefined()
  expect(event.mountPropertyKey(mount('base.Item/rewards'), propertyId('count'))).toBe(elementKey)
})

// In the first two cases the type is found but its effective properties lack the id: `count`
// belongs to the elements of `rewards`, not to `Item`, and `bonus` exists only from the overlay
// upwards. In the last case the dependency runs the other way, from `market` to `event`.
test.each([
  ['a property that the type lacks', 'Item', 'count'],
  ['a property that only an overlay adds, read at its source', 'base.Item', 'bonus'],
  ['a type behind a broken source', 'Gone', 'price'],
  ['a mount through a package that is no dependency', 'market.Stall', 'price'],
])('%s has no key', (_, mountPath, property) => {
  expect(event.mountPropertyKey(mount(mountPath), propertyId(property))).toBeUndefined()
})

// `Gone` is declared in `event`, so looking for it in `base` finds no host at all. The other two
// find the host and fail at the first step of the property path, hence index 0.
test.each([
  ['base.Gone/rewards', { kind: 'hostUnavailable' }],
  ['Item/gone', { kind: 'missingProperty', index: 0 }],
  ['Item/price', { kind: 'notInlineElement', index: 0 }],
])('the mount %s leads to no inline list', (reference, error) => {
  const mountPath = mount(reference)
  // Narrows the mount to the kind that `resolveInlineElementSite` takes, and stops a mistyped row
  // of the table.
  if (mountPath.kind !== 'inlineElement') throw new Error(`${reference} names no list`)
  expect(event.resolveInlineElementSite(mountPath)).toMatchObject({ kind: 'failure', error })
  // The site lookup drops the reason: each of these failures becomes a plain undefined.
  expect(event.resolveMountPathToSite(mountPath)).toBeUndefined()
})

test('a reference means the type that the package of its declaration sees', () => {
  // `market` asks, `event` shows the property, and `base` declares it. The target id is looked up
  // from `base`, the declaring package, so the answer is the `Shop` of `base`.
  const site = market.resolveMountPathToSite(mount('event.Item'))
  expect(site && market.refTargetTypeForProperty(site, propertyId('shop'))).toEqual({
    packageId: 'base',
    domainTypeId: 'dt_Shop',
  })
  expect(site && market.refTargetTypeForProperty(site, propertyId('price'))).toBeUndefined()
})

test('the target of a reference is read as the asking package reads its rows', () => {
  // The request stays the same and only the asking package changes. The type remains that of
  // `base`, while `market` reads its rows under the overlay of `event`. `places` does not reach
  // `base` and gets nothing.
  const request = { declaringPackageId: packageId('base'), targetTypeId: DomainTypeId.trusted('dt_Item') }
  const identityFor = (id: string) => requirePackage(project, packageId(id)).createRefTargetIdentityLookup()(request)
  const type = { packageId: 'base', domainTypeId: 'dt_Item' }
  expect(identityFor('base')).toMatchObject({ type, resolution: { declaration: type } })
  expect(identityFor('market')).toMatchObject({ type, resolution: { declaration: { packageId: 'event' } } })
  expect(identityFor('places')).toBeUndefined()
})

// A local route starts at `event` and then looks for a dependency that sees the same declaration:
// `base` does not know `Town`, so the mount goes through `places`. A dependency route starts at
// the named package and does not fall back to another one.
test.each([
  ['its own overlay', { kind: 'local' }, 'Item', mount('Item')],
  ['its second dependency', { kind: 'local' }, 'Town', mount('places.Town')],
  [
    'the dependency that the reference names',
    { kind: 'dependency', firstHopPackageId: packageId('base') },
    'Item',
    mount('base.Item'),
  ],
  [
    'no dependency that lacks the type',
    { kind: 'dependency', firstHopPackageId: packageId('places') },
    'Item',
    undefined,
  ],
  ['no package out of reach', { kind: 'local' }, 'Stall', undefined],
] as const)('a package reads the target of a reference through %s', (_, route, type, mountPath) => {
  expect(event.resolveMountedRefTarget(route, DomainTypeId.trusted(`dt_${type}`))?.mountPath).toEqual(mountPath)
})

test('an id without a package means a resource of the package itself, else the only one that it reaches', () => {
  const find = (bound: typeof event, name: string) =>
    bound.resolveMasterDataResourceId(MasterDataResourceId.trusted(`md_${name}`))
  // The package's own resource wins before any dependency is looked at, so the `Items` of `base`
  // does not make this ambiguous.
  expect(find(market, 'Items')).toMatchObject({ kind: 'masterData', pkg: { id: 'market' } })
  expect(find(event, 'Items')).toMatchObject({ kind: 'masterData', pkg: { id: 'base' } })
  // `base` and `places` both hold `Offers` and neither is preferred. The ids are sorted because
  // their order is not part of what is checked.
  expect(find(event, 'Offers')).toEqual({
    kind: 'ambiguous',
    ownerPackageIds: expect.toSatisfy((ids: readonly string[]) => [...ids].sort().join() === 'base,places'),
  })
  expect(find(event, 'Gone')).toEqual({ kind: 'notFound' })
})

test('resources and transforms are found in the packages that a package reaches, and in no others', () => {
  const pay = ActionTransformId.trusted('at_pay')
  const resource = { resourceKind: 'masterData', resourceId: MasterDataResourceId.trusted('md_Items') } as const
  expect(market.resolveResourceRef({ sourcePackageId: packageId('base'), ...resource })?.pkg.id).toBe('base')
  expect(event.resolveResourceRef({ sourcePackageId: packageId('market'), ...resource })).toBeUndefined()
  // A local reference looks in `event` alone, which holds no master data, although `base` within
  // its reach has `Items`.
  expect(event.resolveResourceRef({ kind: 'local', ...resource })).toBeUndefined()
  expect(market.resolveCrossPackageRef(packageId('base'), pay)).toMatchObject({
    kind: 'resolved',
    target: { package: { id: 'base' }, transform: { id: pay } },
  })
  // The two failures differ: `event` is reached but holds no `pay`, whereas `market` is not
  // reached from `event`, whatever it holds.
  expect(market.resolveCrossPackageRef(packageId('event'), pay)).toEqual({
    kind: 'failure',
    reason: 'transformNotFoundInPackage',
  })
  expect(event.resolveCrossPackageRef(packageId('market'), pay)).toEqual({
    kind: 'failure',
    reason: 'packageNotInDependencyClosure',
  })
})

test('a draft is read in the project in which it stands in the place of its package', () => {
  const draft = event.pkg.withFields({ version: '2.0.0' })
  const revision = requirePackageRevision(project, draft)
  expect(revision.pkg).toBe(draft)
  expect(revision.project.getPackage(draft.id)).toBe(draft)
  // Asking again must give the same object, because a bound package keeps its resolved sites and
  // transform lookup in itself.
  expect(requirePackageRevision(project, draft)).toBe(revision)
  expect(requirePackageRevision(project, event.pkg)).toBe(event)
  // The draft has the id of a package in the project but is another object, so direct binding
  // refuses it.
  expect(() => bindPackage(project, draft)).toThrow('event')
})
