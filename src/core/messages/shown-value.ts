import { CREDENTIAL_FIELDS } from '#core/catalog/values/credential-fields.ts'
import { formatUnknownDetail } from '#core/values/errors/diagnostic-texts.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'

const HIDDEN = '(hidden)'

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

/** Requests of actions are stored as JSON texts, which may hold further ones. Other texts stay as they are. */
export function textWithoutSecrets(text: string): string {
  if (!/^\s*[[{]/.test(text)) return text
  try {
    return JSON.stringify(JSON.parse(text, withoutSecret))
  } catch {
    return text
  }
}

/** A binding holds its value beside the name of the field. */
function withoutSecret(name: string, member: unknown): unknown {
  if (namesSecret(name)) return HIDDEN
  if (typeof member === 'string') return textWithoutSecrets(member)
  const isSecret = isPlainObject(member) && namesSecret(String(member.parameterName)) && 'value' in member
  return isSecret ? { ...member, value: HIDDEN } : member
}

/** Bindings also name fields inside others, such as "setting.clientSecret". */
const namesSecret = (path: string): boolean => path.split(/[.[\]]/).some((name) => CREDENTIAL_FIELDS.has(name))
