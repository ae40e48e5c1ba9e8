import {
  type ActionTransformId,
  type DomainTypeId,
  type MasterDataResourceId,
  PackageId,
  type PropertyId,
  type UiComponentDefinitionId,
  type UserDataResourceId,
} from '#core/values/names/identifiers.ts'
import { patternOfText } from '#core/values/names/pattern-text.ts'
import { Result } from '#core/values/result.ts'

/**
 * The pages of the window: literal segments, and segments after a colon that stand for any one value. The router
 * gives each route its page, and the host accepts requests from these paths alone.
 */
export const APP_ROUTES = {
  welcome: '/',
  packages: '/packages',
  packageOverview: '/packages/:packageId',
  masterData: '/master-data',
  masterDataRows: '/master-data/:packageId/:domainTypeId',
  domainType: '/packages/:packageId/types/:domainTypeId',
  masterResource: '/packages/:packageId/master/:resourceId',
  userResource: '/packages/:packageId/user/:resourceId',
  actionTransform: '/packages/:packageId/transforms/:transformId',
  uiComponent: '/packages/:packageId/ui-components/:definitionId',
  deploy: '/deploy',
  deployPackage: '/deploy/:packageId',
  codegen: '/codegen',
  codegenPackage: '/codegen/:packageId',
  codegenDomainType: '/codegen/:packageId/types/:domainTypeId',
  relations: '/relations',
  economy: '/economy',
  simpleHome: '/simple',
  simpleCatalog: '/simple/catalog',
  simpleTables: '/simple/tables',
  simpleTable: '/simple/tables/:packageId/:domainTypeId',
  simpleTableStructure: '/simple/tables/:packageId/:domainTypeId/structure',
  simpleTableUsage: '/simple/tables/:packageId/:domainTypeId/usage',
  simplePublish: '/simple/publish',
} as const

export type AppRoute = keyof typeof APP_ROUTES

/** The page without a project. */
export const WELCOME_ROUTE = APP_ROUTES.welcome

/** Where a project opens. */
export const ADVANCED_HOME_ROUTE = APP_ROUTES.packages

/** A field on the page of a resource, transform or UI component, which gets the focus there. */
export type FieldTarget = {
  /** Names the program or item that the field belongs to; absent for the thing itself. */
  readonly scope?: string
  readonly path: string
}

/** What of a type's rows is to be shown and gets the focus. */
export type RowTarget = {
  /** The package that defines the type, where the one whose rows are shown declares nothing of it. */
  readonly owner?: PackageId
  /** The key of the row, or the id of another package's row that is only changed. */
  readonly row?: string
  readonly property?: PropertyId
  /** A value inside lists of the cell, one "list:index" a step. */
  readonly element?: readonly string[]
}

/** Addresses of what a project holds. The members of a target are parameters of the address, under their own names. */
export const AppRoutes = {
  packageUrl: (packageId: PackageId): string => pathOf('packages', packageId),

  /** Where a backend resource is added to the package. */
  newResourceUrl: (packageId: PackageId): string =>
    pathOf('packages', packageId) + queryOf({ [NEW_PARAMETER]: 'resource' }),

  domainTypeUrl: (packageId: PackageId, domainTypeId: DomainTypeId, property?: PropertyId): string =>
    pathOf('packages', packageId, 'types', domainTypeId) + queryOf({ property }),

  masterResourceUrl: (packageId: PackageId, resourceId: MasterDataResourceId, field?: FieldTarget): string =>
    pathOf('packages', packageId, 'master', resourceId) + queryOf({ ...field }),

  userResourceUrl: (packageId: PackageId, resourceId: UserDataResourceId, field?: FieldTarget): string =>
    pathOf('packages', packageId, 'user', resourceId) + queryOf({ ...field }),

  transformUrl: (packageId: PackageId, transformId: ActionTransformId, field?: FieldTarget): string =>
    pathOf('packages', packageId, 'transforms', transformId) + queryOf({ ...field }),

  uiComponentUrl: (packageId: PackageId, definitionId: UiComponentDefinitionId, field?: FieldTarget): string =>
    pathOf('packages', packageId, 'ui-components', definitionId) + queryOf({ ...field }),

  masterDataViewUrl: (packageId: PackageId, domainTypeId: DomainTypeId, target: RowTarget = {}): string =>
    pathOf('master-data', packageId, domainTypeId) + queryOf(target),

  deployUrl: (packageId: PackageId): string => pathOf('deploy', packageId),

  codegenUrl: (packageId: PackageId): string => pathOf('codegen', packageId),

  codegenDomainTypeUrl: (packageId: PackageId, domainTypeId: DomainTypeId): string =>
    pathOf('codegen', packageId, 'types', domainTypeId),

  /** Where the way back from a page leads: to the page of its package or, without one, to all packages. */
  resolvePackageBackUrl: (packageId: PackageId | undefined): string =>
    (packageId && linkTo(AppRoutes.packageUrl(packageId))) ?? ADVANCED_HOME_ROUTE,
}

/** Asks the pages of a package for something new. */
export const NEW_PARAMETER = 'new'

const pathOf = (...segments: readonly string[]): string => `/${segments.map(encodeURIComponent).join('/')}`

function queryOf(parameters: Readonly<Record<string, string | readonly string[] | undefined>>): string {
  const pairs = Object.entries(parameters).flatMap(([name, value = []]) =>
    [value].flat().map((text) => `${name}=${encodeURIComponent(text)}`),
  )
  return pairs.length === 0 ? '' : `?${pairs.join('&')}`
}

/** The address as long as its page exists: what names a thing without a page stands as text. */
export const linkTo = (url: string): string | undefined => (isAppRoutePath(pathOfUrl(url)) ? url : undefined)

const pathOfUrl = (url: string): string => /^[^?#]*/.exec(url)?.[0] ?? ''

/** How the path of a page names its package, not decoded; undefined for a page that belongs to none. */
export const packageSegmentOf = (path: string): string | undefined =>
  /^\/(?:packages|master-data|deploy|codegen|simple\/tables)\/([^/]+)/.exec(path)?.[1]

/** Reads the package segment of an address; undefined when it names no package. */
export function decodePackageIdFromRoute(segment: string): PackageId | undefined {
  try {
    return Result.valueOrUndefined(PackageId.create(decodeURIComponent(segment)))
  } catch {
    return undefined
  }
}

const APP_ROUTE_PATTERNS: readonly string[] = [...new Set(Object.values(APP_ROUTES))]

export const isAppRoutePath = (path: string): boolean => ROUTE_MATCHERS.some((matcher) => matcher.test(path))

/** Matches whole paths in any letter case, with or without a slash at the end. */
export function routePatternToRegExp(pattern: string): RegExp {
  if (pattern === '/') return /^\/$/
  const segments = pattern.slice(1).split('/')
  return new RegExp(`^/${segments.map(segmentSource).join('/')}/?$`, 'i')
}

const segmentSource = (segment: string): string => (segment.startsWith(':') ? '[^/]+' : patternOfText(segment))

const ROUTE_MATCHERS = APP_ROUTE_PATTERNS.map(routePatternToRegExp)
