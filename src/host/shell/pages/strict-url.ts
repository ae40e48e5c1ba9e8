export type StrictUrl = {
  readonly url: URL
  /** Decoded, as it was checked. */
  readonly path: string
}

/**
 * null for text that is no URL, and for a path that the URL parser would change: what is checked later is then what
 * the sender wrote.
 */
export function parseStrictUrl(text: string): StrictUrl | null {
  const url = URL.parse(text)
  if (url === null) return null
  const rawPath = decodePath(rawPathOf(text))
  const path = decodePath(url.pathname)
  if (rawPath === null || rawPath !== path || !isPlainPath(path)) return null
  return { url, path }
}

/** An address of the window's own pages and assets; `base` is the application's origin. */
export function parseAppUrl(text: string, base: string): StrictUrl | null {
  const parsed = parseStrictUrl(text)
  if (parsed === null || hasCredentials(parsed.url)) return null
  return parsed.url.origin === URL.parse(base)?.origin ? parsed : null
}

export const hasCredentials = (url: URL): boolean => url.username !== '' || url.password !== ''

function rawPathOf(text: string): string {
  const authority = text.indexOf('://')
  const start = authority === -1 ? -1 : text.indexOf('/', authority + 3)
  return start === -1 ? '/' : text.slice(start).replace(/[?#].*$/s, '')
}

function decodePath(path: string): string | null {
  try {
    return decodeURIComponent(path)
  } catch {
    return null
  }
}

const isPlainPath = (path: string): boolean =>
  path.startsWith('/') &&
  !path.startsWith('//') &&
  !/[\\\0]/.test(path) &&
  !path.split('/').some((segment) => segment === '.' || segment === '..')
