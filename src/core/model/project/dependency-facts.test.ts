/*
 * Builds small projects from tables of ids and dependency text, then checks what `DependencyFacts`
 * answers about them: closures, dependents, stable order, circles and newly closed cycles. Two
 * fixtures, `diamond` and `circle`, are built once while the module loads and shared by many
 * tests, which only query them. Tests that need another shape build their own facts. Expected
 * arrays are compared in order, so most cases pin the ordering as well as the members.
 */
import { expect, test } from 'vitest'
import { PackageDependency, PackageDependencyCollection } from '#core/model/package-sources/package-dependency.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { PackageName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { PackageDependencyCycle } from './dependency-cycles.ts'
import { type DependencyFacts, dependencyFactsOf, type NewCycleOptions } from './dependency-facts.ts'

const id = PackageId.trusted

/** Packages with the ids of what they depend on; a package is named like its id unless `names` says otherwise. */
const factsOf = (packages: Record<string, string>, names: Record<string, string> = {}): DependencyFacts =>
  dependencyFactsOf(
    Object.entries(packages).map(([packageId, dependencies]) => ({
      id: id(packageId),
      name: PackageName.trusted(names[packageId] ?? packageId),
      dependencies: dependenciesOn(dependencies),
    })),
  )

/**
 * Stands above `diamond` and `circle` because `factsOf` fills it while the module loads; declared
 * below them, the constant would not be initialised yet.
 */
const collections = new Map<string, PackageDependencyCollection>()

/** The same collection for the same text, as a package keeps it over its edits. */
function dependenciesOn(ids: string): PackageDependencyCollection {
  // `dependencyFactsOf` keys its cache on the collection objects, not on their contents. A fresh
  // collection for equal text would give new facts, and the `toBe` check on repeated facts would
  // fail.
  const known = collections.get(ids)
  if (known !== undefined) return known
  const dependencies = ids.split(' ').filter((text) => text !== '')
  const collection = Result.unwrap(
    PackageDependencyCollection.from(
      dependencies.map((text) => PackageDependency.unranged(id(text), { kind: 'project' })),
    ),
  )
  collections.set(ids, collection)
  return collection
}

/** `game` builds on two packages that share a base; `tools` stands alone. */
const diamond = factsOf({ game: 'shop quests lost', shop: 'base', quests: 'base', base: '', tools: '' })

/**
 * The names run against the ids on purpose: `p2` is called `a`, so a cycle that starts at the
 * first name starts at `p2`, not `p1`.
 */
const circle = factsOf({ user: 'p1', p1: 'p2', p2: 'p3', p3: 'p1 low', low: '' }, { p1: 'b', p2: 'a', p3: 'c' })

test('the facts stay while ids, names and dependencies do', () => {
  const packages = { game: 'shop', shop: '' }
  expect(factsOf(packages)).toBe(factsOf(packages))
  // Both sides share their collections here, so only the id and name text in the cache key can
  // tell them apart. The next check changes nothing but the package order, which that text also
  // holds.
  expect(factsOf(packages, { shop: 'Shop' })).not.toBe(factsOf(packages))
  expect(factsOf({ shop: '', game: 'shop' })).not.toBe(factsOf(packages))
})

// A closure is the reversed stable order with the package itself moved to the front. For `diamond`
// that order is base, quests, shop, game, tools, hence game, shop, quests, base. The undeclared
// `lost` does not appear.
test.each([
  ['below a diamond', diamond, 'game', ['game', 'shop', 'quests', 'base']],
  ['of a package without dependencies', diamond, 'tools', ['tools']],
  ['of a member of a circle', circle, 'p2', ['p2', 'p3', 'p1', 'low']],
])('the closure %s starts with the package and lists the most derived first', (_, facts, packageId, closure) => {
  expect(facts.closureOf(id(packageId))).toEqual(closure)
})

// `shop` against itself is reached but not strictly, since a component's bit set leaves out its
// own index. `base` to `game` would close a cycle because `game` already reaches `base`.
test.each([
  ['game', 'base', { reads: true, strictly: true, connection: 'reached' }],
  ['base', 'game', { reads: false, strictly: false, connection: 'closesCycle' }],
  ['shop', 'quests', { reads: false, strictly: false, connection: 'newEdge' }],
  ['shop', 'shop', { reads: true, strictly: false, connection: 'reached' }],
])('%s and %s are told apart by who reaches whom', (from, to, expected) => {
  expect({
    reads: diamond.closureIncludes(id(from), id(to)),
    strictly: diamond.strictlyDependsOn(id(from), id(to)),
    connection: diamond.dependencyConnection(id(from), id(to)),
  }).toEqual(expected)
})

test('members of one circle reach each other, and none strictly depends on another', () => {
  expect(circle.closureIncludes(id('p1'), id('p3'))).toBe(true)
  expect(circle.strictlyDependsOn(id('p1'), id('p3'))).toBe(false)
  expect(circle.strictlyDependsOn(id('p1'), id('low'))).toBe(true)
})

// `p0` stands behind the 70 packages it reaches, so its component index is at least 70 and its bit
// set takes three 32-bit words. The chosen targets lie around the word borders.
test('reaching is right across more components than one machine word has bits', () => {
  const chain = Object.fromEntries(Array.from({ length: 70 }, (_, index) => [`p${index}`, `p${index + 1}`]))
  const facts = factsOf({ ...chain, p70: '', alone: '' })
  for (const last of ['p31', 'p32', 'p33', 'p64', 'p70']) expect(facts.strictlyDependsOn(id('p0'), id(last))).toBe(true)
  expect(facts.strictlyDependsOn(id('p33'), id('p32'))).toBe(false)
  expect(facts.closureIncludes(id('p0'), id('alone'))).toBe(false)
})

test('dependents are found in project order, also those of a package that the project lacks', () => {
  expect(diamond.directDependentsOf(id('base'))).toEqual(['shop', 'quests'])
  expect(diamond.transitiveDependentsOf(id('base'))).toEqual(['game', 'shop', 'quests'])
  // `lost` has no component, but the dependents map is built from declared ids before absent ones
  // are filtered out, so `game` is still found.
  expect(diamond.transitiveDependentsOf(id('lost'))).toEqual(['game'])
  // `p1` is left out of its own dependents although the circle leads back to it; `p2` counts
  // because it reaches the direct dependent `p3`.
  expect(circle.transitiveDependentsOf(id('p1'))).toEqual(['user', 'p2', 'p3'])
  expect(diamond.missingDependencies).toMatchObject([{ dependentId: 'game', dependency: { packageId: 'lost' } }])
})

// In the second row `a` has the smallest id but waits for `z`, which waits for `y`. In the third,
// the circle of `k` and `m` sorts under `k` yet needs `x` first, so `l` and `x` go ahead of it.
test.each([
  ['unrelated packages by id', factsOf({ c: '', a: '', b: '' }), ['a', 'b', 'c']],
  ['a package behind its dependencies', factsOf({ a: 'z', b: '', z: 'y', y: '' }), ['b', 'y', 'z', 'a']],
  ['the members of a circle together', factsOf({ a: 'm', m: 'k x', k: 'm', x: '', l: '' }), ['l', 'x', 'k', 'm', 'a']],
])('the stable order puts %s', (_, facts, order) => {
  expect(facts.dependenciesFirst).toEqual(order)
})

test.each([
  ['a circle, from its first name', circle, ['p2', 'p3', 'p1', 'p2'], ['a', 'c', 'b', 'a']],
  ['equal names, by the smaller id', factsOf({ y: 'x', x: 'y' }, { x: 'n', y: 'n' }), ['x', 'y', 'x'], ['n', 'n', 'n']],
  ['a package that depends on itself', factsOf({ x: 'x' }), ['x', 'x'], ['x', 'x']],
])('one closed path stands for %s', (_, facts, packageIds, packageNames) => {
  expect(facts.cyclicComponents.map((component) => component.representativeCycle)).toEqual([
    { packageIds, packageNames },
  ])
})

test('a circle lists every dependency between its members', () => {
  const [component] = factsOf({ a: 'b c', b: 'a', c: 'a low', low: '' }).cyclicComponents
  const edges = component?.dependencyEdges.map((edge) => `${edge.packageId}>${edge.dependencyPackageId}`)
  // Sorted because the test fixes which edges are listed, not their order. `a>low` is absent since
  // `low` is no member.
  expect(edges?.sort()).toEqual(['a>b', 'a>c', 'b>a', 'c>a'])
})

// An edge counts as new when it lies on a cycle now and did not before. In the fourth case `a>b`
// was already cyclic, so the preferred edge is passed over for the new `b>c`. With the rename, the
// old edges are read as `a>q` and `q>a`, which leaves nothing new.
test.each<[string, Record<string, string>, Record<string, string>, NewCycleOptions, readonly string[] | undefined]>([
  ['no circle', { a: 'b', b: '' }, { a: 'b', b: '', c: 'a' }, {}, undefined],
  ['a circle that was there', { a: 'b', b: 'a' }, { a: 'b', b: 'a', c: 'a' }, {}, undefined],
  [
    'the closing edge',
    { a: 'b', b: 'c', c: '' },
    { a: 'b', b: 'c', c: 'a' },
    { preferred: edge('c', 'a') },
    ['c', 'a', 'b', 'c'],
  ],
  [
    'only the new edge of a circle that gains a member',
    { a: 'b', b: 'a', c: 'a' },
    { a: 'b', b: 'a c', c: 'a' },
    { preferred: edge('a', 'b') },
    ['b', 'c', 'a', 'b'],
  ],
  [
    'nothing when a member was renamed',
    { a: 'b', b: 'a' },
    { a: 'q', q: 'a' },
    { rename: { oldId: id('b'), newId: id('q') } },
    undefined,
  ],
])('an edit reports %s', (_, before, after, options, cycle) => {
  expect(factsOf(after).cycleClosedSince(factsOf(before), options)?.packageIds).toEqual(cycle)
})

test('a cycle contains the steps of its path in their direction', () => {
  const [cycle] = circle.cyclicComponents.map((component) => component.representativeCycle)
  // The path is p2, p3, p1, p2, so its last step is p1 to p2. A missing cycle would yield
  // undefined and fail both checks.
  expect(cycle && PackageDependencyCycle.containsEdge(cycle, edge('p1', 'p2'))).toBe(true)
  expect(cycle && PackageDependencyCycle.containsEdge(cycle, edge('p2', 'p1'))).toBe(false)
})

// The repeated `shop` comes out once, and `base` drops out because `shop` strictly depends on it.
// `p3` and `p1` reach each other, so neither removes the other.
test.each([
  ['a package below another one goes', diamond, ['base', 'shop', 'tools', 'shop'], ['shop', 'tools']],
  ['siblings stay', diamond, ['quests', 'shop'], ['quests', 'shop']],
  ['members of a circle stay', circle, ['p3', 'p1', 'low'], ['p3', 'p1']],
])('of several packages %s', (_, facts, packages, frontier) => {
  expect(facts.maximalFrontier(packages.map(id))).toEqual(frontier)
})

test('groups below a package come dependencies first, and the search stops at a skipped group', () => {
  const from = (skipped: string) => diamond.componentsReachedFrom(id('game'), (other) => other === skipped).flat()
  expect(from('')).toEqual(['base', 'shop', 'quests', 'game'])
  // Skipping `shop` does not hide `base`, which is still reached through `quests`. Skipping the
  // starting package's own group ends the search at once.
  expect(from('shop')).toEqual(['base', 'quests', 'game'])
  expect(from('game')).toEqual([])
  // Skipping `p2` alone does not stop the search, because a group is passed over only if all its
  // members are skipped. The order inside the circle's group is left open.
  expect(circle.componentsReachedFrom(id('p1'), (other) => other === 'p2')).toEqual([['low'], expect.any(Array)])
})

/**
 * A function declaration, so that it is hoisted: the table of edits above calls it while the
 * module loads.
 */
function edge(packageId: string, dependencyPackageId: string) {
  return { packageId: id(packageId), dependencyPackageId: id(dependencyPackageId) }
}
