import { HIDDEN, namesSecret, textWithoutSecrets } from '#core/catalog/values/without-secrets.ts'
import { formatUnknownDetail } from '#core/values/errors/diagnostic-texts.ts'

const MAX_SHOWN_CHARACTERS = 80

/** Keeps what people typed from filling a whole list. */
export function shortened(text: string): string {
  const characters = Array.from(text)
  if (characters.length <= MAX_SHOWN_CHARACTERS) return text
  return `${characters.slice(0, MAX_SHOWN_CHARACTERS).join('')}…`
}

/** A value inside a message, without secrets. `path` has the names under which it stands, each also a path itself. */
export function shownValue(value: unknown, path: readonly (string | number)[]): string {
  if (path.some((step) => namesSecret(String(step)))) return HIDDEN
  if (typeof value === 'string') return formatUnknownDetail(textWithoutSecrets(value))
  const text = formatUnknownDetail(value)
  return typeof value === 'object' && value !== null ? textWithoutSecrets(text) : text
}
