import { quoteForShell } from '#core/values/names/shell-quoting.ts'

/** A text as a person types it at a terminal to mean one word. */
export function shellWord(text: string, platform: NodeJS.Platform = process.platform): string {
  // PowerShell reads "@" and "," itself, and only Windows has paths with backslashes.
  if (platform === 'win32') return /^[\w+=:./\\-]+$/.test(text) ? text : `"${text.replaceAll('"', '""')}"`
  return quoteForShell(text)
}

/** An option with its value, to be pasted. A value that looks like an option needs the other form. */
export const optionText = (name: string, value: string): string =>
  `--${name}${value.startsWith('--') ? '=' : ' '}${shellWord(value)}`
