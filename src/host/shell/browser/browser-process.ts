import { type ChildProcess, spawn } from 'node:child_process'
import { readlink } from 'node:fs/promises'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as delay } from 'node:timers/promises'
import { preventStoredPasswords } from './browser-preferences.ts'
import { connectDevtools, type DevtoolsConnection } from './devtools-connection.ts'

type BrowserSetup = {
  readonly program: string
  /** Kept between runs: it holds what the window's pages store. */
  readonly profileFolder: string
  readonly extraArguments: readonly string[]
}

export interface BrowserProcess {
  readonly connection: DevtoolsConnection
  /** Resolves once the browser has ended, whoever ended it. */
  readonly ended: Promise<BrowserEnd>
  /** Opens a window without tabs and address bar. */
  openAppWindow(address: string): Promise<void>
  /** Lets the browser write its profile before it ends. */
  end(): Promise<void>
}

type BrowserEnd = {
  readonly code: number | null
  /** Such as "signal SIGKILL". */
  readonly cause: string
  readonly lastWords: string
}

export const describeEnd = ({ cause, lastWords }: BrowserEnd): string => lastWords || `it ended with ${cause}`

/** How long a browser of the run before may take to leave the profile. */
const PROFILE_WAIT_MS = 10_000
const END_LIMIT_MS = 10_000
/** The browser gave up while another one was just letting go of the profile. */
const PROFILE_IN_USE = 21

/** The browser lives on without windows and ends by itself when the pipe closes, so it never outlives the host. */
export async function startBrowser(setup: BrowserSetup): Promise<BrowserProcess> {
  const givenUp = Date.now() + PROFILE_WAIT_MS
  for (;;) {
    await preventStoredPasswords(setup.profileFolder)
    const child = spawn(
      setup.program,
      [...commonArguments(setup), '--remote-debugging-pipe', '--no-startup-window', ...setup.extraArguments],
      {
        stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
        // Ctrl+C in the terminal goes to all processes of its group, and would end the browser without a question.
        detached: process.platform !== 'win32',
      },
    )
    const outcome = await connect(child, setup.profileFolder)
    if (outcome.kind === 'running') return runningBrowser(setup, child, outcome.connection, outcome.ended)
    // With code 0 another browser had the profile: normally the one of the last run, which is still ending.
    const isTaken = outcome.end.code === 0 || outcome.end.code === PROFILE_IN_USE
    if (!isTaken || Date.now() > givenUp) {
      const reason = isTaken
        ? `its profile folder ${setup.profileFolder} is in use by another browser`
        : describeEnd(outcome.end)
      throw new Error(`The browser ${setup.program} did not start: ${reason}`)
    }
    await delay(100)
  }
}

type Start =
  { kind: 'running'; connection: DevtoolsConnection; ended: Promise<BrowserEnd> } | { kind: 'ended'; end: BrowserEnd }

async function connect(child: ChildProcess, profileFolder: string): Promise<Start> {
  const { promise: ended, resolve: end } = Promise.withResolvers<BrowserEnd>()
  const lastLines = keepLastLines(child.stderr)
  child.on('error', ({ message }) => end({ code: null, cause: message, lastWords: message }))
  child.on('exit', (code, signal) => {
    end({ code, cause: signal === null ? `code ${code}` : `signal ${signal}`, lastWords: lastLines() })
  })

  const [, , , toBrowser, fromBrowser] = child.stdio
  if (!isWritable(toBrowser) || !isReadable(fromBrowser)) return { kind: 'ended', end: await ended }
  const connection = connectDevtools(toBrowser, fromBrowser)
  const attached = connection
    .call('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true })
    .then(
      () => true,
      () => false,
    )
  // With the profile in its hands the browser takes commands and window requests, and acts on them once it is ready.
  if (!(await Promise.race([attached, holdsProfile(child, profileFolder, attached)]))) {
    return { kind: 'ended', end: await ended }
  }
  return { kind: 'running', connection, ended }
}

/** Where browsers mark their profile by a link to "<machine>-<process id>"; elsewhere the first answer has to do. */
async function holdsProfile(child: ChildProcess, profileFolder: string, answered: Promise<boolean>): Promise<boolean> {
  let waiting = true
  answered.finally(() => {
    waiting = false
  })
  while (waiting) {
    const owner = await readlink(join(profileFolder, 'SingletonLock')).catch(() => '')
    if (owner.endsWith(`-${child.pid}`)) return true
    await delay(5)
  }
  return answered
}

const isWritable = (stream: Readable | Writable | null | undefined): stream is Writable =>
  stream != null && 'write' in stream
const isReadable = (stream: Readable | Writable | null | undefined): stream is Readable =>
  stream != null && 'read' in stream

function keepLastLines(stream: Readable | null): () => string {
  let text = ''
  stream?.setEncoding('utf8').on('data', (chunk: string) => {
    text = (text + chunk).slice(-2000)
  })
  return () => text.trim().split('\n').slice(-3).join('\n')
}

function runningBrowser(
  setup: BrowserSetup,
  child: ChildProcess,
  connection: DevtoolsConnection,
  ended: Promise<BrowserEnd>,
): BrowserProcess {
  return {
    connection,
    ended,
    openAppWindow: (address) =>
      new Promise((resolve, reject) => {
        // A second start on the same profile hands the address to the running browser and ends.
        const messenger = spawn(setup.program, [...commonArguments(setup), `--app=${address}`], { stdio: 'ignore' })
        messenger.on('error', reject)
        // With nobody to take the address it would stay as a browser of its own.
        ended.then(() => messenger.kill())
        messenger.on('exit', (code) => {
          if (code === 0) resolve()
          else reject(new Error(`The browser opened no window: its program ended with code ${code}`))
        })
      }),
    async end() {
      const patience = setTimeout(() => child.kill('SIGKILL'), END_LIMIT_MS)
      await connection.call('Browser.close', {}).catch(() => {})
      await ended
      clearTimeout(patience)
    },
  }
}

function commonArguments({ profileFolder }: BrowserSetup): readonly string[] {
  return [
    `--user-data-dir=${profileFolder}`,
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    // Offers that make sense for web pages only: to translate the window, to restore the last one after a crash.
    '--disable-features=Translate',
    '--hide-crash-restore-bubble',
    // A minimised window would watch its deployments once a minute.
    '--disable-background-timer-throttling',
    // The profile keeps no passwords: nobody is to be asked for the one of the keyring, or of the keychain.
    '--password-store=basic',
    '--use-mock-keychain',
    // The menu that the page draws closes its window.
    '--blink-settings=allowScriptsToCloseWindows=true',
    // Chromium refuses its sandbox to root, which is the user in most containers.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ]
}
