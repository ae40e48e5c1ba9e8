/*
 * Checks inspectBindingSourceProperty against one fixed project in which season builds on event
 * and event on base. Sources are written in their stored form, restored through BindingSource and
 * asked for a named resource of a named package. One table covers the reads that succeed, another
 * the issue that each broken source gets, and the remaining tests cover chains of references, the
 * walk over packages and the reuse of answers. All tests share the project; the edit in the last
 * one goes into a new project.
 */
import { expect, test } from 'vitest'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import { type ProjectPackage, requirePackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildPackages, buildProject } from '#fixtures/project-builder.ts'
import { directSourceOf, mountPathOf, propertyIdOf, type Stored } from '#fixtures/short-form/references.ts'
import { inspectBindingSourceProperty } from './source-inspection.ts'
import { resolveBindingSourceScopes } from './source-scopes.ts'

const model = 'shop/ItemModel'
/**
 * Several resources exist only to break a source: Orphans names a parent that base does not
 * declare, Imported mounts rows of another package, and Unmounted has no mount of its own.
 * Inheriting has none either, but its parent Items has one. Because event overlays Item, base
 * declares price and event adds bonus, so the declaring package and the reading package can
 * differ.
 */
const project = buildProject({
  base: {
    types: {
      Shop: { properties: { title: 'string' } },
      Item: {
        properties: { price: 'int32', shop: 'ref Shop', shops: 'ref Shop[]', tags: { elements: { text: 'string' } } },
      },
    },
    masterData: {
      Shops: { model, mount: 'Shop' },
      Unmounted: { model },
      Orphans: { model, parent: 'Gone', mount: 'Item' },
    },
  },
  event: {
    on: ['base'],
    overlays: { Item: { of: 'base.Item', properties: { bonus: 'int32' } } },
    types: { Quest: { properties: { item: 'ref Item' } } },
    masterData: {
      Quests: { model, mount: 'Quest' },
      Items: { model, mount: 'Item', parent: 'Quests' },
      Tags: { model, mount: 'Item/tags', parent: 'Quests' },
      Imported: { model, mount: 'base.Shop', parent: 'Quests' },
      Unmounted: { model, parent: 'Quests' },
      Inheriting: { model, parent: 'Items' },
    },
  },
  season: { on: ['event'], masterData: { Season: { model } } },
})

/**
 * Only the terminal of the given source is kept; scopes that it may already have are replaced, not
 * extended.
 */
const through = (scopes: readonly Stored[], { terminal }: Stored): Stored => ({ scopes, terminal })
/**
 * A parent scope carries no package, since it is looked up in the package that the scopes before
 * it have reached.
 */
const parent = (name: string): Stored => ({ kind: 'parent', parentResourceId: `md_${name}` })
const dependency = (packageId: string, name: string): Stored => ({
  kind: 'dependencyResource',
  sourcePackageId: packageId,
  resourceKind: 'masterData',
  resourceId: `md_${name}`,
})
/** "shop>Shop" follows a reference into the mount behind it. */
const chain = (property: string, ...hops: readonly string[]): Stored => ({
  scopes: [],
  terminal: {
    kind: 'idRef',
    propertyId: propertyIdOf(property),
    refChain: hops.map((hop) => {
      // For example, "shop>base.Shop" splits into the reference shop and the target mount
      // base.Shop.
      const [name = '', mount = ''] = hop.split('>')
      return { refPropertyId: propertyIdOf(name), targetMountPath: mountPathOf(mount) }
    }),
  },
})

const bindPackage = (id: string) => requirePackage(project, PackageId.trusted(id))

/**
 * Throws for an unknown name, so a misspelt resource in a table fails here and does not pass for
 * an issue of the source.
 */
function resourceOf({ pkg }: ProjectPackage, name: string): MasterDataResource {
  const resource = pkg.masterDataResources.get(MasterDataResourceId.trusted(`md_${name}`))
  if (resource === undefined) throw new Error(`no resource ${name}`)
  return resource
}

/**
 * Unwraps the restored source first, so only the inspection itself can give the failure that a
 * test expects.
 */
function inspect(packageId: string, resourceName: string, stored: Stored) {
  const bound = bindPackage(packageId)
  const source = Result.unwrap(BindingSource.restore(stored))
  return inspectBindingSourceProperty({ source, resource: resourceOf(bound, resourceName), bound })
}

// The expected values are the type name, the property name, the declaring package and the package
// that reads. Shop.title shows the difference: a dependency scope moves the walk into base, which
// gives base and base, while a chain of references stays in event, which gives base and event.
test.each([
  ['of the own rows', 'event', 'Items', directSourceOf('Item.bonus'), ['Item', 'bonus', 'event', 'event']],
  ['that the overlay takes over', 'event', 'Items', directSourceOf('Item.price'), ['Item', 'price', 'base', 'event']],
  ['of an element', 'event', 'Tags', directSourceOf('Item/tags.text'), ['Tags', 'text', 'base', 'event']],
  [
    'of a parent',
    'event',
    'Inheriting',
    through([parent('Items')], directSourceOf('Item.price')),
    ['Item', 'price', 'base', 'event'],
  ],
  [
    'of a grandparent',
    'event',
    'Inheriting',
    through([parent('Items'), parent('Quests')], directSourceOf('Quest.item')),
    ['Quest', 'item', 'event', 'event'],
  ],
  [
    'of a resource of a dependency',
    'event',
    'Items',
    through([dependency('base', 'Shops')], directSourceOf('Shop.title')),
    ['Shop', 'title', 'base', 'base'],
  ],
  [
    'behind references',
    'event',
    'Quests',
    chain('title', 'item>Item', 'shop>base.Shop'),
    ['Shop', 'title', 'base', 'event'],
  ],
])('a source reads a property %s', (_, packageId, resource, source, expected) => {
  const { property, sourceTypeName, declaringPackageId, sourcePackageId } = Result.unwrap(
    inspect(packageId, resource, source),
  )
  expect([sourceTypeName, property.name, declaringPackageId, sourcePackageId]).toEqual(expected)
})

test('a chain of references tells its way, and the same property has one key over all mounts', () => {
  const chained = Result.unwrap(inspect('event', 'Quests', chain('title', 'item>Item', 'shop>base.Shop')))
  const direct = Result.unwrap(
    inspect('event', 'Items', through([dependency('base', 'Shops')], directSourceOf('Shop.title'))),
  )
  expect(chained.refDisplayPath).toEqual(['item', 'shop'])
  // The chain leaves from the rows of Quests, although the property that it ends at belongs to
  // Shop.
  expect(chained.departureCoordinate).toMatchObject({ type: { domainTypeId: 'dt_Quest' } })
  // One source reads title from event and the other from base, so the key must not depend on the
  // reading package or on the way there.
  expect(chained.propertyKey).toBe(direct.propertyKey)
})

const providerIssue = (code: string, packageId = 'event') => ({
  kind: 'parentProviderInvalid',
  packageId,
  issue: { code },
})
const brokenChain = (hopIndex: number, reason: string) => ({ kind: 'refChainInvalid', hopIndex, reason })

// A parent missing in the package of the binding is a provider issue with its own code, but behind
// a dependency scope the same gap gives only parentMissing, as the provider check stops at the
// first dependency. In a chain the hop index counts from 0, so a bad second reference is reported
// as 1.
test.each([
  ['an unknown property', 'Items', directSourceOf('Item.gone'), { kind: 'propertyMissing' }],
  ['an unknown mount', 'Items', directSourceOf('Gone.price'), { kind: 'mountPathUnresolvable' }],
  [
    'a deleted parent',
    'Items',
    through([parent('Gone')], directSourceOf('Item.price')),
    providerIssue('bindingParentResourceNotFound'),
  ],
  [
    'a parent without a mount of its own',
    'Items',
    through([parent('Unmounted')], directSourceOf('Quest.item')),
    providerIssue('bindingParentMissingMountPath'),
  ],
  [
    'a parent with rows of another package',
    'Items',
    through([parent('Imported')], directSourceOf('Quest.item')),
    providerIssue('bindingParentNonLocalMountPath'),
  ],
  [
    'a parent with other rows',
    'Items',
    through([parent('Quests')], directSourceOf('Item.price')),
    providerIssue('bindingParentMountTypeMismatch'),
  ],
  [
    'a deleted resource of a dependency',
    'Items',
    through([dependency('base', 'Gone')], directSourceOf('Shop.title')),
    { kind: 'parentMissing' },
  ],
  [
    'a deleted parent in a dependency',
    'Items',
    through([dependency('base', 'Orphans'), parent('Gone')], directSourceOf('Shop.title')),
    { kind: 'parentMissing' },
  ],
  ['a missing reference', 'Quests', chain('title', 'item>Item', 'gone>base.Shop'), brokenChain(1, 'propertyMissing')],
  ['a list of references', 'Items', chain('title', 'shops>base.Shop'), brokenChain(0, 'notRef')],
  ['a reference to another type', 'Items', chain('title', 'shop>Quest'), brokenChain(0, 'targetMismatch')],
  ['a reference to nothing', 'Items', chain('title', 'shop>Gone'), brokenChain(0, 'targetUnresolvable')],
])('%s is named', (_, resource, source, issue) => {
  // Matches only the named parts of the issue, so the terminal scope and further fields are not
  // compared here.
  expect(inspect('event', resource, source)).toMatchObject({ kind: 'failure', error: { issue } })
})

test('a package that is no direct dependency ends the walk with what was visited', () => {
  // The first scope leads from season to its dependency event. The second asks event for season,
  // which is not among its dependencies, so the walk stops there and names season as the package
  // not reached.
  const source = through([dependency('event', 'Items'), dependency('season', 'Season')], directSourceOf('Item.price'))
  expect(inspect('season', 'Season', source)).toMatchObject({
    error: { terminalScope: { kind: 'unresolved', packageId: 'season' } },
  })
  const season = bindPackage('season')
  const walk = resolveBindingSourceScopes(Result.unwrap(BindingSource.restore(source)), season)
  const visited = walk.kind === 'failure' && walk.error.scopes.map(({ pkg, scopeStart }) => [pkg.id, scopeStart])
  // The number is the index of the first scope that belongs to the package: scope 0 is read from
  // season, and event takes over from scope 1.
  expect(visited).toEqual([
    ['season', 0],
    ['event', 1],
  ])
})

test('an edit of a row leaves the answers as they are', () => {
  const bound = bindPackage('event')
  const question = {
    source: Result.unwrap(BindingSource.restore(directSourceOf('Quest.item'))),
    resource: resourceOf(bound, 'Quests'),
  }
  // The rows come from an unrelated package, as only a changed set of instances is needed.
  const [withRows] = buildPackages({ other: { types: { Quest: {} }, rows: { Quest: { first: {} } } } })
  const edited = bound.pkg.withFields({ authoredInstances: withRows?.authoredInstances })
  const next = requirePackage(Result.unwrap(project.withReplacedPackage(edited)), edited.id)
  expect(next).not.toBe(bound)
  // Compares by identity: the answer must come from the cache, which holds only while the edit
  // leaves the project structure and the master data collection the same objects. The question is
  // shared because source and resource are cache keys too.
  expect(inspectBindingSourceProperty({ ...question, bound: next })).toBe(
    inspectBindingSourceProperty({ ...question, bound }),
  )
})
