/*
 * Checks two answers about sending: whether the rows of a resource are sent at all, and which
 * packages are kept back by rows whose ids clash. The first is asked per resource in one package,
 * the second per package in a project where several packages build on `game`.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage } from '#fixtures/project-builder.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { deployIdentityScopeOf } from './identity-send-blockers.ts'
import { rowSending } from './row-sending.ts'

/**
 * `Item` and `Offer` have one row each and `Empty` has none. `Lost` repeats `Items` without a
 * parent, and `Misplaced` hangs the offers under `Shop` instead of under `Items`, so each differs
 * from a working resource in one respect.
 */
const GAME: ShortPackage = {
  types: { Item: {}, Offer: {}, Empty: {} },
  rows: { Item: { sword: {} }, Offer: { today: {} } },
  masterData: {
    Shop: { model: 'shop/Namespace' },
    Items: { model: 'shop/ItemModel', parent: 'Shop', mount: 'Item' },
    Offers: { model: 'shop/OfferModel', parent: 'Items', mount: 'Offer' },
    Nothing: { model: 'shop/ItemModel', parent: 'Shop', mount: 'Empty' },
    Lost: { model: 'shop/ItemModel', mount: 'Item' },
    Misplaced: { model: 'shop/OfferModel', parent: 'Shop', mount: 'Offer' },
  },
}

// `Offers` reads another type than its parent `Items`, and its answer is left to the row of that
// parent.
test.each([
  ['Shop', 'notSent'],
  ['Items', 'sent'],
  ['Offers', 'parentRowDecides'],
  ['Nothing', 'notSent'],
  ['Lost', 'notSent'],
  ['Misplaced', 'notSent'],
])('the rows of %s: %s', (name, expected) => {
  const { project, pkg } = requirePackage(buildProject({ game: GAME }), PackageId.trusted('game'))
  const resource = pkg.masterDataResources.get(MasterDataResourceId.trusted(`md_${name}`))
  if (resource === undefined) throw new Error('the fixture has the resource')
  expect(rowSending({ catalog: smallCatalog, pkg, project, resource })).toBe(expected)
})

test('rows without an id of their own keep every package from being sent that sends them, and no other', () => {
  // Mounts the items of `game` from another package, which makes that package send them too.
  const reader = { on: ['game'], masterData: { Items: { model: 'shop/ItemModel', mount: 'game.Item' } } }
  const project = buildProject({
    game: {
      types: { Item: { key: ['code'], properties: { code: 'string' } } },
      rows: { Item: { sword: { code: 'x' }, axe: { code: 'x' }, bow: { code: 'bow' }, old: { code: 'new' } } },
    },
    shop: reader,
    hiding: { on: ['game'], changes: { 'game.Item': { old: 'hidden' } } },
    quests: { on: ['game'] },
  })
  // Built once for the whole project and then asked for each package.
  const scope = deployIdentityScopeOf(project)
  const blockedRowsOf = (name: string) => {
    const { pkg } = requirePackage(project, PackageId.trusted(name))
    // A package that nothing holds back has no blocker, so the result is undefined and not an
    // empty list.
    return scope.shippingBlockerFor(pkg)?.diagnostics.map(({ code, instance }) => [code, instance.displayId])
  }
  // `sword` and `axe` both have the code `x` and so claim one id, which blocks `shop`. The row
  // `old`, whose code is `new`, must not be told there as drifted. `quests` builds on `game` as
  // well but mounts none of its rows, so nothing blocks it.
  expect(blockedRowsOf('shop')).toContainEqual(['instanceIdentity.duplicateId', 'x'])
  expect(blockedRowsOf('shop')).not.toContainEqual(['instanceIdentity.compositeKeyIdDrift', 'old'])
  expect(blockedRowsOf('quests')).toBeUndefined()
})
