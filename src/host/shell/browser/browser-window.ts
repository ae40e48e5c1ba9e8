import { promisify } from 'node:util'
import { constants, gzip, type ZlibOptions } from 'node:zlib'
import type { HostEvents } from '#core/contract/host-events.ts'
import type { HostEventMessage, HostMessage } from '#core/contract/window-messages.ts'
import { brandText } from '#core/values/names/branded-text.ts'
import type { DocumentId, JsonValue, ServedFile, ShellOptions, ShellWindow } from '#host/shell/desktop-shell.ts'
import type { DevtoolsConnection } from './devtools-connection.ts'
import type { DevtoolsEvent, DevtoolsEvents } from './devtools-protocol.ts'
import { DELIVER_FUNCTION, pageScript, RAW_BINDING } from './page-script.ts'

export interface BrowserWindow extends ShellWindow {
  /** Sets the page up while it still waits, and shows the path. Resolves with its first document. */
  open(path: string): Promise<void>
  handle(event: DevtoolsEvent): void
  /** False when the user kept the window open. */
  requestClose(): Promise<boolean>
  /** Aborted when the window goes away. */
  readonly closed: AbortSignal
  markClosed(): void
}

type WindowSurroundings = {
  readonly id: string
  readonly targetId: string
  readonly sessionId: string
  readonly connection: DevtoolsConnection
  readonly options: ShellOptions
  onDocument(window: ShellWindow): void
  /** A link that leads out of the window. */
  onForeignLink(url: string): void
  log(line: string): void
}

/** In characters. The browser compiles arguments as a script, so that the page has longer texts sooner by a fetch. */
const LONGEST_ARGUMENT = 50_000

const pack = promisify<string, ZlibOptions, Buffer>(gzip)

export function createBrowserWindow(surroundings: WindowSurroundings): BrowserWindow {
  const { id, targetId, sessionId, connection, options, log } = surroundings
  const origin = originOf(options)
  const closing = new AbortController()
  const firstDocument = Promise.withResolvers<void>()

  /** By execution context; the browser names a sender by its context. */
  const documents = new Map<number, DocumentId>()
  let current: DocumentId | null = null
  let address = ''
  /** What has come of a message whose end is still on its way. */
  let pieces: { document: DocumentId | null; text: string } = { document: null, text: '' }

  /** Long messages to the present document, packed, by the address from which it fetches them. */
  const waitingTexts = new Map<string, Promise<Buffer>>()

  /** True from the announcement of a navigation until the page has agreed or refused to be left. */
  let navigating = false
  let closeRequest: string | null = null
  let discarding = false
  let closeAnswer: ((closed: boolean) => void) | null = null

  const tell: DevtoolsConnection['call'] = (method, params) => connection.call(method, params, sessionId)
  /** For commands whose failure only means that the page or the window has gone meanwhile. */
  const tellIfThere: (...command: Parameters<typeof tell>) => void = (method, params) => {
    tell(method, params).catch(() => {})
  }

  function deliver(document: DocumentId, message: string): void {
    if (document !== current) return
    tellIfThere('Runtime.callFunctionOn', {
      functionDeclaration: DELIVER_FUNCTION,
      arguments: [{ value: message.length > LONGEST_ARGUMENT ? pathOf(message) : message }],
      uniqueContextId: document,
      silent: true,
    })
  }

  function pathOf(message: string): string {
    const path = `/message/${crypto.randomUUID()}`
    waitingTexts.set(origin + path, pack(message, { level: constants.Z_BEST_SPEED }))
    return path
  }

  function forgetDocument(): void {
    current = null
    waitingTexts.clear()
  }

  const window: BrowserWindow = {
    id,
    origin: options.origin,
    closed: closing.signal,
    currentDocument: () => current,
    isDestroyed: () => closing.signal.aborted,
    send<E extends keyof HostEvents>(event: E, payload: HostEvents[E]) {
      const message: HostEventMessage<E> = { kind: 'event', event, payload }
      if (current !== null) deliver(current, JSON.stringify(message))
    },
    focus: () => tellIfThere('Page.bringToFront', {}),
    answerClose(requestId, decision) {
      if (closeRequest === null || closeRequest !== requestId) return false
      closeRequest = null
      if (decision === 'cancel') {
        closeAnswer?.(false)
        return true
      }
      discarding = true
      tellIfThere('Page.close', {})
      return true
    },
    async open(path) {
      // Part of this is done by the page's process, which the navigation may replace: it must have answered before.
      await Promise.all([
        tell('Page.enable', {}),
        tell('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
        tell('Runtime.enable', {}),
        // Else the browser reads the page's scripts once more when they make their first error, which React does at
        // once. Where it does not know the command, the window only opens later.
        tell('Runtime.setMaxCallStackSizeToCapture', { size: 0 }).catch(() => {}),
        tell('Runtime.addBinding', { name: RAW_BINDING }),
        tell('Page.addScriptToEvaluateOnNewDocument', { source: pageScript(origin) }),
      ])
      // The load that opened the window began before requests were caught; this one takes its place.
      const navigation = tell('Page.navigate', { url: new URL(path, origin).href })
      tellIfThere('Runtime.runIfWaitingForDebugger', {})
      const { errorText } = await navigation
      if (errorText !== undefined) throw new Error(`The window could not load ${origin}${path}: ${errorText}`)
      await firstDocument.promise
    },
    handle,
    requestClose() {
      return new Promise((resolve) => {
        closeAnswer?.(false)
        closeAnswer = resolve
        tellIfThere('Page.close', {})
      })
    },
    markClosed() {
      forgetDocument()
      closeRequest = null
      closing.abort()
      closeAnswer?.(true)
      firstDocument.reject(new Error('The window was closed while it opened'))
    },
  }
  // Nobody waits for it when the navigation has failed already.
  firstDocument.promise.catch(() => {})
  return window

  function handle(event: DevtoolsEvent): void {
    switch (event.method) {
      case 'Runtime.executionContextCreated': {
        const { context } = event.params
        const { isDefault, frameId } = context.auxData
        if (!isDefault || frameId !== targetId || context.origin !== origin) return
        current = brandText<DocumentId>(context.uniqueId)
        documents.set(context.id, current)
        surroundings.onDocument(window)
        firstDocument.resolve()
        return
      }
      case 'Runtime.executionContextDestroyed': {
        const { executionContextId } = event.params
        if (documents.get(executionContextId) === current) forgetDocument()
        documents.delete(executionContextId)
        return
      }
      case 'Runtime.executionContextsCleared':
      case 'Inspector.targetCrashed':
        documents.clear()
        forgetDocument()
        return
      case 'Runtime.bindingCalled': {
        const document = documents.get(event.params.executionContextId)
        if (document !== undefined) receive(document, event.params.payload)
        return
      }
      case 'Page.frameNavigated':
        if (event.params.frame.id !== targetId) return
        address = event.params.frame.url
        navigating = false
        return
      case 'Page.navigatedWithinDocument':
        if (event.params.frameId === targetId) address = event.params.url
        return
      case 'Page.frameRequestedNavigation':
        if (event.params.frameId === targetId && event.params.disposition === 'currentTab') navigating = true
        return
      case 'Page.frameStartedNavigating':
        if (event.params.frameId === targetId) navigating = true
        return
      case 'Page.frameClearedScheduledNavigation':
      case 'Page.frameStoppedLoading':
        if (event.params.frameId === targetId) navigating = false
        return
      case 'Page.javascriptDialogOpening':
        if (event.params.type === 'beforeunload') decideLeaving()
        return
      case 'Page.windowOpen':
        surroundings.onForeignLink(event.params.url)
        return
      case 'Fetch.requestPaused':
        serve(event.params)
        return
    }
  }

  /** The page has unsaved work. The browser's own question is on the screen until it is answered here. */
  function decideLeaving(): void {
    tellIfThere('Page.handleJavaScriptDialog', { accept: discarding })
    if (discarding) return
    if (navigating) {
      navigating = false
      return
    }
    closeRequest = crypto.randomUUID()
    window.send('appCloseRequested', { requestId: closeRequest })
    // Its user may be elsewhere: in another window, or in the terminal.
    window.focus()
  }

  function receive(document: DocumentId, piece: string): void {
    const text = (pieces.document === document ? pieces.text : '') + piece.slice(1)
    const isWhole = piece.startsWith('.')
    pieces = { document, text: isWhole ? '' : text }
    if (isWhole) answer(document, text)
  }

  async function answer(document: DocumentId, text: string): Promise<void> {
    const message = readMessage(text)
    if (message === null) {
      log(`[Window] A message of the page is no request: ${text.slice(0, 100)}`)
      return
    }
    const { request, channel, payload } = message
    const outcome = await options.onRequest({
      window,
      document,
      senderUrl: address,
      channel,
      payload,
      payloadBytes: payload === undefined ? 0 : Buffer.byteLength(text),
    })
    const reply: HostMessage =
      'reply' in outcome
        ? { kind: 'reply', request, reply: outcome.reply }
        : { kind: 'rejection', request, rejection: outcome.rejection }
    deliver(document, JSON.stringify(reply))
  }

  async function serve({
    requestId,
    request,
    resourceType,
    frameId,
  }: DevtoolsEvents['Fetch.requestPaused']): Promise<void> {
    if (URL.parse(request.url)?.origin !== origin) {
      // A page that is left for another one stays as it is; a blocked page would take its place.
      const leaving = resourceType === 'Document' && frameId === targetId
      tellIfThere('Fetch.failRequest', { requestId, errorReason: leaving ? 'Aborted' : 'BlockedByClient' })
      if (leaving) surroundings.onForeignLink(request.url)
      return
    }
    const text = waitingTexts.get(request.url)
    if (text !== undefined) {
      waitingTexts.delete(request.url)
      fulfill(requestId, { status: 200, headers: { 'cache-control': 'no-store' }, body: await text })
      return
    }
    if (options.origin.kind === 'developmentServer') {
      tellIfThere('Fetch.continueRequest', { requestId })
      return
    }
    fulfill(requestId, await options.serve(request))
  }

  function fulfill(requestId: string, { status, headers, body }: ServedFile): void {
    tellIfThere('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
      body: Buffer.from(body.buffer, body.byteOffset, body.byteLength).toString('base64'),
    })
  }
}

/** Of the window's own pages, as the browser writes it. */
export const originOf = ({ origin }: ShellOptions): string =>
  new URL(origin.kind === 'appProtocol' ? origin.base : origin.url).origin

type PageRequest = { request: number; channel: string; payload: JsonValue | undefined }

function readMessage(text: string): PageRequest | null {
  let message: { request?: JsonValue; channel?: JsonValue; payload?: JsonValue } | null
  try {
    message = JSON.parse(text)
  } catch {
    return null
  }
  const { request, channel, payload } = message ?? {}
  return typeof request === 'number' && typeof channel === 'string' ? { request, channel, payload } : null
}
