/*
 * Checks how the type index links overlays to their sources across packages, and what a package
 * gets when it asks for a type by id. The helpers turn short references such as "base.Item" into
 * keys and packages, and each case builds a small project from them. The tests go from linking,
 * through diamonds and broken chains, to the reuse of answers after edits and then to lookups by
 * id, owner and row definition. Several compare with toBe, because keeping the same object is part
 * of what is promised.
 */
import { expect, test } from 'vitest'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { buildRefTargetOwnerResolver, lookupClosureTypeNaming } from './type-index.ts'

/**
 * The project builder gives a type the id dt_ plus its name, and the lookups here rely on that.
 */
const typeId = (name: string) => DomainTypeId.trusted(`dt_${name}`)
/** "base.Item" */
const typeOf = (reference: string): PackageTypeKey => {
  // The defaults only satisfy the type checker for a reference without a dot; the references used
  // here have both halves.
  const [packageId = '', name = ''] = reference.split('.')
  return { packageId: PackageId.trusted(packageId), domainTypeId: typeId(name) }
}
const packageOf = (project: Project, id: string): Package => {
  const pkg = project.getPackage(PackageId.trusted(id))
  if (pkg === undefined) throw new Error(`no package ${id}`)
  return pkg
}
/**
 * The package is taken from the same project that is asked, since the index refuses package
 * objects that are not registered in it.
 */
const resolutionOf = (project: Project, reference: string) => {
  const { packageId, domainTypeId } = typeOf(reference)
  return project.typeIndex.resolvedTypeInPackage(packageOf(project, packageId), domainTypeId)
}
const furthestOf = (project: Project, type: string, packageIds: readonly string[]) =>
  project.typeIndex
    .furthestDeclarationsOfRoot(
      packageIds.map((id) => packageOf(project, id)),
      typeOf(type),
    )
    .map(({ pkg, domainType }) => `${pkg.id}.${domainType.name}`)

const base: ShortPackage = { types: { Item: { properties: { price: 'int32' } } } }
/**
 * The dependencies are listed apart from the source, so a case can name a source on which the
 * package does not depend.
 */
const overlaying = (source: string, ...on: readonly string[]): ShortPackage => ({
  on,
  overlays: { Item: { of: source } },
})

// The columns are the siblings below top, the declaration that top must end up linked to, and the
// packages reported as ambiguous.
test.each<[string, Readonly<Record<string, ShortPackage>>, string, readonly string[]]>([
  ['one overlay between it and its source', { q: overlaying('base.Item', 'base') }, 'q.Item', []],
  [
    'two siblings that compete',
    { q: overlaying('base.Item', 'base'), r: overlaying('base.Item', 'base') },
    'base.Item',
    ['q', 'r'],
  ],
  [
    'siblings of which one depends on the other',
    { q: overlaying('base.Item', 'base'), r: overlaying('base.Item', 'base', 'q') },
    'r.Item',
    [],
  ],
  ['an overlay of the overlay', { q: overlaying('base.Item', 'base'), r: overlaying('q.Item', 'q') }, 'r.Item', []],
])('an overlay above a diamond with %s', (_, siblings, source, ambiguous) => {
  // The overlay always names base.Item, but an overlay in between takes precedence: with q alone,
  // top is linked to q.Item. When q and r compete, neither is chosen and the link stays at
  // base.Item. When r depends on q, r is further up and wins.
  const top = overlaying('base.Item', ...Object.keys(siblings), 'base')
  const project = buildProject({ top, ...siblings, base })
  const { ambiguities } = project.typeIndex.diamondOverridesOf(packageOf(project, 'top'))
  const resolution = resolutionOf(project, 'top.Item')
  expect(resolution).toMatchObject({ canonicalType: typeOf('base.Item'), diagnostics: [] })
  // The source must be the very resolution that the index gives for that declaration, not an equal
  // copy.
  expect(resolution?.kind === 'overlay' && resolution.source).toBe(resolutionOf(project, source))
  expect(ambiguities.get(typeId('Item')) ?? []).toEqual(ambiguous)
  // Without ambiguity top builds on all the others and is left alone. With competing siblings it
  // builds on base only, so q and r remain beside it.
  expect(furthestOf(project, 'base.Item', ['base', 'top', ...Object.keys(siblings)])).toEqual(
    ambiguous.length === 0 ? ['top.Item'] : ['top.Item', 'q.Item', 'r.Item'],
  )
})

// After the packages come the cause, the package named in the diagnostic, and the package where
// the chain of sources ends. The last two differ when the break lies deeper: for top → q → gone
// the diagnostic names q, while the chain ends at gone.
test.each<[string, Readonly<Record<string, ShortPackage>>, string, string, string]>([
  [
    'the package does not depend on its source',
    { top: overlaying('base.Item') },
    'directSourceMissing',
    'base',
    'base',
  ],
  ['the source package is gone', { top: overlaying('gone.Item', 'gone') }, 'directSourceMissing', 'gone', 'gone'],
  [
    'the chain breaks further down',
    { top: overlaying('q.Item', 'q'), q: overlaying('gone.Item') },
    'directSourceUnresolved',
    'q',
    'gone',
  ],
  [
    'the overlay in between is broken',
    { top: overlaying('base.Item', 'q', 'base'), q: overlaying('base.Item') },
    'diamondOverrideUnresolved',
    'q',
    'base',
  ],
  [
    'the sources of a circle form a ring',
    { top: overlaying('q.Item', 'q'), q: overlaying('top.Item', 'top') },
    'directSourceUnresolved',
    'q',
    'q',
  ],
])('an overlay is unlinked when %s', (_, packages, cause, sourcePackageId, brokenAt) => {
  const project = buildProject({ base, ...packages })
  const resolution = resolutionOf(project, 'top.Item')
  // The whole list is compared, so a broken link yields exactly one diagnostic, even when several
  // links are affected.
  expect(resolution?.diagnostics).toEqual([{ code: 'unresolved', sourcePackageId, sourceTypeId: 'dt_Item', cause }])
  expect(resolution).toMatchObject({ canonicalType: undefined, source: undefined })
  expect(project.typeIndex.resolve(typeOf('top.Item'))).toMatchObject({ source: { packageId: brokenAt } })
})

test('rows of a broken overlay belong to the last type that its sources name', () => {
  const { typeIndex } = buildProject({ top: overlaying('q.Item', 'q'), q: overlaying('gone.Item') })
  // No package called gone exists, yet its key is still the answer. The rows thus keep a type to
  // belong to while the chain is broken.
  expect(typeIndex.rowTypeOf(typeOf('top.Item'))).toEqual(typeOf('gone.Item'))
})

test('of two overlays of one type in a package the second is the duplicate', () => {
  const project = buildProject({
    base,
    event: { on: ['base'], overlays: { First: { of: 'base.Item' }, Second: { of: 'base.Item' } } },
  })
  const [conflict] = project.typeIndex.duplicateCanonicalOverlaysOf(packageOf(project, 'event'))
  expect(conflict).toMatchObject({ firstOverlayName: 'First', duplicateOverlayName: 'Second' })
  // Only the later overlay carries the finding; the first one stays usable without a diagnostic.
  expect(resolutionOf(project, 'event.First')?.diagnostics).toEqual([])
  expect(resolutionOf(project, 'event.Second')?.diagnostics).toEqual([{ code: 'duplicateCanonicalOverlay', conflict }])
})

test('an edit leaves the resolutions of all types that do not build on it as they are', () => {
  const before = buildProject({
    top: overlaying('q.Item', 'q'),
    q: overlaying('base.Item', 'base'),
    side: overlaying('base.Item', 'base'),
    base,
  })
  const withBonus = { overlays: { Item: { of: 'base.Item', properties: { bonus: 'int32' } } } }
  // Only the declarations are taken from the helper project. The edited q keeps its dependencies
  // from before, so its link to base still holds.
  const edited = packageOf(before, 'q').withFields({
    domainTypes: packageOf(buildProject({ q: withBonus }), 'q').domainTypes,
  })
  const after = Result.unwrap(before.withReplacedPackage(edited))
  const isSame = (reference: string) => resolutionOf(before, reference) === resolutionOf(after, reference)
  // q was edited and top builds on it, so both are resolved anew. side extends the same base.Item
  // but not q, and must keep its object.
  expect(['base.Item', 'side.Item', 'q.Item', 'top.Item'].map(isSame)).toEqual([true, true, false, false])
  const typesOf = (project: Project) => project.typeIndex.resolvedTypesInPackage(packageOf(project, 'side'))
  // The map for the whole package is reused as well, not just the resolutions inside it.
  expect(typesOf(after)).toBe(typesOf(before))

  // Putting the former q back must bring back the former objects, so an undo does not make the
  // types look changed.
  const undone = Result.unwrap(after.withReplacedPackage(packageOf(before, 'q')))
  expect(resolutionOf(undone, 'top.Item')).toBe(resolutionOf(before, 'top.Item'))
})

test('an answer names the packages of the project that is asked', () => {
  const before = buildProject({ base, event: overlaying('base.Item', 'base') })
  const withRow = packageOf(buildProject({ base: { ...base, rows: { Item: { sword: {} } } } }), 'base')
  // Only rows change here, and they are no part of the structure. That is why both projects share
  // one structure below.
  const edited = packageOf(before, 'base').withFields({ authoredInstances: withRow.authoredInstances })
  const after = Result.unwrap(before.withReplacedPackage(edited))
  const event = packageOf(after, 'event')
  expect(after.structure).toBe(before.structure)
  // The shared answers know packages by their structure alone; the index looks up the package by
  // id in its own project and so returns the edited one.
  expect(after.typeIndex.resolveCanonicalType(event, typeOf('base.Item'))?.pkg).toBe(edited)
  expect(after.typeIndex.declarationsOfCanonicalType(typeOf('base.Item')).map(({ pkg }) => pkg)).toEqual([
    edited,
    event,
  ])
  // A package object from the earlier project is refused even though its id is known, as it would
  // mix two states of the project.
  expect(() => after.typeIndex.resolveCanonicalType(packageOf(before, 'base'), typeOf('base.Item'))).toThrow('base')
})

/**
 * Shared by the next three tables, which only read it. Shop is declared in two unrelated packages,
 * Own in top and again in base below it, and the source of Lost does not exist. away depends on
 * nothing.
 */
const shops = buildProject({
  base: { types: { Item: {}, Shop: {}, Own: {} } },
  other: { types: { Shop: {}, Outside: {} } },
  event: { on: ['base'], overlays: { EventItem: { of: 'base.Item' } } },
  top: { on: ['event', 'other'], types: { Own: {} }, overlays: { Lost: { of: 'gone.Lost' } } },
  far: { on: ['top'] },
  away: {},
})

// The last two columns are the answers by declaration and by canonical type. They part for
// EventItem: it is the id of a declaration, but no type is introduced under it.
test.each([
  ['the id of an overlay', 'event', 'EventItem', 'event.EventItem', 'notFound'],
  ['the id of the type that it extends', 'event', 'Item', 'event.EventItem', 'event.EventItem'],
  ['that id, seen from above', 'top', 'Item', 'event.EventItem', 'event.EventItem'],
  ['an id of its own and of a dependency', 'top', 'Own', 'top.Own', 'top.Own'],
  ['an id of two unrelated types', 'top', 'Shop', 'ambiguous', 'ambiguous'],
  ['an overlay without its source', 'top', 'Lost', 'unresolvedImport', 'unresolvedImport'],
  ['the same, seen from above', 'far', 'Lost', 'unresolvedImport', 'unresolvedImport'],
  ['a type outside its dependencies', 'away', 'Item', 'notFound', 'notFound'],
])('%s means to a package', (_, packageId, name, declaration, canonical) => {
  const found = (lookup: 'declaration' | 'canonical') => {
    const match = shops.typeIndex.resolveTypeIdInClosureOf(packageOf(shops, packageId), typeId(name), { lookup })
    // A match becomes "package.name" and any other outcome its kind, so one string column can
    // state both.
    return match.kind === 'resolved' ? `${match.match.pkg.id}.${match.match.domainType.name}` : match.kind
  }
  expect({ declaration: found('declaration'), canonical: found('canonical') }).toEqual({ declaration, canonical })
})

// event hosts dt_Item without declaring that id: EventItem is filed under the id of the type that
// it extends. For away the naming is undefined, yet the definer can still tell that Outside exists
// in other.
test.each([
  ['event', 'EventItem', { kind: 'hosted' }, { kind: 'resolved', type: typeOf('base.Item') }],
  ['event', 'Item', { kind: 'hosted' }, { kind: 'resolved', type: typeOf('base.Item') }],
  ['event', 'Shop', { kind: 'closureDefinition' }, { kind: 'resolved', type: typeOf('base.Shop') }],
  ['top', 'Shop', { kind: 'ambiguous' }, { kind: 'unresolved', definerPackageIds: ['other', 'base'] }],
  ['away', 'Outside', undefined, { kind: 'unresolved', definerPackageIds: ['other'], outsideDefiner: 'other' }],
])('%s refers to %s', (packageId, name, naming, definer) => {
  const pkg = packageOf(shops, packageId)
  const found = lookupClosureTypeNaming(pkg, typeId(name), shops)
  // Only the kind is compared, so the declarations that the naming carries are not checked here.
  expect(found?.kind).toBe(naming?.kind)
  const referenced = shops.typeIndex.resolveReferencedTypeDefinerForPackage(pkg, typeId(name))
  // The order of the packages counts too: for Shop this answer puts other before base, whereas the
  // owner lookup below lists base first.
  expect(referenced).toEqual(definer)
})

// top owns its Own although base has one too, because a local type of the asking package is taken
// before any dependency is searched. The overlay in event is not local, so Item leads to base.
test.each([
  ['top', 'Own', { kind: 'resolved', ownerPackageId: 'top' }],
  ['event', 'Item', { kind: 'resolved', ownerPackageId: 'base' }],
  ['top', 'Shop', { kind: 'ambiguous', ownerPackageIds: ['base', 'other'] }],
  ['away', 'Item', { kind: 'notFound' }],
])('a reference of %s to %s has its owner', (packageId, name, owner) => {
  expect(buildRefTargetOwnerResolver(shops.typeIndex)(PackageId.trusted(packageId), typeId(name))).toEqual(owner)
})

const siblings = { q: overlaying('base.Item', 'base'), r: overlaying('base.Item', 'base') }

// The columns are the package that holds the rows, the declaration that the rows name, if any, and
// the outcome. Two siblings are ambiguous only while nothing decides between them: an overlay in
// top itself does, and so does a named declaration.
test.each<[string, ShortPackage, string | undefined, object]>([
  [
    'above two siblings',
    { on: ['q', 'r'] },
    undefined,
    { kind: 'definitionAmbiguous', candidateDefinitions: [typeOf('r.Item'), typeOf('q.Item')] },
  ],
  [
    'above two siblings, with its own overlay',
    overlaying('base.Item', 'q', 'r'),
    undefined,
    { kind: 'selected', definitionDomainType: { name: 'Item' }, definitionPackage: { id: 'top' } },
  ],
  [
    'above one overlay',
    { on: ['q'] },
    undefined,
    { kind: 'selected', definitionPackage: { id: 'q' }, ownerPackage: { id: 'base' } },
  ],
  ['that names the declaration', { on: ['q', 'r'] }, 'r.Item', { kind: 'selected', definitionPackage: { id: 'r' } }],
  [
    'that names a declaration of another type',
    { on: ['q'] },
    'base.Shop',
    { kind: 'definitionMismatch', definition: typeOf('base.Shop') },
  ],
  [
    'that names a lost declaration',
    { on: ['q'] },
    'q.Gone',
    { kind: 'definitionMissing', definition: typeOf('q.Gone') },
  ],
  ['beside the type', {}, undefined, { kind: 'canonicalOwnerMissing' }],
])('the rows of a package %s', (_, top, definition, expected) => {
  // Both siblings are in the project for every case; what top can reach depends on its own
  // dependencies. Without any it does not even reach the package that introduces Item.
  const project = buildProject({ base: { types: { Item: {}, Shop: {} } }, ...siblings, top })
  const selected = project.typeIndex.selectInstanceTypeDefinition(
    packageOf(project, 'top'),
    typeOf('base.Item'),
    definition === undefined ? undefined : typeOf(definition),
  )
  expect(selected).toMatchObject(expected)
})

test('a chain of overlays can be of any length', () => {
  // T0 extends T1 and so on up to T4999, which extends Item. Resolving with one nested call per
  // link could exhaust the call stack at such a depth.
  const length = 5_000
  const overlays = Object.fromEntries(
    Array.from({ length }, (_, index) => [
      `T${index}`,
      { of: index + 1 === length ? 'long.Item' : `long.T${index + 1}` },
    ]),
  )
  const project = buildProject({ long: { types: { Item: {} }, overlays } })
  expect(resolutionOf(project, 'long.T0')?.canonicalType).toEqual(typeOf('long.Item'))
  // The id has to come through every overlay in the chain, so this covers the merging of
  // properties and not just the search for the root.
  expect(resolutionOf(project, 'long.T0')?.resolved.effectiveProperties.byId.has(PropertyId.trusted('id'))).toBe(true)
})
