import { fileURLToPath } from 'node:url'
import { build, preview } from 'vite'

const configFile = fileURLToPath(new URL('./vite.config.ts', import.meta.url))

/** Builds the page with the widgets and serves it on a free port. */
export async function serveLook(): Promise<{ address: string; close: () => Promise<void> }> {
  await build({ configFile, logLevel: 'warn' })
  const server = await preview({ configFile, logLevel: 'warn', preview: { host: '127.0.0.1', port: 0 } })
  const address = server.httpServer.address()
  if (address === null || typeof address === 'string') throw new Error('The look page has no port')
  return { address: `http://127.0.0.1:${address.port}/`, close: () => server.close() }
}
