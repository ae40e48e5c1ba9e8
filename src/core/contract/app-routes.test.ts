import { expect, test } from 'vitest'
import { PackageId } from '#core/values/names/identifiers.ts'
import {
  AppRoutes,
  decodePackageIdFromRoute,
  isAppRoutePath,
  packageSegmentOf,
  routePatternToRegExp,
} from './app-routes.ts'

test.each([
  ['/', '/', true],
  ['/', '//', false],
  ['/', '/packages', false],
  ['/packages/:packageId', '/packages/items', true],
  ['/packages/:packageId', '/Packages/items/', true],
  ['/packages/:packageId', '/packages/', false],
  ['/packages/:packageId', '/packages/items/types', false],
  ['/packages/:packageId', '/more/packages/items', false],
  ['/packages/:packageId/types/:typeId', '/packages/items/types/dt_1', true],
  ['/a.b', '/axb', false],
])('the route %s and the path %s: %s', (pattern, path, matches) => {
  expect(routePatternToRegExp(pattern).test(path)).toBe(matches)
})

test('only the pages of the window are routes', () => {
  const paths = ['/', '/packages', '/assets/main.js', '/index.html', '']
  expect(paths.map(isAppRoutePath)).toEqual([true, true, false, false, false])
})

test.each(['season-pass', '@studio+guilds.core'])('the address of the package %s names it', (id) => {
  const url = AppRoutes.packageUrl(PackageId.trusted(id))
  expect(decodePackageIdFromRoute(packageSegmentOf(`${url}/types`) ?? '')).toBe(id)
})

test.each(['%', 'a%2Fb', '..', '%20'])('the segment %s names no package', (segment) => {
  expect(decodePackageIdFromRoute(segment)).toBeUndefined()
})
