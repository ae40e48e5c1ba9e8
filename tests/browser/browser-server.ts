import { chromium } from 'playwright-core'
import type { TestProject } from 'vitest/node'
import { ensureBuilt } from '../../tools/build/setup.mjs'
import { installedBrowser } from './find-browser.ts'

declare module 'vitest' {
  interface ProvidedContext {
    /** Address of the browser that `newContext` opens pages in. */
    sharedBrowser: string
  }
}

/** Builds the window as it ships, and starts the one browser that all pages of the tests share. */
export default async function startSharedBrowser({ provide }: TestProject): Promise<() => Promise<void>> {
  ensureBuilt()
  if (installedBrowser === null) return async () => {}
  const server = await chromium.launchServer({ executablePath: installedBrowser })
  provide('sharedBrowser', server.wsEndpoint())
  return () => server.close()
}
