import { isAppRoutePath } from '#core/contract/app-routes.ts'
import type { WindowOrigin } from '#host/shell/desktop-shell.ts'
import { hasCredentials, parseAppUrl, parseStrictUrl, type StrictUrl } from '#host/shell/pages/strict-url.ts'

const MAX_SENDER_URL_LENGTH = 8192
const DEVELOPMENT_PORT = '54321'

/** Only a page of the window itself may ask: its origin and its path must both be ours. */
export function acceptIpcSender(senderUrl: string, origin: WindowOrigin): boolean {
  if (senderUrl.length > MAX_SENDER_URL_LENGTH) return false
  const sender =
    origin.kind === 'appProtocol' ? parseAppUrl(senderUrl, origin.base) : parseDevelopmentUrl(senderUrl, origin.url)
  return sender !== null && isAppRoutePath(sender.path)
}

function parseDevelopmentUrl(text: string, serverUrl: string): StrictUrl | null {
  const sender = parseStrictUrl(text)
  const server = URL.parse(serverUrl)
  if (sender === null || server === null || hasCredentials(sender.url)) return null
  const { protocol, hostname, port } = sender.url
  if (protocol !== 'http:' || hostname !== 'localhost' || port !== DEVELOPMENT_PORT) return null
  return sender.url.origin === server.origin ? sender : null
}
