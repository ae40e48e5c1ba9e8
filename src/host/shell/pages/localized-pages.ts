import { type Language, languageOf } from '#core/messages/language.ts'
import type { DesktopShell } from '#host/shell/desktop-shell.ts'

type LocalizedPage = {
  readonly language: string
  readonly pages: Readonly<Partial<Record<Language, string>>>
  readonly openExternal: DesktopShell['openExternal']
  /** Takes what only the host's developers may read. */
  log?(line: string): void
}

/** Opens the page of a language in the system's browser; false when there is none or no browser took it. */
export async function openLocalizedPage({
  language,
  pages,
  openExternal,
  log = console.error,
}: LocalizedPage): Promise<boolean> {
  const address = pages[languageOf(language)]
  if (address === undefined) return false
  try {
    await openExternal(address)
    return true
  } catch (error) {
    log(`[Pages] ${address} could not be opened: ${error}`)
    return false
  }
}
