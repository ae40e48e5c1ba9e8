import { randomUUID } from 'node:crypto'
import type { DeploySession } from './deploy-session.ts'
import type { AccountOwner } from './window-account.ts'

/** The page that asked for a session. A reload, a crash and another address end it without a word. */
type SessionPage = {
  readonly window: AccountOwner
  isDocumentCurrent(): boolean
}

type OpenSession = {
  readonly page: SessionPage
  readonly session: DeploySession
  isReleased: boolean
}

/** The sessions of all pages. */
export class DeploySessions {
  readonly #sessions = new Map<string, OpenSession>()

  /** With those that still wait for the answer to a template. */
  get size(): number {
    return this.#sessions.size
  }

  add(page: SessionPage, session: DeploySession): string {
    const sessionId = randomUUID()
    this.#sessions.set(sessionId, { page, session, isReleased: false })
    return sessionId
  }

  /** Undefined for that of another window, and after its release. */
  find(window: AccountOwner, sessionId: string): DeploySession | undefined {
    const open = this.#sessions.get(sessionId)
    return open === undefined || open.isReleased || open.page.window !== window ? undefined : open.session
  }

  release(window: AccountOwner, sessionId: string): void {
    const open = this.#sessions.get(sessionId)
    if (open?.page.window === window) this.#end(sessionId, open)
  }

  /** What pages that are gone have left behind; when the window closes, all that it has. */
  releaseLeft(window: AccountOwner): void {
    for (const [sessionId, open] of this.#sessions) {
      if (open.page.window === window && !open.page.isDocumentCurrent()) this.#end(sessionId, open)
    }
  }

  #end(sessionId: string, open: OpenSession): void {
    if (open.isReleased) return
    open.isReleased = true
    void open.session.release().finally(() => this.#sessions.delete(sessionId))
  }
}
