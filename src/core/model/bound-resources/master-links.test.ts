/*
 * Covers what can be said about the link from user data to master data: the findings for a link,
 * the masters that could be named instead, and the keys that a master fixes. All tests read one
 * package, where each user data resource stands for one case, and the small catalog decides which
 * master model is expected.
 */
import { expect, test } from 'vitest'
import { buildProject } from '#fixtures/project-builder.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import { candidateUserDataMasterLinkIds, collectMasterLinkFindings, resolveFixedKeysFromMount } from './master-links.ts'

const purchase = { model: 'shop/Purchase' }
const [pkg] = buildProject({
  game: {
    masterData: {
      Shop: { model: 'shop/Namespace', bindings: { name: 'static main' } },
      Quests: { model: 'quest/QuestModel' },
      Offers: { model: 'shop/OfferModel' },
      Goods: { model: 'shop/ItemModel' },
      Items: { model: 'shop/ItemModel', parent: 'Shop', bindings: { name: 'static sword' } },
    },
    userData: {
      Fitting: { ...purchase, master: 'Items' },
      BelowFitting: { ...purchase, parent: 'Fitting' },
      Unlinked: purchase,
      Lost: { ...purchase, master: 'Gone' },
      BelowLost: { ...purchase, parent: 'Lost' },
      OtherService: { ...purchase, master: 'Quests' },
      OtherModel: { ...purchase, master: 'Offers' },
      Free: { model: 'quest/QuestModel', master: 'Quests' },
      Unknown: { model: 'quest/Gone', master: 'Gone' },
    },
  },
}).structure
if (pkg === undefined) throw new Error('the project has a package')

const userData = (name: string) => {
  // Ids are the short names of the fixture with ud_ in front.
  const resource = pkg.userDataResources.find(({ id }) => id === `ud_${name}`)
  if (resource === undefined) throw new Error(`no user data ${name}`)
  return resource
}
const aboutResource = (name: string) => ({
  linkedMasterResourceId: 'md_Gone',
  resource: { sourcePackageId: 'game', resourceKind: 'userData', resourceId: `ud_${name}` },
})
const masterLinkMissing = { code: 'masterLinkMissing', modelName: 'Purchase', expectedMasterModelName: 'ItemModel' }

// BelowLost names no master, so it gets two findings: its own link is missing, and the one
// inherited from Lost leads nowhere. Unknown gets none although its master is gone, because
// without a model in the catalog nothing is expected of it.
test.each([
  ['Fitting', []],
  ['Unlinked', [masterLinkMissing]],
  ['Lost', [{ code: 'masterResourceNotFound', ...aboutResource('Lost') }]],
  ['BelowLost', [masterLinkMissing, { code: 'inheritedMasterResourceNotFound', ...aboutResource('BelowLost') }]],
  ['OtherService', [{ code: 'masterServiceMismatch', masterServiceName: 'quest', serviceName: 'shop' }]],
  [
    'OtherModel',
    [
      {
        code: 'masterModelMismatch',
        modelName: 'Purchase',
        expectedMasterModelName: 'ItemModel',
        masterModelName: 'OfferModel',
      },
    ],
  ],
  ['Free', [{ code: 'unexpectedMasterLink', modelName: 'QuestModel' }]],
  ['Unknown', []],
])('the link of the user data %s', (name, findings) => {
  expect(collectMasterLinkFindings(pkg, userData(name), catalog)).toEqual(findings)
})

test('user data without a master can name each one that fits, the inherited one first', () => {
  // Quests is of another service, while Shop and Offers are of other models, which leaves two
  // masters in the order of their ids.
  expect(candidateUserDataMasterLinkIds(pkg, userData('Unlinked'), catalog)).toEqual(['md_Goods', 'md_Items'])
  // Fitting above it names md_Items, which moves to the front and is not repeated.
  expect(candidateUserDataMasterLinkIds(pkg, userData('BelowFitting'), catalog)).toEqual(['md_Items', 'md_Goods'])
  expect(candidateUserDataMasterLinkIds(pkg, userData('Fitting'), catalog)).toEqual([])
})

test('a linked master fixes the keys that both models share', () => {
  const fixedKeysOf = (name: string) => {
    const { linkedMasterResourceId, location } = userData(name)
    return resolveFixedKeysFromMount({ linkedMasterResourceId, pkg, catalog, location })
  }
  const fixed = fixedKeysOf('Fitting')
  // The value main comes from the namespace above Items, sword from Items itself. Without a
  // success the left side is false and the match fails.
  expect(fixed?.kind === 'success' && [...fixed.value]).toMatchObject([
    ['name', { value: 'main' }],
    ['itemName', { value: 'sword' }],
  ])
  expect(fixedKeysOf('Lost')).toMatchObject({ kind: 'failure', error: { code: 'masterResourceNotFound' } })
  // The unknown model is noticed before the missing master, so there is no failure here.
  expect(fixedKeysOf('Unknown')).toBeUndefined()
})
