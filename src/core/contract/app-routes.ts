import { PackageId } from '#core/values/names/identifiers.ts'
import { patternOfText } from '#core/values/names/pattern-text.ts'
import { Result } from '#core/values/result.ts'

/**
 * The pages of the window: literal segments, and segments after a colon that stand for any one value. The router
 * gives each route its page, and the host accepts requests from these paths alone.
 */
export const APP_ROUTES = {
  welcome: '/',
  packages: '/packages',
} as const

export type AppRoute = keyof typeof APP_ROUTES

/** The page without a project. */
export const WELCOME_ROUTE = APP_ROUTES.welcome

/** Where a project opens. */
export const ADVANCED_HOME_ROUTE = APP_ROUTES.packages

/** Addresses of what a project holds. */
export const AppRoutes = {
  packageUrl: (packageId: PackageId): string => `${APP_ROUTES.packages}/${encodeURIComponent(packageId)}`,
}

/** How a path below the packages names its package, not decoded; undefined for any other path. */
export const packageSegmentOf = (path: string): string | undefined => /^\/packages\/([^/]+)/.exec(path)?.[1]

/** Reads the package segment of an address; undefined when it names no package. */
export function decodePackageIdFromRoute(segment: string): PackageId | undefined {
  try {
    return Result.valueOrUndefined(PackageId.create(decodeURIComponent(segment)))
  } catch {
    return undefined
  }
}

export const APP_ROUTE_PATTERNS: readonly string[] = [...new Set(Object.values(APP_ROUTES))]

export const isAppRoutePath = (path: string): boolean => ROUTE_MATCHERS.some((matcher) => matcher.test(path))

/** Matches whole paths in any letter case, with or without a slash at the end. */
export function routePatternToRegExp(pattern: string): RegExp {
  if (pattern === '/') return /^\/$/
  const segments = pattern.slice(1).split('/')
  return new RegExp(`^/${segments.map(segmentSource).join('/')}/?$`, 'i')
}

const segmentSource = (segment: string): string => (segment.startsWith(':') ? '[^/]+' : patternOfText(segment))

const ROUTE_MATCHERS = APP_ROUTE_PATTERNS.map(routePatternToRegExp)
