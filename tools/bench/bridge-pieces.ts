import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { largeProject } from '#fixtures/large-project.ts'
import { createBrowserShell } from '#host/shell/browser/browser-shell.ts'
import type { ShellOptions } from '#host/shell/desktop-shell.ts'
import { createShellEnvironment } from '#host/shell/system/shell-environment.ts'
import { DEBUGGING_PORT, shownPages } from '../../tests/browser/shown-pages.ts'
import type { Bench } from './ratio.ts'

/** Takes a project as the window does, and knows how long one task has held it up. */
const PAGE = `<!doctype html><meta charset="utf-8"><title>Bridge</title>
<script>
  const replies = new Map()
  let lastRequest = 0
  const ask = (channel, payload) =>
    new Promise((resolve) => {
      lastRequest += 1
      replies.set(lastRequest, resolve)
      varnHost.post(JSON.stringify({ request: lastRequest, channel, payload }))
    })
  varnHost.listen((text) => {
    const { request, reply } = JSON.parse(text)
    replies.get(request)(reply)
    replies.delete(request)
  })
  globalThis.load = async () => {
    globalThis.project = await ask('loadProject')
  }
  globalThis.parse = () => void JSON.parse(text)
  globalThis.stringify = () => {
    const start = performance.now()
    globalThis.text = JSON.stringify(project)
    return performance.now() - start
  }
  globalThis.longestFreezeOfSave = async () => {
    const { port1, port2 } = new MessageChannel()
    let last = performance.now()
    let longest = 0
    port1.onmessage = () => {
      const now = performance.now()
      longest = Math.max(longest, now - last)
      last = now
      port2.postMessage(null)
    }
    port2.postMessage(null)
    await ask('saveProject', project)
    port1.close()
    return longest
  }
</script>`

let opened: Promise<Page> | undefined
let close: (() => Promise<void>) | undefined

export const closeBridgeWindow = async (): Promise<void> => close?.()

/** One window for all rounds; it closes with the bench. */
function openPage(): Promise<Page> {
  opened ??= openWindow()
  return opened
}

async function openWindow(): Promise<Page> {
  const folder = mkdtempSync(join(tmpdir(), 'varn-bridge-bench-'))
  const project = JSON.parse(
    JSON.stringify(toProjectSnapshotDto(largeProject({ packages: 40, types: 400, rows: 30_000 }))),
  )
  const options: ShellOptions = {
    origin: { kind: 'appProtocol', base: 'https://app.varn.invalid' },
    serve: () => ({ status: 200, headers: { 'content-type': 'text/html' }, body: new TextEncoder().encode(PAGE) }),
    onRequest: async ({ channel }) => ({ reply: channel === 'loadProject' ? project : true }),
    onWindowClosed() {},
    onLastWindowClosed() {},
  }
  const environment = createShellEnvironment({
    packaged: false,
    applicationRoot: folder,
    appDataFolder: folder,
    commandLine: [],
  })
  const shell = createBrowserShell({ environment, browserArguments: DEBUGGING_PORT })
  close = async () => {
    await shell.quit()
    rmSync(folder, { recursive: true, force: true })
  }
  await shell.start(options)
  await shell.openWindow({ path: '/' })
  const [page] = (await shownPages(folder)).pages()
  if (page === undefined) throw new Error('No page is shown')
  await page.evaluate('load()')
  await page.evaluate('stringify()')
  return page
}

const inPage = (expression: string) => async () => (await openPage()).evaluate<number | undefined>(expression)

/** Twelve megabytes, as a project of 40 packages and 30,000 rows has them. */
export const bridgePieces: readonly Bench[] = [
  {
    name: 'a large project from the host to the window',
    floorName: 'parsing its text there',
    bar: 7,
    rounds: 7,
    floor: inPage('parse()'),
    measured: inPage('load()'),
  },
  {
    name: 'longest freeze of the window while it hands a large project to the host',
    floorName: 'writing its text',
    bar: 3,
    rounds: 7,
    floor: inPage('stringify()'),
    measured: inPage('longestFreezeOfSave()'),
  },
]
