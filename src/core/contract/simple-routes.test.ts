import { expect, test } from 'vitest'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { isAppRoutePath } from './app-routes.ts'
import { isSimpleModeRoute, simpleTableUrl, toAdvancedRoute, toSimpleRoute } from './simple-routes.ts'

test.each([
  ['/packages', '/simple', '/packages'],
  ['/packages/game', '/simple', '/packages'],
  ['/relations', '/simple', '/packages'],
  ['/economy', '/simple', '/packages'],
  ['/master-data', '/simple/tables', '/master-data'],
  ['/master-data/game/dt_Item?owner=items&row=a', '/simple/tables/game/dt_Item?owner=items&row=a', undefined],
  ['/packages/game/types/dt_Boss?property=p', '/simple/tables/game/dt_Boss/structure?property=p', undefined],
  ['/codegen/game/types/dt_Boss', '/simple/tables/game/dt_Boss/usage', undefined],
  ['/codegen', '/simple/publish', '/deploy'],
  ['/deploy/game', '/simple/publish', '/deploy'],
  ['/', '/', '/'],
])('%s has a counterpart', (advanced, simple, back = advanced) => {
  expect(toSimpleRoute(advanced)).toBe(simple)
  expect(toAdvancedRoute(simple)).toBe(back)
  expect(isAppRoutePath(simple.split('?')[0] ?? '')).toBe(true)
  expect(isSimpleModeRoute(simple)).toBe(simple !== '/')
})

test.each([
  '/packages/game/master/md_1',
  '/packages/game/user/ud_1?path=name',
  '/packages/game/transforms/at_1',
  '/packages/game/ui-components/ui_1',
  '/packages/game?new=resource',
])('%s is for programmers', (address) => expect(toSimpleRoute(address)).toBeUndefined())

test('the structure of a type stands where it is declared', () => {
  const [game, items] = [PackageId.trusted('game'), PackageId.trusted('items')]
  const type = DomainTypeId.trusted('dt_Item')
  const url = simpleTableUrl(game, type, { owner: items, property: PropertyId.trusted('p') }, 'structure')
  expect(url).toBe('/simple/tables/game/dt_Item/structure?owner=items&property=p')
  expect(toAdvancedRoute(url)).toBe('/packages/items/types/dt_Item?property=p')
})
