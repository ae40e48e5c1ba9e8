import { createTranslator, type Translate } from '#core/messages/translator.ts'
import type { ShellWindow } from '#host/shell/desktop-shell.ts'

/** The language in which each window's native dialogs speak. */
type WindowLanguages = {
  setWindowLanguage(window: ShellWindow, language: string): void
  textFor(window: ShellWindow): Translate
  /** For a window that has closed. */
  forgetWindow(window: ShellWindow): void
}

/** `preferredLanguage` holds until the window has told its own. */
export function createWindowLanguages(preferredLanguage: string): WindowLanguages {
  const languages = new Map<string, string>()
  return {
    setWindowLanguage(window, language) {
      if (!window.isDestroyed()) languages.set(window.id, language)
    },
    textFor: (window) => createTranslator(languages.get(window.id) ?? preferredLanguage),
    forgetWindow: (window) => void languages.delete(window.id),
  }
}
