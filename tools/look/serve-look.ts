import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build, preview } from 'vite'

/** A page that is opened again asks for nothing, and finds its scripts compiled. The port is another one each time. */
const FOREVER = { 'Cache-Control': 'max-age=31536000, immutable' }

const configFile = fileURLToPath(new URL('./vite.config.ts', import.meta.url))

/** Builds the page with the widgets and serves it on a free port, from a folder that no other build touches. */
export async function serveLook(): Promise<{ address: string; close: () => Promise<void> }> {
  const outDir = mkdtempSync(join(tmpdir(), 'varn-look-'))
  const settings = { configFile, logLevel: 'warn', build: { outDir, emptyOutDir: true } } as const
  await build(settings)
  const server = await preview({ ...settings, preview: { host: '127.0.0.1', port: 0, headers: FOREVER } })
  const address = server.httpServer.address()
  if (address === null || typeof address === 'string') throw new Error('The look page has no port')
  return {
    address: `http://127.0.0.1:${address.port}/`,
    async close() {
      await server.close()
      rmSync(outDir, { recursive: true, force: true })
    },
  }
}
