/*
 * Checks where a missing resource would be created. The first test asks for a place for an item in
 * packages with and without a fitting list, the second for the list that a missing property stands
 * for.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { namedResource, type ShortMasterData } from '#fixtures/short-form/resources.ts'
import { placeOfMissing, requestFor } from './place-below.ts'

const packageOf = (masterData: Readonly<Record<string, ShortMasterData>>) =>
  requirePackage(buildProject({ game: { masterData } }), PackageId.trusted('game')).pkg

const Bag = namedResource('inventory/Namespace', 'inventory')
/**
 * The third argument is the short name of the parent, so a package with Things also needs Bag, and
 * one with Rates needs Market.
 */
const Things = namedResource('inventory/SimpleInventoryModel', 'things', 'Bag')
const Market = namedResource('exchange/Namespace', 'market')
const Rates = namedResource('exchange/RateModel', 'rates', 'Market')

// Market stands in both packages and must be passed over, as it belongs to another service. With
// Things the item goes into that list; without any inventory resource the request starts at the
// root.
test.each<[string, Readonly<Record<string, ShortMasterData>>, object]>([
  ['in a list that has its place', { Market, Bag, Things }, { kind: 'arrayChild', parentResourceId: 'md_Things' }],
  ['nowhere yet, so that its namespace comes first', { Market }, { kind: 'root' }],
])('an item is made %s', (_, masterData, location) => {
  const item = { service: KvxServiceName.trusted('inventory'), modelName: KvxModelName.trusted('SimpleItemModel') }
  expect(requestFor(item, packageOf(masterData), catalog)).toMatchObject({ service: 'inventory', location })
})

// Only prizes is a list of resources below the table. The other two properties must give no place,
// each for its own reason: one holds actions, the other a plain value.
test.each<[string, string, string, string | undefined]>([
  ['the prizes that a table lacks are added below it', 'Table', 'prizes', 'prizes'],
  ['actions have rows on the page', 'Rates', 'acquireActions', undefined],
  ['a plain field is filled on the page', 'Table', 'metadata', undefined],
])('%s', (_, name, parameterName, list) => {
  const Gacha = namedResource('lottery/Namespace', 'gacha')
  const pkg = packageOf({ Gacha, Table: namedResource('lottery/PrizeTable', 'table', 'Gacha'), Market, Rates })
  const resourceId = MasterDataResourceId.trusted(`md_${name}`)
  const subject = { kind: 'masterDataResource', packageId: pkg.id, resourceId } as const
  const issue = { kind: 'requiredPropertyMissing', parameterName, dataKind: 'masterData' } as const
  // The finding is written by hand, so each case depends only on the name of the property and not
  // on what validation would report.
  const finding = { family: 'masterData', subject, source: { kind: 'bindingWarning', issue } } as const
  const place = placeOfMissing(finding, pkg.masterDataResources.get(resourceId) ?? expect.fail(), catalog)
  // Not every location has an arrayProperty, so one of another kind counts as undefined here.
  expect(place && 'arrayProperty' in place ? place.arrayProperty : undefined).toBe(list)
})
