import type { ShellWindow, WindowRequest } from '#host/shell/desktop-shell.ts'

/** What a handler knows of its request beside the payload. */
export type HandlerContext = {
  /** Owns what the request makes, and is the parent of its dialogs. */
  readonly window: ShellWindow
  /** Throws when the document that asked is gone. Call it after every wait and before every lasting change. */
  assertCurrent(): void
  /** For handlers that must undo something first. */
  isDocumentCurrent(): boolean
  /** The last step of a handler whose lasting effect is in place: a document that leaves now interrupts nothing. */
  commit(): void
}

export class DocumentGoneError extends Error {
  constructor() {
    super('The document that made the request is no longer shown')
  }
}

export function createHandlerContext({ window, document }: Pick<WindowRequest, 'window' | 'document'>): HandlerContext {
  let committed = false
  const isDocumentCurrent = () => !window.isDestroyed() && window.currentDocument() === document
  return {
    window,
    isDocumentCurrent,
    assertCurrent() {
      if (!committed && !isDocumentCurrent()) throw new DocumentGoneError()
    },
    commit() {
      committed = true
    },
  }
}
