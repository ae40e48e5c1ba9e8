import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { ADVANCED_HOME_ROUTE, APP_ROUTES, AppRoutes, type RowTarget } from './app-routes.ts'

export const SIMPLE_HOME_ROUTE = APP_ROUTES.simpleHome
export const SIMPLE_CATALOG_ROUTE = APP_ROUTES.simpleCatalog
export const SIMPLE_TABLES_ROUTE = APP_ROUTES.simpleTables
export const SIMPLE_PUBLISH_ROUTE = APP_ROUTES.simplePublish

/** What a table shows besides its rows. */
export type SimpleTableTab = 'structure' | 'usage'

/** The table of a type in simple mode. */
export function simpleTableUrl(
  packageId: PackageId,
  domainTypeId: DomainTypeId,
  target: RowTarget = {},
  tab?: SimpleTableTab,
): string {
  const { path, rest } = parted(AppRoutes.masterDataViewUrl(packageId, domainTypeId, target))
  return `${path.replace(APP_ROUTES.masterData, SIMPLE_TABLES_ROUTE)}${tab === undefined ? '' : `/${tab}`}${rest}`
}

export const isSimpleModeRoute = (url: string): boolean => /^\/simple(?:[/?#]|$)/.test(url)

/** The address whose page shows the same in simple mode; nothing for what only programmers know. */
export function toSimpleRoute(url: string): string | undefined {
  const { path, rest } = parted(url)
  const [area = '', packageId, kind, id] = path.slice(1).split('/')
  const table = `${SIMPLE_TABLES_ROUTE}/${packageId}/${id}`
  switch (area) {
    case 'packages':
      if (kind === 'types') return `${table}/structure${rest}`
      // What is asked for there is made for programmers.
      return kind === undefined && rest === '' ? SIMPLE_HOME_ROUTE : undefined
    case 'master-data':
      return `${path.replace(APP_ROUTES.masterData, SIMPLE_TABLES_ROUTE)}${rest}`
    case 'codegen':
      return kind === 'types' ? `${table}/usage${rest}` : SIMPLE_PUBLISH_ROUTE
    case 'deploy':
      return SIMPLE_PUBLISH_ROUTE
    case 'relations':
    case 'economy':
      return SIMPLE_HOME_ROUTE
    default:
      return url
  }
}

const OWNER = 'owner='

/** The same the other way round. */
export function toAdvancedRoute(url: string): string {
  const { path, rest } = parted(url)
  const [, simple, page, packageId, typeId, tab] = path.split('/')
  if (simple !== 'simple') return url
  if (page === 'publish') return APP_ROUTES.deploy
  if (page !== 'tables') return ADVANCED_HOME_ROUTE
  if (tab === undefined) return `${path.replace(SIMPLE_TABLES_ROUTE, APP_ROUTES.masterData)}${rest}`
  // Where a package only has rows of the type, another one declares it.
  const query = rest.replace(/^\?/, '').split('&')
  const owner = query.find((part) => part.startsWith(OWNER))
  const kept = query.filter((part) => part !== '' && part !== owner).join('&')
  const declaringId = owner?.slice(OWNER.length) ?? packageId
  return `${tab === 'usage' ? APP_ROUTES.codegen : APP_ROUTES.packages}/${declaringId}/types/${typeId}${kept && `?${kept}`}`
}

/** `rest` begins with the question mark or number sign. */
function parted(url: string): { readonly path: string; readonly rest: string } {
  const [path = ''] = url.split(/[?#]/, 1)
  return { path, rest: url.slice(path.length) }
}
