import { isAppRoutePath } from '#core/contract/app-routes.ts'
import type { ServedFile } from '#host/shell/desktop-shell.ts'
import { indexRendererAssets } from './asset-index.ts'
import { parseAppUrl } from './strict-url.ts'

/** Origin of the window's own pages; the name never resolves, so nobody else can answer for it. */
export const APP_ORIGIN = { kind: 'appProtocol', base: 'https://app.varn.invalid' } as const

/** Widgets bring style elements of their own, and small pictures are built in as data addresses. */
const CONTENT_SECURITY_POLICY = [
  "default-src 'none'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data:",
  "font-src 'self'",
  "connect-src 'self'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ')

/** Serves the window's files as they are now; what changes on disk later is seen at the next start. */
export function createAppProtocolHandler(
  windowFolder: string,
): (request: { method: string; url: string }) => ServedFile {
  const assets = indexRendererAssets(windowFolder)
  return ({ method, url }) => {
    if (method !== 'GET' && method !== 'HEAD') return refuse(405, 'Method not allowed', { allow: 'GET, HEAD' })
    const address = parseAppUrl(url, APP_ORIGIN.base)
    if (address === null) return refuse(400, 'Invalid app URL')
    const asset =
      assets.get(address.path.slice(1) || 'index.html') ??
      (isAppRoutePath(address.path) ? assets.get('index.html') : undefined)
    if (asset === undefined) return refuse(404, 'Not found')
    return {
      status: 200,
      headers: {
        'content-security-policy': CONTENT_SECURITY_POLICY,
        'content-length': String(asset.bytes.length),
        'content-type': asset.contentType,
        'x-content-type-options': 'nosniff',
      },
      body: method === 'HEAD' ? new Uint8Array() : new Uint8Array(asset.bytes),
    }
  }
}

const refuse = (status: number, text: string, headers: Record<string, string> = {}) => ({
  status,
  headers: { 'content-type': 'text/plain; charset=utf-8', 'x-content-type-options': 'nosniff', ...headers },
  body: new TextEncoder().encode(text),
})
