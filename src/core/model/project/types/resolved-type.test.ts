/*
 * Checks what a resolved type offers after zero or more overlays: properties, renames, conditions,
 * the id of a single entry, delegated actions and inline lists. resolveItem builds a chain of
 * packages from short descriptions and returns the resolution at its upper end, so a case states
 * only what each layer adds. Most expectations compare the compact rows of heldBy, in which the
 * order counts as well as the name, state and origin.
 */
import { expect, test } from 'vitest'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { storedAction, storedProperty } from '#fixtures/stored-types.ts'
import type { TypeResolution } from './type-resolutions.ts'

type Item = NonNullable<ShortPackage['types']>[string]

const ITEM: Item = { properties: { code: 'string', price: 'int32', shop: 'ref Shop' } }

/** The item of the last of several packages, each an overlay of the one before. */
function resolveItem(item: Item, ...overlays: readonly Item[]): TypeResolution {
  const packages: Record<string, ShortPackage> = { p0: { types: { Item: item } } }
  for (const [index, overlay] of overlays.entries()) {
    // Overlay 0 becomes p1 on top of p0, overlay 1 becomes p2 on top of p1. Each package depends
    // only on the one right below it.
    packages[`p${index + 1}`] = { on: [`p${index}`], overlays: { Item: { of: `p${index}.Item`, ...overlay } } }
  }
  const project = buildProject(packages)
  // The count of overlays is also the number of the last package: with none it is p0, and the
  // local type itself is resolved.
  const pkg = project.getPackage(PackageId.trusted(`p${overlays.length}`))
  const resolution = pkg && project.typeIndex.resolvedTypeInPackage(pkg, DomainTypeId.trusted('dt_Item'))
  if (resolution === undefined) throw new Error('the type is declared')
  return resolution
}

/** "name state origin" of each property. */
const heldBy = ({ resolved }: TypeResolution) =>
  resolved.properties
    .held()
    .slice(1)
    .map(({ property, state, origin }) => `${property.name} ${state} ${origin}`)

test('an overlay has the properties of its source and its own', () => {
  const resolution = resolveItem(ITEM, { properties: { bonus: 'int32' } }, { properties: { limit: 'int32' } })
  const { effectiveProperties, properties } = resolution.resolved
  expect(effectiveProperties.ordered.map(({ name }) => name)).toEqual(['id', 'code', 'price', 'shop', 'bonus', 'limit'])
  // heldBy has already dropped the leading id, so slice(2) skips code and price. The three rows
  // left show one origin each; bonus comes from p1 and is therefore no longer "overlay" in p2.
  expect(heldBy(resolution).slice(2)).toEqual([
    'shop effective inherited',
    'bonus effective inheritedOverlay',
    'limit effective overlay',
  ])
  // The origin changes on the way up, but the declaring type remains p1.
  expect(properties.requireDeclaringType(PropertyId.trusted('prop_bonus')).packageId).toBe('p1')
})

test('a property that an overlay declares takes the place of the inherited one of that name', () => {
  // The new price has an id of its own, which makes it a replacement and not an id conflict. The
  // second property asks for the reserved name id and is held without getting it.
  const declared = [storedProperty('price', { id: 'prop_eventPrice' }), storedProperty('id', { id: 'prop_ownId' })]
  const resolution = resolveItem(ITEM, { declared, renames: { price: 'oldPrice' } }, { renames: { price: 'cost' } })
  expect(heldBy(resolution)).toEqual([
    'code effective inherited',
    'price replaced inherited',
    'shop effective inherited',
    'price effective inheritedOverlay',
    'id nameTaken inheritedOverlay',
  ])
  expect(resolution.diagnostics).toEqual([])
  // The rename in p2 does not pass to the price that p1 declares, which has another id.
  // toMatchObject compares array lengths too, so this is the one inactive alias.
  expect(resolution).toMatchObject({ inactiveAliases: [{ reason: 'sourcePropertyMissing', aliasName: 'cost' }] })
})

test('a declared property with an inherited id is left out and reported, also by the overlays above', () => {
  const declared = [storedProperty('discount', { id: 'prop_price' })]
  const resolution = resolveItem(ITEM, { declared }, {})
  // These are code, price and shop; discount is not held in any state. The diagnostic names p1 as
  // host although p2 is resolved.
  expect(heldBy(resolution)).toHaveLength(3)
  expect(resolution.diagnostics).toEqual([
    {
      code: 'propertyIdConflict',
      hostDeclaration: { packageId: 'p1', domainTypeId: 'dt_Item' },
      propertyId: 'prop_price',
      sourcePropertyName: 'price',
      declaredPropertyName: 'discount',
    },
  ])
})

test('an overlay shows inherited properties under the names that it gives them, unless a name is taken', () => {
  const resolution = resolveItem(ITEM, { renames: { price: 'cost', code: 'shop' } })
  // A rename keeps the position of the property: cost stands where price stood. The name shop
  // belongs to another inherited property, so code stays code.
  expect(heldBy(resolution).map((held) => held.split(' ')[0])).toEqual(['code', 'cost', 'shop'])
  expect(resolution.resolved.properties.getResolvedById(PropertyId.trusted('prop_code'))?.alias).toEqual({
    kind: 'rejected',
    attemptedName: 'shop',
  })
  expect(resolution).toMatchObject({ inactiveAliases: [{ aliasName: 'shop', reason: 'nameTaken' }] })
})

test('conditions of inherited properties read others under the names that the overlay gives them', () => {
  const requirement = (propertyName: string) => ({
    kind: 'conditional',
    condition: { kind: 'isSet', propertyName },
    requiredWhenMet: false,
  })
  const declared = [storedProperty('price'), storedProperty('discount', { requirement: requirement('price') })]
  // The condition is rewritten in p1, where price becomes cost. In p2 only discount gets a new
  // name, so the condition must come through that layer unchanged.
  const { resolved } = resolveItem({ declared }, { renames: { price: 'cost' } }, { renames: { discount: 'less' } })
  expect(resolved.effectiveProperties.byId.get(PropertyId.trusted('prop_discount'))).toMatchObject({
    name: 'less',
    requirement: requirement('cost'),
  })
})

// The resolutions in this table are built while the test file loads, before any of its tests runs.
// In the second row the overlay is called Renamed, yet the id comes from the root name Item.
test.each<[string, TypeResolution, object]>([
  ['its own name', resolveItem({ singleEntry: true }), { kind: 'fixed', id: 'Item' }],
  ['the name of its root', resolveItem({}, { singleEntry: true, name: 'Renamed' }), { kind: 'fixed', id: 'Item' }],
  ['nothing when it has many rows', resolveItem({}), { kind: 'none' }],
])('the one row of a single entry takes its id from %s', (_, { resolved }, expected) => {
  expect(resolved.fixedInstanceId()).toEqual(expected)
})

test('an overlay adds overrides to the actions of its source, under the method name of the source', () => {
  const override = (parameterName: string, value: number) => ({ parameterName, source: { kind: 'static', value } })
  const buy = storedAction('Buy', { parameterOverrides: [override('count', 1), override('rate', 1)] })
  // The spread keeps the key by which actions are matched, so this counts as the same action
  // despite its other method name.
  const bonus = { ...buy, methodName: 'BuyMore', parameterOverrides: [override('count', 2)] }
  const restated = { ...buy, parameterOverrides: [] }
  const actionsOf = (...delegatedActions: readonly object[]) =>
    resolveItem({ delegatedActions: [buy] }, { delegatedActions }).resolved.delegatedActions

  // The override for count replaces the one of the source and goes to the end: rate 1 is kept
  // first, then count 2 follows. Sell has no counterpart in the source and comes after the carried
  // actions.
  expect(actionsOf(bonus, storedAction('Sell'))).toMatchObject([
    {
      origin: 'inheritedOverride',
      authored: { methodName: 'Buy', parameterOverrides: [override('rate', 1), override('count', 2)] },
      localParameterOverrides: [override('count', 2)],
    },
    { origin: 'authored', authored: { methodName: 'Sell' } },
  ])
  // An empty list of overrides takes nothing away from the source; it only shows that the overlay
  // states the action.
  expect(actionsOf(restated)).toMatchObject([{ authored: buy, localParameterOverrides: [] }])
  expect(actionsOf()).toMatchObject([{ origin: 'inheritedFromSource', authored: buy }])
})

test('elements of an inline list are found by the declaration that declares the list', () => {
  const rewards = { elements: { amount: 'int32' }, key: ['amount'] }
  const { resolved } = resolveItem({ properties: { rewards } }, {})
  // p1 adds nothing, so the host must be p0, where rewards is declared, and not the package that
  // was asked.
  expect(resolved.resolveInlineElementSchema([PropertyId.trusted('prop_rewards')])).toMatchObject({
    value: { declaringHost: { packageId: 'p0' }, schema: { name: 'Rewards' } },
  })
})
