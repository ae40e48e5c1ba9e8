/*
 * Checks which package generates the class of one type, with which name and members, and what
 * leaves the type without a class. Small projects are built from a base package and overlays on
 * it, run through the real elections and composition, and condensed by one helper into a line of
 * text or the disabling source. Two tables hold the cases that give a class and those that give
 * none; a last test narrows the scope of packages.
 */
import { expect, test } from 'vitest'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import type { ShortOverlay, ShortType } from '#fixtures/short-form/types.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { getProjectCanonicalContext } from './canonical-context.ts'
import { buildCanonicalStructure } from './canonical-structure.ts'

/**
 * The ids follow the scheme that the fixtures below also rely on: a prefix and the short name, as
 * in dt_Item, md_Items and prop_price.
 */
const ITEM = { packageId: PackageId.trusted('base'), domainTypeId: DomainTypeId.trusted('dt_Item') }

/** Sells its items, so that methods can buy them. */
const base = (item: ShortType = {}): ShortPackage => ({
  types: { Item: { properties: { code: 'string', price: 'int32' }, ...item } },
  masterData: {
    Shop: { model: 'shop/Namespace', bindings: { name: 'static main' } },
    Items: { model: 'shop/ItemModel', parent: 'Shop', mount: 'Item', bindings: { name: 'Item.code' } },
  },
})

/**
 * The name is the one the overlay uses in its own package, so anything but Item renames the type.
 * Further packages to depend on go into the last parameter, which puts this overlay above them.
 */
const overlay = (members: Partial<ShortOverlay> = {}, name = 'Item', on: readonly string[] = []): ShortPackage => ({
  on: ['base', ...on],
  overlays: { [name]: { of: 'base.Item', ...members } },
})

/** A method that buys as many items as the property says. */
const buy = (quantityFrom: string, methodName = 'Buy') => ({
  methodName,
  targetActionKey: 'KvxShop:ItemModel:Buy',
  targetResource: { sourcePackageId: 'base', resourceKind: 'masterData', resourceId: 'md_Items' },
  parameterOverrides: [
    { parameterName: 'quantity', source: { kind: 'domainProperty', propertyId: `prop_${quantityFrom}` } },
  ],
})

/** Who generates the class of Item, under which name and with which members; else what disables it. */
function classOf(project: ShortProject): unknown {
  const { registry } = getProjectCanonicalContext(buildProject(project), smallCatalog)
  const composition = registry.compositionForType(ITEM)
  // Gives the source for a disabled type, and undefined for one without any composition, which
  // matches no expectation below.
  if (composition?.kind !== 'composed') return composition?.source
  const emitter = registry.identityForType(ITEM)
  const packageId = emitter && registry.emitterForIdentity(emitter)?.emitterPackageId
  const { resolved, resolvedDelegatedActions } = composition.snapshot
  const methods = resolvedDelegatedActions.map((action) => {
    // Looks at the first overridden parameter, which is enough because buy overrides just the
    // quantity. An action that is not resolved has none, and its kind is then printed in place of
    // a property name.
    const [quantity] =
      action.kind === 'resolved' ? action.parameterClassification.filter(({ kind }) => kind === 'overridden') : []
    const source = quantity?.kind === 'overridden' ? quantity.resolvedSource : undefined
    return `${action.authored.methodName}(${source?.kind === 'domainProperty' ? source.hostPropertyName : action.kind})`
  })
  // Properties come first in their effective order, then the methods, so the expected texts also
  // pin down the order of members.
  const members = [...resolved.effectiveProperties.ordered.map(({ name }) => name), ...methods]
  return `${packageId}.${registry.canonicalNameForType(ITEM)}: ${members.join(' ')}`
}

const bonus = { properties: { bonus: 'int32' } }
const rate = { properties: { rate: 'int32' } }
/**
 * Has the name and type of the other bonus but an id of its own, which makes them two properties
 * that clash.
 */
const otherBonus = { properties: { bonus: { type: 'int32', id: 'prop_other' } } }

// Each text reads as package, class name, properties and methods. With rate from b and bonus from
// c, b generates the class although the project lists c first, and b's rate precedes c's bonus.
test.each<[string, ShortProject, string]>([
  ['overlays that add nothing', { base: base(), a: overlay() }, 'base.Item: id code price'],
  ['an overlay that adds something', { base: base(), a: overlay(), b: overlay(bonus) }, 'b.Item: id code price bonus'],
  [
    'a component in another package',
    { base: base(), a: { ...overlay(), components: { Item: [] } } },
    'a.Item: id code price',
  ],
  [
    'two overlays that add something',
    { base: base(), c: overlay(bonus), b: overlay(rate) },
    'b.Item: id code price rate bonus',
  ],
  ['a new name', { base: base(), a: overlay(bonus), b: overlay({}, 'Ware') }, 'b.Ware: id code price bonus'],
  [
    'two new names, one in a package above the other',
    { base: base(), a: overlay({}, 'Good'), b: overlay({}, 'Ware', ['a']) },
    'b.Ware: id code price',
  ],
  [
    'a method from another overlay',
    { base: base(), a: overlay(bonus), b: overlay({ ...rate, delegatedActions: [buy('rate')] }) },
    'a.Item: id code price bonus rate Buy(rate)',
  ],
  [
    'a method to which another overlay hands other arguments',
    {
      base: base({ delegatedActions: [buy('price')] }),
      a: overlay(bonus),
      b: overlay({ ...rate, delegatedActions: [buy('rate')] }),
    },
    'a.Item: id code price bonus rate Buy(rate)',
  ],
])('the class of a type with %s', (_, project, expected) => {
  expect(classOf(project)).toBe(expected)
})

// In the first case the overlays differ in name and in key, yet the name is reported, since it is
// judged before the key.
test.each<[string, ShortProject, object]>([
  [
    'two new names, whatever the keys are',
    { base: base({ key: ['code'] }), a: overlay({ key: ['price'] }, 'Good'), b: overlay({ key: 'suppress' }, 'Ware') },
    { kind: 'contestedTypeName' },
  ],
  [
    'two properties of one name',
    { base: base(), a: overlay(bonus), b: overlay(otherBonus) },
    { kind: 'contributorPropertyConflict' },
  ],
  [
    'one method with two sets of arguments',
    { base: base(), a: overlay({ delegatedActions: [buy('price')] }), b: overlay({ delegatedActions: [buy('code')] }) },
    { kind: 'contributorDelegatedActionConflict', contests: [{ kind: 'splitOverrides', packageIds: ['a', 'b'] }] },
  ],
])('a type has no class when its overlays bring in %s', (_, project, source) => {
  // The list of causes has to match in length and order, so exactly a and b may be blamed, and not
  // base.
  expect(classOf(project)).toMatchObject({ ...source, causes: [{ packageId: 'a' }, { packageId: 'b' }] })
})

test('packages that neither introduce a type nor add to it generate no class for it', () => {
  const { structure } = buildProject({ base: base(), a: overlay(), b: overlay(bonus) })
  const generatedBy = (...packageIds: readonly string[]) =>
    buildCanonicalStructure(
      structure,
      structure.toArray().filter(({ id }) => packageIds.includes(id)),
    )
  // Here b is out of scope and a adds nothing, so Item gets neither a plan nor a local name.
  expect(generatedBy('a')).toMatchObject({ plans: new Map(), identityByPackageLocalName: new Map() })
  expect([...generatedBy('a', 'b').plans.values()]).toMatchObject([{ emitter: { pkg: { id: 'b' } } }])
})
