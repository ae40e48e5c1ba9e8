import { expect, test } from 'vitest'
import { isAppRoutePath, routePatternToRegExp } from './app-routes.ts'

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
  expect(['/', '/assets/main.js', '/index.html', ''].map(isAppRoutePath)).toEqual([true, false, false, false])
})
