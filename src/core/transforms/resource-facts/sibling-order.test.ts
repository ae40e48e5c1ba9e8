import { expect, test } from 'vitest'
import { boundMasterDataResources } from '#core/model/bound-resources/bound-resources.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { conflictsAmongAssetMembers } from './asset-members.ts'
import { orderArrayElementSiblings } from './sibling-order.ts'

const offer = (parent: string) => ({ model: 'shop/OfferModel', parent })

test.each<[string, object, unknown]>([
  [
    'by their positions',
    { Late: offer('Items.offers.7'), Early: offer('Items.offers.2'), Other: offer('Items.gifts.2') },
    ['md_Early', 'md_Late'],
  ],
  [
    'not when two stand at one position',
    { First: offer('Items.offers.0'), Second: offer('Items.offers.1'), Third: offer('Items.offers.1') },
    { kind: 'sharedArrayPosition', ownerPackageId: 'game', firstResourceId: 'md_Second', secondResourceId: 'md_Third' },
  ],
  [
    'not beside a direct child of the same model',
    { First: offer('Items.offers.0'), Direct: offer('Items') },
    { kind: 'directSibling', ownerPackageId: 'game', resourceId: 'md_Direct' },
  ],
])('elements of an array are ordered: %s', (_, offers, expected) => {
  const project = buildProject({ game: { masterData: { Items: { model: 'shop/ItemModel' }, ...offers } } })
  const [host, element] = [...project].flatMap((pkg) => boundMasterDataResources(pkg.structure))
  if (host === undefined || element === undefined) throw new Error('the fixture has no offers')
  const order = orderArrayElementSiblings(element, host)
  expect(order.kind === 'ok' ? order.ordered.map(({ id }) => id) : order).toEqual(expected)
})

test('members of one class that share a name are told, surely only when each element has two of them', () => {
  const member = (name: string, origin: string, conditional: boolean) => ({ name, origin, conditional })
  const conflicts = conflictsAmongAssetMembers('ItemAsset', [
    member('Price', 'price', false),
    member('Code', 'code', false),
    member('Price', 'first', true),
    member('Code', 'id', false),
    member('Name', 'name', false),
  ])
  expect(conflicts.map(({ memberName, certainty }) => [memberName, certainty])).toEqual([
    ['Code', 'certain'],
    ['Price', 'elementIndexDependent'],
  ])
})
