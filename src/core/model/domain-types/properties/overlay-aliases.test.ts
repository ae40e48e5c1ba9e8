/*
 * Follows a local type with a repeated property name through composing its properties, sorting its
 * stored aliases and deciding which aliases apply. The three tests share one immutable fixture,
 * whose own properties stand in for those that an overlay would inherit.
 */
import { expect, test } from 'vitest'
import { restoreDomainType } from '#core/model/domain-types/restore-domain-type.ts'
import { PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { PropertyName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { STORED_TYPES, storedProperty } from '#fixtures/stored-types.ts'
import { composeDeclaredProperties, ResolvedPropertyCollection } from './held-properties.ts'
import { classifyStoredAliases, decideOverlayAliases } from './overlay-aliases.ts'

const names = (...texts: readonly string[]) => texts.map(PropertyName.trusted)
const aliasesOf = (aliases: Readonly<Record<string, string>>) =>
  new Map(Object.entries(aliases).map(([id, name]) => [PropertyId.trusted(id), PropertyName.trusted(name)]))

/**
 * Two properties are named `a`, `prop_a` and `prop_again`. Restoring succeeds all the same, since
 * declared properties must differ in their ids but not in their names.
 */
const item = Result.unwrap(
  restoreDomainType({
    ...STORED_TYPES.local,
    declared: [storedProperty('a'), storedProperty('b'), storedProperty('c'), storedProperty('again', { name: 'a' })],
  }),
)
const properties = composeDeclaredProperties(item, PackageId.trusted('base'))

// The id property comes first although the type does not list it among the declared ones.
// `prop_again` loses the name to `prop_a`, yet it stays held and still knows its declaring type.
test('a type reads its id and one property for each name', () => {
  expect(properties.effective.ordered.map(({ id }) => id)).toEqual(['id', 'prop_a', 'prop_b', 'prop_c'])
  expect(properties.held().at(-1)).toMatchObject({
    property: { id: 'prop_again' },
    origin: 'local',
    state: 'nameTaken',
  })
  expect(properties.requireDeclaringType(PropertyId.trusted('prop_again'))).toEqual({
    packageId: 'base',
    domainTypeId: 'dt_Item',
  })
})

test('aliases without anything to rename are set aside with the reason', () => {
  // Marks `prop_c` as replaced in a copy, so the shared fixture stays as it is for the other
  // tests.
  const held = properties
    .held()
    .map((entry) => (entry.property.name === 'c' ? { ...entry, state: 'replaced' as const } : entry))
  const { aliasCandidates, inactiveAliases } = classifyStoredAliases({
    aliases: aliasesOf({ prop_gone: 'x', prop_c: 'x', prop_b: 'x', prop_a: 'a', id: 'code' }),
    inherited: new ResolvedPropertyCollection(properties.host, held),
    replacementOf: ({ property }) => (property.name === 'b' ? property : undefined),
  })
  // The alias of the id property passes this step, as only `decideOverlayAliases` refuses to
  // rename an id.
  expect([...aliasCandidates]).toEqual([['id', 'code']])
  expect(inactiveAliases).toEqual([
    { sourcePropertyId: 'prop_gone', aliasName: 'x', reason: 'sourcePropertyMissing' },
    { sourcePropertyId: 'prop_c', aliasName: 'x', reason: 'sourcePropertyMissing' },
    { sourcePropertyId: 'prop_b', aliasName: 'x', reason: 'replacedByDeclaration', declarationName: 'b' },
    { sourcePropertyId: 'prop_a', aliasName: 'a', reason: 'sameAsSourceName' },
  ])
})

test('an alias needs a free name, which the first that asks for it gets', () => {
  // The candidates list `prop_b` before `prop_a`, but the order of the held properties decides, so
  // `prop_a` gets `cost`. `bonus` is taken by a declaration, and `id` is a reserved name.
  const decisions = decideOverlayAliases({
    aliasCandidates: aliasesOf({ prop_b: 'cost', prop_a: 'cost', prop_c: 'bonus', id: 'code', prop_again: 'id' }),
    properties,
    inheritedNames: names('a', 'b', 'c'),
    declaredNames: names('bonus'),
  })
  expect(Object.fromEntries(decisions)).toEqual({
    id: { kind: 'rejected', attemptedName: 'code' },
    prop_a: { kind: 'applied', sourcePropertyName: 'a' },
    prop_b: { kind: 'rejected', attemptedName: 'cost' },
    prop_c: { kind: 'rejected', attemptedName: 'bonus' },
    prop_again: { kind: 'rejected', attemptedName: 'id' },
  })
})
