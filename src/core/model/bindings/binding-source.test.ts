/*
 * These tests pin how a binding source is restored, told apart by its key and traced to the
 * properties that it reads. The sources are built from a direct read and a chain of two
 * references, then wrapped in parent or dependency scopes. The order of the scopes matters
 * throughout, because it decides where a read takes place and whether it counts as the own
 * package's.
 */
import { expect, test } from 'vitest'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { DomainTypeId, MasterDataResourceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { STORED_BINDINGS } from '#fixtures/stored-bindings.ts'
import { BindingSource } from './binding-source.ts'
import { iterateBindingSourcePropertyTouches, unattributedBindingSourcePropertyMounts } from './source-touches.ts'

const mount = (name: string) => MountPath.local(DomainTypeId.trusted(`dt_${name}`))
const property = (name: string) => PropertyId.trusted(`prop_${name}`)
const shops = MasterDataResourceId.trusted('md_shops')

const direct = BindingSource.direct(mount('Item'), property('name'))
/**
 * Reads owner, which leads to a Player, then guild, which leads to a Guild, and there the name.
 */
const guildName = BindingSource.idRef(
  [
    { refPropertyId: property('owner'), targetMountPath: mount('Player') },
    { refPropertyId: property('guild'), targetMountPath: mount('Guild') },
  ],
  property('name'),
)
/**
 * Puts the dependency in front of the existing scopes, so it is the outermost step, and leaves the
 * given source untouched.
 */
const ofDependency = (source: BindingSource): BindingSource => ({
  ...source,
  scopes: [
    { kind: 'dependencyResource', ...ExternalResourceRef.masterData(PackageId.trusted('base'), shops) },
    ...source.scopes,
  ],
})

const { source: stored } = STORED_BINDINGS.domainPropertyKey
/**
 * Relies on the order of the fixture, whose first scope is the parent and whose second is the
 * dependency.
 */
const [parent, dependency] = stored.scopes

// Each change replaces whole top-level fields of a valid source, so the one fault in it decides
// the path. The path leads to the offending key itself, such as scopes, 0, index for a key that
// does not belong there.
test.each([
  ['an empty chain', { terminal: { ...stored.terminal, refChain: [] } }, ['terminal', 'refChain']],
  ['a parent with a further key', { scopes: [{ ...parent, index: 1 }] }, ['scopes', 0, 'index']],
  ['a resource with a further key', { scopes: [{ ...dependency, index: 1 }] }, ['scopes', 0, 'index']],
  ['an unknown scope', { scopes: [parent, { kind: 'sibling' }] }, ['scopes', 1, 'kind']],
  [
    'a reference to inline elements',
    {
      terminal: {
        ...stored.terminal,
        refChain: [{ refPropertyId: 'prop_owner', targetMountPath: { kind: 'inlineElement' } }],
      },
    },
    ['terminal', 'refChain', 0, 'targetMountPath', 'kind'],
  ],
])('a source with %s is refused at its place', (_, change, path) => {
  expect(BindingSource.restore({ ...stored, ...change })).toMatchObject({ kind: 'failure', error: { path } })
})

test('sources have one key exactly when they are equal', () => {
  const otherKind = ExternalResourceRef.masterData(PackageId.trusted('base'), shops)
  // Two of these hold the same parent and dependency in opposite order, which must still give
  // different keys.
  const sources = [
    direct,
    BindingSource.direct(mount('Item'), property('id')),
    BindingSource.parent(shops, direct),
    ofDependency(direct),
    ofDependency(BindingSource.parent(shops, direct)),
    BindingSource.parent(shops, ofDependency(direct)),
    guildName,
  ]
  // The set is as large as the list only if no two keys coincide.
  expect(new Set(sources.map(BindingSource.identityKey)).size).toBe(sources.length)
  expect(BindingSource.equals(ofDependency(direct), { ...ofDependency(direct) })).toBe(true)
  expect(BindingSource.firstDependencyResourceKey(ofDependency(direct))).toBe(ExternalResourceRef.keyOf(otherKind))
  // Slash and colon inside a part are escaped, so the colon in a:b becomes %3A and cannot pass for
  // the colon between the parts of the key.
  expect(BindingSource.terminalKey({ ...direct.terminal, propertyId: PropertyId.trusted('a:b') })).toBe(
    'direct:local%2Fdt_Item:a%3Ab',
  )
})

/**
 * Writes each touch as type and property, such as dt_Item.prop_name. Without an origin the mount
 * of the resource stays unknown, and the walk starts at the first scope by default.
 */
const touches = (source: BindingSource, context: { scopeStart?: number; origin?: string } = {}) =>
  iterateBindingSourcePropertyTouches(source, {
    scopeStart: context.scopeStart ?? 0,
    originMountPath: context.origin === undefined ? undefined : mount(context.origin),
    resourcePackage: {
      masterDataResources: {
        // Only the shops resource can be found; its rows are mounted at dt_Shop, which the row
        // with a parent expects.
        get: (id) => (id === shops ? 'shops' : undefined),
        resolveEffectiveMountPath: () => mount('Shop'),
      },
    },
  }).map(({ mountPath, propertyId }) => `${MountPath.typeId(mountPath)}.${propertyId}`)

// A chain is read from where the row stands: from origin Item the owner belongs to dt_Item, behind
// the shops parent to dt_Shop. With no origin that first read is missing, but the later ones
// remain because each reference names its target.
test.each([
  ['a direct source reads its property', direct, {}, ['dt_Item.prop_name']],
  [
    'references are read on the way, from the mount of the resource',
    guildName,
    { origin: 'Item' },
    ['dt_Item.prop_owner', 'dt_Player.prop_guild', 'dt_Guild.prop_name'],
  ],
  [
    'behind a parent the first reference is one of the parent’s rows',
    BindingSource.parent(shops, guildName),
    { origin: 'Item' },
    ['dt_Shop.prop_owner', 'dt_Player.prop_guild', 'dt_Guild.prop_name'],
  ],
  ['an unknown mount hides only the first reference', guildName, {}, ['dt_Player.prop_guild', 'dt_Guild.prop_name']],
  ['references inside a dependency are its own', ofDependency(guildName), { origin: 'Item' }, ['dt_Guild.prop_name']],
  [
    'a dependency that is walked already no longer counts',
    ofDependency(guildName),
    { origin: 'Item', scopeStart: 1 },
    ['dt_Item.prop_owner', 'dt_Player.prop_guild', 'dt_Guild.prop_name'],
  ],
])('%s', (_, source, context, expected) => {
  expect(touches(source, context)).toEqual(expected)
})

// Owner is the first reference, whose mount the source alone does not tell, hence one undefined
// mount. Guild and name are read at the targets of the references before them. Price is named
// nowhere in the source, so it yields nothing until the flag is set, and then a single unknown
// mount.
test('a read that the touches leave open may be anywhere where the property is named', () => {
  const mountsOf = (name: string, isKnown = false) =>
    unattributedBindingSourcePropertyMounts(guildName, isKnown, property(name))
  expect(mountsOf('owner')).toEqual([undefined])
  expect(mountsOf('guild')).toEqual([mount('Player')])
  expect(mountsOf('name')).toEqual([mount('Guild')])
  expect(mountsOf('price')).toEqual([])
  expect(mountsOf('price', true)).toEqual([undefined])
})
