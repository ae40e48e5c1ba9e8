/**
 * Text that came from elsewhere, as people may see it. Control characters, with which another member of a project could
 * clear a terminal, write over a line or turn it round, become visible.
 */
export function visibleText(text: string): string {
  return text.replace(/(?!\n|\r\n)[\p{Cc}\u202a-\u202e\u2066-\u2069]/gu, (character) => {
    const code = character.charCodeAt(0).toString(16).padStart(4, '0')
    return `\\u${code}`
  })
}

const MAX_SHOWN_LENGTH = 1000

/** The same for a page, where nobody reads on for ever. */
export function shownForeignText(text: string): string {
  const shown = visibleText(text.slice(0, MAX_SHOWN_LENGTH).toWellFormed())
  return text.length > MAX_SHOWN_LENGTH ? `${shown}…` : shown
}
