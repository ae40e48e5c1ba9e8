import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { installedBrowser } from '../../tests/browser/find-browser.ts'
import { root } from '../build/setup.mjs'
import type { Bench } from './ratio.ts'

const folder = mkdtempSync(join(tmpdir(), 'varn-bench-'))
process.on('exit', () => rmSync(folder, { recursive: true, force: true }))

/** The browser with a port through which the bench sees what is on the screen. */
const browser = join(folder, 'browser')
writeFileSync(browser, `#!/bin/sh\nexec '${installedBrowser}' --remote-debugging-port=0 "$@"\n`)
chmodSync(browser, 0o755)

let running: ChildProcess | undefined

/** Both profiles are kept between the rounds, as a user's is. */
export const windowStart: Bench = {
  name: 'from the start of the program to the start page',
  floorName: 'the same browser opening an empty page',
  bar: 3,
  rounds: 9,
  async floor() {
    const profile = join(folder, 'empty/browser')
    const flags = [
      '--no-first-run',
      '--no-default-browser-check',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ]
    running = spawn(browser, [`--user-data-dir=${profile}`, ...flags, '--app=data:text/html,'], { stdio: 'ignore' })
    await shows(profile, 'document.readyState === "complete"')
  },
  async measured() {
    running = spawn(process.execPath, [join(root, 'dist/program/main.js')], {
      stdio: 'ignore',
      env: { ...process.env, CHROME_PATH: browser, VARN_DATA_HOME: join(folder, 'varn') },
    })
    await shows(join(folder, 'varn/browser'), 'document.querySelector("[data-testid=welcome-page]") !== null')
  },
  async afterEach() {
    running?.kill()
    if (running?.exitCode === null && running.signalCode === null) await once(running, 'exit')
    // A killed program's browser takes a moment to leave its profile.
    await delay(500)
    for (const profile of ['empty', 'varn']) rmSync(portFile(join(folder, profile, 'browser')), { force: true })
  },
}

const portFile = (profile: string): string => join(profile, 'DevToolsActivePort')

/** Resolves once the condition holds in the browser's page. */
async function shows(profile: string, condition: string): Promise<void> {
  while (!(await holds(profile, condition))) await delay(2)
}

async function holds(profile: string, condition: string): Promise<boolean> {
  try {
    const [port] = readFileSync(portFile(profile), 'utf8').split('\n')
    const targets: { type: string; webSocketDebuggerUrl: string }[] = await (
      await fetch(`http://127.0.0.1:${port}/json/list`)
    ).json()
    const page = targets.find(({ type }) => type === 'page')
    return page !== undefined && (await evaluate(page.webSocketDebuggerUrl, condition))
  } catch {
    return false
  }
}

/** False when the page is replaced meanwhile. */
async function evaluate(address: string, condition: string): Promise<boolean> {
  const socket = new WebSocket(address)
  await once(socket, 'open')
  const expression = `new Promise((resolve) => {
    const look = () => (${condition} ? resolve(true) : setTimeout(look, 2))
    look()
  })`
  const params = { expression, awaitPromise: true }
  socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }))
  const [{ data }] = await once(socket, 'message')
  socket.close()
  return JSON.parse(data).result?.result?.value === true
}
