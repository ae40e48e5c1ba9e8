import { expect, test } from 'vitest'
import type { Package } from '#core/model/packages/package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { buildPackages } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { actionValueSource } from './action-value-source.ts'
import { type ActionValue, assessActionValue, resolveActionProgramTargetShape } from './action-values.ts'

const PAY = 'KvxShop:ConsumePurchaseByUserId'

test.each<[string, ActionValue, readonly string[]]>([
  ['nothing', { value: null, representation: 'binding' }, []],
  ['an empty text', { value: '', representation: 'binding' }, []],
  ['an empty text in a list', { value: ['', PAY], representation: 'binding' }, ['emptyName 0', 'valid']],
  ['a name in a built row', { value: PAY, representation: 'model' }, ['unsupportedValue ']],
  ['an object', { value: { action: PAY, request: {} }, representation: 'model' }, ['valid']],
  ['no list', { value: { action: PAY }, representation: 'model', list: true }, ['unsupportedValue ']],
  [
    'a list',
    { value: [{ action: 5 }, 5], representation: 'model', list: true },
    ['invalidName 0.action', 'unsupportedValue 1'],
  ],
  [
    'a name that the game fills in',
    { value: [{ action: '' }, { action: '' }], representation: 'binding', runtimePaths: [[0, 'action']] },
    ['runtime', 'emptyName 1.action'],
  ],
])('actions of a value: %s', (_, input, expected) => {
  const members = assessActionValue(input)
  expect(
    members.map((member) =>
      member.kind === 'invalid' ? `${member.issue.kind} ${member.issue.path.join('.')}` : member.kind,
    ),
  ).toEqual(expected)
})

const packageWith = (masterData: NonNullable<Parameters<typeof buildPackages>[0][string]['masterData']>): Package => {
  const [pkg] = buildPackages({ game: { masterData } })
  if (pkg === undefined) throw new Error('The project has one package')
  return pkg
}

const resourceOf = (pkg: Package, name: string): MasterDataResource => {
  const resource = pkg.masterDataResources.get(MasterDataResourceId.trusted(`md_${name}`))
  if (resource === undefined) throw new Error(`There is no resource ${name}`)
  return resource
}

test.each([
  ['shop/ItemModel', 'consumeActions', { kind: 'list' }],
  ['shop/ItemModel', 'prices', { kind: 'unknown', reason: 'propertyNotAction' }],
  ['shop/ItemModel', 'cost', { kind: 'unknown', reason: 'propertyMissing' }],
  ['shop/Unknown', 'cost', { kind: 'unknown', reason: 'modelMissing' }],
  ['shop/ItemModel', undefined, { kind: 'unknown', reason: 'propertyNotAction' }],
  ['transaction/VerifyAction', undefined, { kind: 'single' }],
])('a program for %s and %s fills %j', (model, property, expected) => {
  const resource = resourceOf(packageWith({ Held: { model } }), 'Held')
  const propertyName = property === undefined ? property : KvxPropertyName.trusted(property)
  expect(resolveActionProgramTargetShape(resource, smallCatalog, propertyName)).toEqual(expected)
})

test('actions are found in what the loader of an ancestor gives', () => {
  const pkg = packageWith({
    Shops: { model: 'shop/Namespace' },
    Items: { model: 'shop/ItemModel', parent: 'Shops' },
    Offers: { model: 'shop/OfferModel', parent: 'Items.offers.0' },
    Rewards: { model: 'transaction/AcquireAction', parent: 'Items.acquireActions.0' },
    Lost: { model: 'shop/Price', parent: 'Offers.prices.0' },
  })
  const sourceOf = (name: string, loaded: string) =>
    actionValueSource({
      pkg,
      resource: resourceOf(pkg, name),
      catalog: smallCatalog,
      loaderOf: (id) => (id === `md_${loaded}` ? loaded : undefined),
    })
  expect(sourceOf('Items', 'Items')).toEqual({ kind: 'loader', loader: 'Items' })
  expect(sourceOf('Rewards', 'Items')).toEqual({
    kind: 'ancestor',
    loader: 'Items',
    hops: [{ arrayProperty: 'acquireActions', isList: true }],
  })
  expect(sourceOf('Lost', 'Items')).toMatchObject({ kind: 'none', stop: { kind: 'blocked' } })

  const unloaded = sourceOf('Rewards', 'Offers')
  if (unloaded.kind !== 'none') throw new Error('No ancestor has a loader')
  expect(unloaded.stop).toEqual({ kind: 'blocked' })
  expect(unloaded.carriers.map(({ id }) => id)).toEqual(['md_Rewards', 'md_Items'])
})
