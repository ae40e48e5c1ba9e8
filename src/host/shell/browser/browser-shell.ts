/*
 * Implements the desktop shell on one browser process that is driven over DevTools. Starting
 * launches the browser and resolves a promise for which the opening of windows waits, so that a
 * window may be asked for earlier. Each window is requested under an address of its own; when the
 * browser attaches a page with that address, its session becomes the key by which later events
 * find the window. Detached sessions and the end of the browser take windows out again, and the
 * last one to go is reported.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { MenuItem } from '#core/contract/host-events.ts'
import type {
  DesktopShell,
  NativeDialogs,
  ShellEnvironment,
  ShellOptions,
  ShellWindow,
} from '#host/shell/desktop-shell.ts'
import { createNativeDialogs } from '#host/shell/dialogs/native-dialogs.ts'
import { runAsAdministrator } from '#host/shell/dialogs/osascript.ts'
import { claimFirstInstance } from '#host/shell/system/first-instance.ts'
import { openExternal } from '#host/shell/system/open-external.ts'
import { runProgram } from '#host/shell/system/run-program.ts'
import { type BrowserProcess, describeEnd, startBrowser } from './browser-process.ts'
import { type BrowserWindow, createBrowserWindow, originOf } from './browser-window.ts'
import type { DevtoolsEvents } from './devtools-protocol.ts'
import { describeNoBrowser, findBrowser } from './find-browser.ts'
import { placeWindow } from './place-window.ts'

type BrowserShellSettings = {
  readonly environment: ShellEnvironment
  /** Tests answer the dialogs themselves. */
  readonly dialogs?: NativeDialogs
  /** Links out of the window lead nowhere, but for these, which open in the system's browser. */
  readonly externalAddresses?: readonly string[]
  /** For tests, which look into the pages through a debugging port. */
  readonly browserArguments?: readonly string[]
  readonly log?: (line: string) => void
}

type AttachedPage = DevtoolsEvents['Target.attachedToTarget']

type Running = { readonly browser: BrowserProcess; readonly options: ShellOptions }

type OpenedWindow = { readonly window: BrowserWindow; readonly targetId: string; readonly sessionId: string }

/** The desktop shell over an installed Chrome, Edge or Chromium. */
export function createBrowserShell(settings: BrowserShellSettings): DesktopShell {
  const { environment, externalAddresses = [], browserArguments = [], log = console.error } = settings
  const started = Promise.withResolvers<Running>()

  /** By DevTools session. */
  const windows = new Map<string, BrowserWindow>()
  /** Windows that the browser was asked for, by the address that marks them. */
  const expected = new Map<string, (page: AttachedPage) => void>()
  // Windows still on their way. They count when the last window is looked for: closing the only
  // visible one while another opens is not reported as the last.
  const openings = new Set<Promise<ShellWindow>>()
  let menu: readonly MenuItem[] | null = null
  // Set before the start is awaited, so that quitting also reaches a browser that is still
  // starting.
  let starting: Promise<BrowserProcess> | null = null
  let releaseClaim = () => {}
  /** No run has had a window yet. */
  let isFirstEver = false
  let quitting: Promise<boolean> | null = null

  // A window that is no longer in the map counts as closed: its signal is aborted from the
  // beginning.
  const closedSignal = (window: ShellWindow): AbortSignal =>
    [...windows.values()].find(({ id }) => id === window.id)?.closed ?? AbortSignal.abort()

  function followLink(url: string): void {
    if (!externalAddresses.includes(url)) return
    openExternal(url, environment.platform).catch((error) => log(`[Window] ${url} could not be opened: ${error}`))
  }

  function announceIfLast({ options }: Running, lost?: string): void {
    if (windows.size === 0 && openings.size === 0) options.onLastWindowClosed(lost)
  }

  // Does its work once for a session: when a detachment and the end of the browser both name a
  // window, the second call finds nothing. The window leaves the map before the last one is looked
  // for, or it would count itself.
  function forget(sessionId: string, running: Running, lost?: string): void {
    const window = windows.get(sessionId)
    if (window === undefined) return
    windows.delete(sessionId)
    window.markClosed()
    running.options.onWindowClosed(window)
    announceIfLast(running, lost)
  }

  function attach(page: AttachedPage, { connection }: BrowserProcess): void {
    const { sessionId, targetInfo } = page
    const awaited = expected.get(targetInfo.url)
    if (awaited !== undefined) {
      awaited(page)
    } else if (targetInfo.type === 'page' && !targetInfo.url.startsWith('devtools://')) {
      // A plain browser window or a tab that a link or a key has opened.
      connection.call('Target.closeTarget', { targetId: targetInfo.targetId }).catch(() => {})
    } else {
      // New targets are held until a debugger lets them go. What is neither an awaited window nor
      // closed above, such as a worker, would otherwise never run.
      connection.call('Runtime.runIfWaitingForDebugger', {}, sessionId).catch(() => {})
    }
  }

  async function open(path: string): Promise<ShellWindow> {
    const { browser, options } = await started.promise
    const { connection } = browser
    const id = crypto.randomUUID()
    // The browser remembers size and place of windows by their first address, but only where that has no dot.
    const address = `data:varn,#${id}`

    // Taken before the new window enters the map, so that it holds only the sessions of windows
    // that were there already.
    const others = [...windows.keys()]
    const { window, targetId, sessionId } = await new Promise<OpenedWindow>((resolve, reject) => {
      expected.set(address, ({ sessionId, targetInfo: { targetId } }) => {
        const window = createBrowserWindow({
          id,
          targetId,
          sessionId,
          connection,
          options,
          onDocument: (shown) => {
            if (menu !== null) shown.send('applicationMenu', { items: menu })
          },
          onForeignLink: followLink,
          log,
        })
        // Done while the attachment is still being handled, so that events of this session that
        // follow find their window.
        windows.set(sessionId, window)
        resolve({ window, targetId, sessionId })
      })
      browser.openAppWindow(address).catch(reject)
      browser.ended.then((end) => reject(new Error(`The browser ended while it opened a window: ${describeEnd(end)}`)))
    }).finally(() => expected.delete(address))
    try {
      await window.open(path)
    } catch (error) {
      // Else the window would stay on the screen although its opening has failed.
      connection.call('Target.closeTarget', { targetId }).catch(() => {})
      throw error
    }
    // A window that is closed meanwhile needs no place.
    await placeWindow({ connection, sessionId, others, isFirstEver }).catch(() => {})
    isFirstEver = false
    return window
  }

  async function quit(): Promise<boolean> {
    // All windows are asked at once. One refusal keeps the browser and the claim, but windows that
    // agreed are closed by then.
    const answers = await Promise.all([...windows.values()].map((window) => window.requestClose()))
    if (answers.includes(false)) return false
    // First, so that a start right after the last window has closed opens one of its own.
    releaseClaim()
    // A browser that failed to start leaves nothing to end.
    await starting?.then(
      (browser) => browser.end(),
      () => {},
    )
    return true
  }

  return {
    environment,

    dialogs:
      settings.dialogs ??
      createNativeDialogs({ platform: environment.platform, run: runProgram, closed: closedSignal }),

    async start(options) {
      const found = await findBrowser()
      if (found.kind === 'failure') throw new Error(describeNoBrowser(found.error))
      const profileFolder = join(environment.appDataFolder, 'browser')
      // Has to be looked up before the start, which creates the folder.
      isFirstEver = !existsSync(profileFolder)
      starting = startBrowser({ program: found.value, profileFolder, extraArguments: browserArguments })
      const browser = await starting
      const running = { browser, options }
      // Listens before waiting openings are let go below; otherwise the page of the first window
      // could attach unnoticed.
      browser.connection.listen((event) => {
        if (event.method === 'Target.attachedToTarget') attach(event.params, browser)
        else if (event.method === 'Target.detachedFromTarget') forget(event.params.sessionId, running)
        else if (event.sessionId !== undefined) windows.get(event.sessionId)?.handle(event)
      })
      // "Paste" in the menu that the page draws reads the clipboard without a question.
      const permission = {
        permission: { name: 'clipboard-read' },
        setting: 'granted',
        origin: originOf(options),
      } as const
      browser.connection.call('Browser.setPermission', permission).catch(() => {})
      browser.ended.then(({ cause }) => {
        // Goes through a copy of the keys, as each step deletes one. With three windows, the third
        // step finds the map empty and passes on the cause, provided that no window is just
        // opening.
        for (const sessionId of [...windows.keys()]) forget(sessionId, running, cause)
      })
      started.resolve(running)
    },

    openWindow({ path = '/' } = {}) {
      const opening = open(path)
      openings.add(opening)
      opening.then(
        () => openings.delete(opening),
        async () => {
          // Removed first, or the failed opening would count as a window on its way. If no other
          // is left, the failure is reported like the closing of the last window.
          openings.delete(opening)
          announceIfLast(await started.promise)
        },
      )
      return opening
    },

    windows: () => [...windows.values()],

    openExternal: (url) => openExternal(url, environment.platform),

    setApplicationMenu(template) {
      // Kept for later documents too: each new one is sent the menu when it appears.
      menu = template
      for (const window of windows.values()) window.send('applicationMenu', { items: template })
    },

    async claimFirstInstance(args, onLaunch) {
      const { platform, appDataFolder, tempFolder } = environment
      const claim = await claimFirstInstance({ platform, appDataFolder, tempFolder, log }, args, async (launchArgs) => {
        onLaunch(launchArgs)
        // Comes after the launch callback, so that windows it asks for at once are waited for as
        // well, whether they open or fail.
        await Promise.allSettled(openings)
      })
      if (claim.kind === 'first') releaseClaim = claim.release
      return claim.kind
    },

    runAsAdministrator: (shellCommand) => runAsAdministrator(shellCommand, runProgram),

    quit() {
      // Calls during a running quit share its answer, so that no window is asked twice. Afterwards
      // it is cleared: when a user has refused, the next call asks again.
      quitting ??= quit().finally(() => {
        quitting = null
      })
      return quitting
    },
  }
}
