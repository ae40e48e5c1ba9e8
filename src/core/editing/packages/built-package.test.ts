/*
 * Checks `putBuiltPackage` against a project in which `goods` builds on `base`, `shop` comes from
 * npm and `game` depends on `goods` and `shop`. The packages to put in are built in projects of
 * their own, so they are never the objects that the project already holds. The tests look at the
 * project that comes back, at what happens to packages that build on the changed one, and at the
 * kind of refusal.
 */
import { expect, test } from 'vitest'
import { Package } from '#core/model/packages/package.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { putBuiltPackage } from './built-package.ts'

const goods: ShortPackage = {
  on: ['base'],
  types: { Item: { properties: { price: 'int32' } } },
  rows: { Item: { gold: { price: 1 }, horn: { price: 5 } } },
}
const project = buildProject({ goods, base: {}, shop: { from: 'npm' }, game: { on: ['goods', 'shop'] } })
const id = PackageId.trusted('goods')

/**
 * `others` are the neighbours in that separate project. They do not reach the project under test,
 * which is how a dependency can exist here and be missing there.
 */
const built = (pkg: ShortPackage, others = {}): Package =>
  buildProject({ goods: pkg, ...others }).getPackage(id) ?? expect.fail('the package was not built')

/**
 * The name stands behind the spread, so it wins over the one in the structure.
 */
const named = (pkg: Package, name: string): Package =>
  Package.of({
    ...pkg.structure,
    name: PackageName.trusted(name),
    authoredInstances: pkg.authoredInstances,
    overlayInstances: pkg.overlayInstances,
  })

// The rows come as horn, gold instead of gold, horn. `toBe` asks for the very same project object,
// by which callers can tell that nothing was edited.
test('a package that says the same in another order changes nothing, whatever its name', () => {
  const rows = { Item: { horn: { price: 5 }, gold: { price: 1 } } }
  expect(Result.unwrap(putBuiltPackage(project, named(built({ ...goods, rows }, { base: {} }), 'other')))).toBe(project)
})

// The project's copy is first renamed to "Goods". The built one has another name and version
// 2.0.0; only the version may get through.
test('a package that stands in the project keeps its name', () => {
  const called = Result.unwrap(project.withReplacedPackage(named(built(goods, { base: {} }), 'Goods')))
  const put = Result.unwrap(putBuiltPackage(called, built({ ...goods, version: '2.0.0' }, { base: {} })))
  expect(put.getPackage(id)).toMatchObject({ name: 'Goods', version: '2.0.0' })
})

// The property keeps the id `prop_k` while its name goes from `k` to `kk`. The overlay in `game`
// has its own `k` with another id, and `more` has a condition on `k`; both are tied to the name
// alone and have to become `kk`.
test('packages that replace or read a property by its name follow a script that calls it otherwise', () => {
  const reads = (propertyName: string) => ({
    type: 'int32',
    requirement: { kind: 'conditional', condition: { kind: 'isSet', propertyName }, requiredWhenMet: false },
  })
  const goodsWith = (name: string): ShortPackage => ({
    types: { Item: { properties: { [name]: { id: 'prop_k', type: 'int32' } } } },
  })
  const own = { k: { id: 'prop_own', type: 'int32' }, more: reads('k') }
  const game: ShortPackage = { on: ['goods'], overlays: { Item: { of: 'goods.Item', properties: own } } }
  const put = Result.unwrap(putBuiltPackage(buildProject({ goods: goodsWith('k'), game }), built(goodsWith('kk'))))
  expect(put.getPackage(PackageId.trusted('game'))?.domainTypes.toArray()[0]?.declared.toArray()).toMatchObject([
    { name: 'kk' },
    { name: 'more', requirement: { condition: { propertyName: 'kk' } } },
  ])
})

test('what other packages change in a row follows a script that gives the row another id', () => {
  // Both have the key "row_old_gold".
  const goodsWith = (row: string): ShortPackage => ({ ...goods, on: [], rows: { Item: { [row]: { price: 1 } } } })
  const game: ShortPackage = { on: ['goods'], changes: { 'goods.Item': { 'old.gold': { price: 3 } } } }
  const before = buildProject({ goods: goodsWith('old.gold'), game })
  const put = Result.unwrap(putBuiltPackage(before, built(goodsWith('old_gold'))))
  const changed = put.getPackage(PackageId.trusted('game'))?.overlayInstances.toArray()
  // One entry is expected: the change moves to the new id, and none is left behind for "old.gold".
  expect(changed?.map(({ sourceInstanceId }) => sourceInstanceId)).toEqual(['old_gold'])
})

// In the first case `goods` needs `game`, which needs `goods` already. In the second, `gone`
// exists where the package was built but not in `project`; `base` is there, so it is not listed.
test.each<[string, ShortPackage, object]>([
  ['closes a circle', { on: ['game'] }, { kind: 'dependencyCycle' }],
  [
    'needs a package that nobody has',
    { on: ['base', 'gone'] },
    { kind: 'dependenciesNotInProject', packageIds: ['gone'] },
  ],
])('a package that %s is refused', (_, pkg, error) => {
  expect(putBuiltPackage(project, built(pkg, { game: {}, base: {}, gone: {} }))).toMatchObject({
    kind: 'failure',
    error,
  })
})

// `fresh` has an id that the project lacks and goes in as the same object. `shop` is there from
// npm, so a built package with that id is refused and not put in its place.
test('a new package is added; one from elsewhere is not written over', () => {
  const fresh = buildProject({ fresh: {} }).getPackage(PackageId.trusted('fresh')) ?? expect.fail()
  expect(Result.unwrap(putBuiltPackage(project, fresh)).getPackage(fresh.id)).toBe(fresh)
  const shop = buildProject({ shop: { version: '9.0.0' } }).getPackage(PackageId.trusted('shop')) ?? expect.fail()
  expect(putBuiltPackage(project, shop)).toMatchObject({ error: { kind: 'notAccepted' } })
})
