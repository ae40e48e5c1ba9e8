/**
 * The pages of the window: literal segments, and segments after a colon that stand for any one value. The router
 * gives each route its page, and the host accepts requests from these paths alone.
 */
export const APP_ROUTES = {
  welcome: '/',
} as const

export type AppRoute = keyof typeof APP_ROUTES

/** The page without a project. */
export const WELCOME_ROUTE = APP_ROUTES.welcome

export const APP_ROUTE_PATTERNS: readonly string[] = [...new Set(Object.values(APP_ROUTES))]

export const isAppRoutePath = (path: string): boolean => ROUTE_MATCHERS.some((matcher) => matcher.test(path))

/** Matches whole paths in any letter case, with or without a slash at the end. */
export function routePatternToRegExp(pattern: string): RegExp {
  if (pattern === '/') return /^\/$/
  const segments = pattern.slice(1).split('/')
  return new RegExp(`^/${segments.map(segmentSource).join('/')}/?$`, 'i')
}

const segmentSource = (segment: string): string =>
  segment.startsWith(':') ? '[^/]+' : segment.replace(/[\\^$.*+?()[\]{}|]/g, String.raw`\$&`)

const ROUTE_MATCHERS = APP_ROUTE_PATTERNS.map(routePatternToRegExp)
