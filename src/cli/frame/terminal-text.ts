/**
 * Text as a terminal may get it. Control characters, with which another member of a project could clear the screen,
 * write over a line or turn it round, become visible.
 */
export function visibleText(text: string): string {
  return text.replace(/(?!\n|\r\n)[\p{Cc}\u202a-\u202e\u2066-\u2069]/gu, (character) => {
    const code = character.charCodeAt(0).toString(16).padStart(4, '0')
    return `\\u${code}`
  })
}

/** One entry of a list. Its further lines stand deeper, so that none passes for an entry of its own. */
export function entryText(text: string, indent = ''): string {
  return indent + text.replaceAll('\n', `\n${indent}  `)
}
