import type { HostEvents, MenuItem } from '#core/contract/host-events.ts'
import type { IpcRejection } from '#core/values/errors/ipc-rejection.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { BrandedText } from '#core/values/names/branded-text.ts'

export type JsonValue = StaticValue

/** One loaded page of a window; a reload makes a new one, a router step does not. */
export type DocumentId = BrandedText<'DocumentId'>

export interface DesktopShell {
  /** Starts the browser without a window; rejects, naming the places searched, when none is installed.
   * Command-line runs never call it. */
  start(options: ShellOptions): Promise<void>
  openWindow(options?: { path?: string }): Promise<ShellWindow>
  windows(): readonly ShellWindow[]
  readonly dialogs: NativeDialogs
  /** Hands an https address to the system browser; rejects when that fails. */
  openExternal(url: string): Promise<void>
  /** Each window draws it: those of a browser have none of their own on any platform. */
  setApplicationMenu(template: readonly MenuItem[]): void
  /** 'forwarded' after the running copy has opened a window for these arguments. */
  claimFirstInstance(
    args: readonly string[],
    onLaunch: (args: readonly string[]) => void,
  ): Promise<'first' | 'forwarded'>
  /** macOS only: the AppleScript "do shell script ... with administrator privileges". */
  runAsAdministrator(shellCommand: string): Promise<void>
  /** Asks every window to close; false when one stays open. */
  quit(): Promise<boolean>
  readonly environment: ShellEnvironment
}

export interface ShellOptions {
  origin: WindowOrigin
  /** Answers from memory; not called for a development server. */
  serve(request: { method: string; url: string }): ServedFile | Promise<ServedFile>
  /** Accepts the sender, checks the payload, runs the handler. Never rejects. The reply travels as JSON text. */
  onRequest(request: WindowRequest): Promise<{ reply: unknown } | { rejection: IpcRejection }>
  /** Revokes what the window owned: capabilities, grants, watches, operations, language. */
  onWindowClosed(window: ShellWindow): void
  /** `lost` says how the browser ended where it took the windows along. */
  onLastWindowClosed(lost?: string): void
}

export type ServedFile = { status: number; headers: Record<string, string>; body: Uint8Array }

export type WindowOrigin =
  | { kind: 'appProtocol'; base: 'https://app.varn.invalid' }
  /** http://localhost:54321 only. */
  | { kind: 'developmentServer'; url: string }

export interface WindowRequest {
  window: ShellWindow
  /** The document that sent it, not the one shown now. */
  document: DocumentId
  /** Its address at this moment, raw text. */
  senderUrl: string
  channel: string
  payload: JsonValue | undefined
  payloadBytes: number
}

export interface ShellWindow {
  readonly id: string
  readonly origin: WindowOrigin
  /** New after every load or reload, same after a router step. */
  currentDocument(): DocumentId | null
  isDestroyed(): boolean
  /** Dropped without a document. */
  send<E extends keyof HostEvents>(event: E, payload: HostEvents[E]): void
  focus(): void
  /** True when this window's close request was still pending. */
  answerClose(requestId: string, decision: 'discard' | 'cancel'): boolean
}

export interface NativeDialogs {
  /** Path, or null when cancelled. */
  pickFolder(options: FolderDialog): Promise<string | null>
  /** Index of the button; Escape, closing the box and a vanished window answer `cancelButton`. */
  messageBox(options: MessageBox): Promise<number>
}

export interface FolderDialog {
  window: ShellWindow
  title: string
  message?: string
  canCreate: boolean
  /** Closes the dialog as if the user had cancelled. */
  signal?: AbortSignal
}

export interface MessageBox {
  window: ShellWindow
  /** Closes the box as if the user had cancelled. */
  signal?: AbortSignal
  type: 'info' | 'question' | 'warning' | 'error'
  title?: string
  message: string
  detail?: string
  buttons: readonly string[]
  defaultButton: number
  cancelButton: number
}

export interface ShellEnvironment {
  platform: 'darwin' | 'linux' | 'win32'
  packaged: boolean
  translocated: boolean
  version: string
  /** Window assets, catalogs, grammar modules, feature packages. */
  applicationRoot: string
  appDataFolder: string
  homeFolder: string
  tempFolder: string
  pathVariable: string
  /** Until the window has sent `setAppLanguage`. */
  preferredLanguage: string
  /** Program and arguments that start the command-line tool. */
  commandLine: readonly string[]
}
