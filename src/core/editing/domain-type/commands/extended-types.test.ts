/*
 * Tests three commands against small projects built from a short form: extending a type of another
 * package, renaming an inherited property and choosing the sort of rows. Accepted commands are
 * checked by the stored form of the type afterwards, refused ones by parts of their error. In the
 * fixtures, type Item has the ID dt_Item and property price has prop_price.
 */
import { describe, expect, test } from 'vitest'
import { DomainType } from '#core/model/domain-types/domain-type.ts'
import type { Project } from '#core/model/project/project.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { afterPackageCommands, runPackageCommand } from '#fixtures/run-package-command.ts'
import { renameInheritedPropertyInPackage } from './aliases.ts'
import { importDomainType } from './import-domain-type.ts'
import { setDomainTypeSortInProject } from './sort.ts'

/**
 * Gives undefined when the package or the type is missing, so an expectation on the result fails
 * instead of the lookup throwing.
 */
const typeIn = (project: Project, packageId: string, typeId: string) => {
  const type = project.getPackage(PackageId.trusted(packageId))?.domainTypes.get(DomainTypeId.trusted(typeId))
  return type && DomainType.toSnapshotDto(type)
}

describe('an extension', () => {
  // The packages form a chain, season on event on base, while apart stands alone. In event, the
  // type Item of base is extended under the name Goods.
  const project = buildProject({
    base: { types: { Item: {} } },
    event: { on: ['base'], overlays: { Goods: { of: 'base.Item' } } },
    season: { on: ['event'], types: { Goods2: {} } },
    apart: { types: { Goods: {} } },
  })
  // Without an argument localName is left out altogether, which leaves the choice of the name to
  // the command.
  const extend = (localName?: string) =>
    importDomainType({
      id: DomainTypeId.trusted('dt_New'),
      directSourcePackageId: 'base',
      directSourceTypeId: 'dt_Item',
      ...(localName !== undefined && { localName }),
    })

  test('is called like the nearest declaration on which it builds', () => {
    // From season, the nearest declaration is Goods in event, so that name is expected and not
    // Item. The source still names base, as the command asked.
    expect(typeIn(afterPackageCommands(project, 'season', extend()), 'season', 'dt_New')).toMatchObject({
      kind: 'overlay',
      name: 'Goods',
      source: { packageId: 'base', domainTypeId: 'dt_Item' },
    })
    expect(typeIn(afterPackageCommands(project, 'season', extend('Loot')), 'season', 'dt_New')?.name).toBe('Loot')
  })

  // In order: season has its own Goods2, so the next number is suggested; event extends Item
  // already; apart does not build on base; and base does not count as reachable from itself.
  test.each([
    ['under a taken name', 'season', 'Goods2', { context: { suggestion: 'Goods3' } }],
    ['of a type that the package extends already', 'event', 'Other', { code: 'duplicateCanonicalOverlay' }],
    ['of a package that is out of reach', 'apart', 'Other', { code: 'importSource.packageNotReachable' }],
    ['of its own type', 'base', 'Other', { code: 'importSource.packageNotReachable' }],
  ])('%s is refused', (_, packageId, name, error) => {
    expect(runPackageCommand(project, packageId, extend(name))).toMatchObject({ kind: 'failure', error })
  })
})

describe('an inherited property', () => {
  // The event package calls price cost. It also holds a local name for gone, a property that base
  // does not have, to cover a rename that has outlived its property.
  const project = buildProject({
    base: { types: { Item: { properties: { hitPoints: 'int32', price: 'int32' } } } },
    event: {
      on: ['base'],
      overlays: { Item: { of: 'base.Item', properties: { bonus: 'int32' }, renames: { price: 'cost', gone: 'lost' } } },
    },
  })
  const rename = (name: string, localName: string | null) =>
    renameInheritedPropertyInPackage({
      typeId: DomainTypeId.trusted('dt_Item'),
      sourcePropertyId: PropertyId.trusted(`prop_${name}`),
      localName,
    })

  // The last column is the whole record of local names afterwards, so a row also fails if another
  // entry is lost. From price=cost and gone=lost, giving hitPoints the name hp leaves three
  // entries. Null, the property's own name and a blank text each remove the entry.
  test.each([
    ['gets a local name', 'hitPoints', 'hp', { prop_price: 'cost', prop_gone: 'lost', prop_hitPoints: 'hp' }],
    ['loses it', 'price', null, { prop_gone: 'lost' }],
    ['loses it by its own name', 'price', 'price', { prop_gone: 'lost' }],
    ['loses it when the property is gone', 'gone', ' ', { prop_price: 'cost' }],
  ])('%s', (_, name, localName, renamedInheritedProperties) => {
    const after = afterPackageCommands(project, 'event', rename(name, localName))
    expect(typeIn(after, 'event', 'dt_Item')).toHaveProperty('renamedInheritedProperties', renamedInheritedProperties)
  })

  // The name price is refused although event shows that property as cost, so names in the source
  // count as well. The property bonus is declared in event itself and therefore has no inherited
  // name to replace.
  test.each([
    ['the local name of another one', 'hitPoints', 'cost', 'duplicatePropertyName'],
    ['the name of another one', 'hitPoints', 'price', 'duplicatePropertyName'],
    ['the name of an own property', 'hitPoints', 'bonus', 'duplicatePropertyName'],
    ['a local name where there is none', 'bonus', 'hp', 'renameInheritedPropertyNotInherited'],
  ])('cannot get %s', (_, name, localName, code) => {
    expect(runPackageCommand(project, 'event', rename(name, localName))).toMatchObject({
      kind: 'failure',
      error: { field: 'renameInheritedProperty', code },
    })
  })
})

test('rows are sorted only by what each of them has and what can be compared', () => {
  // Gives a property a value in each row, which the sort requires; the plain short form of note
  // does not.
  const always = (type: string) => ({ type, requirement: { kind: 'always' } })
  const project = buildProject({
    game: { types: { Item: { properties: { price: always('int32'), note: 'string', pay: always('consumeAction') } } } },
  })
  const sortBy = (name: string) =>
    setDomainTypeSortInProject({
      typeId: DomainTypeId.trusted('dt_Item'),
      sort: { kind: 'property', propertyId: PropertyId.trusted(`prop_${name}`), direction: 'desc' },
    })
  const sorted = afterPackageCommands(project, 'game', sortBy('price'))
  expect(typeIn(sorted, 'game', 'dt_Item')?.sort).toEqual({ key: 'prop_price', direction: 'desc' })
  // Setting the same sort again has to give the very same project object, not an equal copy.
  expect(afterPackageCommands(sorted, 'game', sortBy('price'))).toBe(sorted)
  // Each name fails for one reason: note need not have a value, pay has one that cannot be
  // ordered, and gone is not declared.
  for (const [name, reason] of [
    ['note', 'notRequired'],
    ['pay', 'notComparable'],
    ['gone', 'missing'],
  ] as const) {
    expect(runPackageCommand(project, 'game', sortBy(name))).toMatchObject({
      error: { code: 'invalidSortKey', cause: { reason } },
    })
  }
})
