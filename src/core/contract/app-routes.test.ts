import { expect, test } from 'vitest'
import { DomainTypeId, MasterDataResourceId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import {
  AppRoutes,
  decodePackageIdFromRoute,
  isAppRoutePath,
  linkTo,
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

const guilds = PackageId.trusted('guilds')
const guildKind = DomainTypeId.trusted('dt_GuildKind')

test.each([
  [AppRoutes.domainTypeUrl(guilds, guildKind), '/packages/guilds/types/dt_GuildKind'],
  [
    AppRoutes.domainTypeUrl(guilds, guildKind, PropertyId.trusted('prop_name')),
    '/packages/guilds/types/dt_GuildKind?property=prop_name',
  ],
  [
    AppRoutes.masterResourceUrl(guilds, MasterDataResourceId.trusted('md_1'), { path: 'roles[0].name' }),
    '/packages/guilds/master/md_1?path=roles%5B0%5D.name',
  ],
  [
    AppRoutes.masterDataViewUrl(guilds, guildKind, { row: 'クラン', element: ['prop_roles:0', 'prop_rights:2'] }),
    '/master-data/guilds/dt_GuildKind?row=%E3%82%AF%E3%83%A9%E3%83%B3&element=prop_roles%3A0&element=prop_rights%3A2',
  ],
  [AppRoutes.deployUrl(guilds), '/deploy/guilds'],
])('%s', (url, expected) => {
  expect(url).toBe(expected)
  expect(packageSegmentOf(url.replace(/[?].*/, ''))).toBe('guilds')
})

test('only the address of a page that exists is a link', () => {
  expect(linkTo('/packages?sort=name#guilds')).toBe('/packages?sort=name#guilds')
  expect(linkTo('/no-page')).toBeUndefined()
})

test.each(['%', 'a%2Fb', '..', '%20'])('the segment %s names no package', (segment) => {
  expect(decodePackageIdFromRoute(segment)).toBeUndefined()
})
