import { isPlainObject } from '#core/values/json/json-kind.ts'
import { CREDENTIAL_FIELDS } from './credential-fields.ts'

/** Stands in place of a secret. */
export const HIDDEN = '(hidden)'

/** `secrets` stand longest first, so that none is left in part. */
export const redactText = (text: string, secrets: readonly string[]): string =>
  secrets.reduce((shown, secret) => shown.replaceAll(secret, HIDDEN), text)

/** Texts that read the same in a URL and in JSON. */
const NEEDS_NO_ENCODED_FORMS = /^[A-Za-z0-9\-_.!~*()]+$/

/** Secrets in every form in which an answer may repeat them, longest first. */
export function writtenForms(secrets: readonly string[]): readonly string[] {
  const forms = secrets.flatMap((secret) => (NEEDS_NO_ENCODED_FORMS.test(secret) ? secret : encodedForms(secret)))
  return [...new Set(forms)].sort((a, b) => b.length - a.length)
}

/** Some programs write URLs in small letters, and escape in JSON what could end a script in a page. */
function encodedForms(secret: string): readonly string[] {
  const inUrl = encodeURIComponent(secret.toWellFormed())
  const inJson = JSON.stringify(secret).slice(1, -1)
  return [
    secret,
    inUrl,
    inUrl.replace(/%../g, (code) => code.toLowerCase()),
    inJson,
    inJson.replaceAll('/', '\\/'),
    inJson.replace(/[<>&=']/g, (character) => `\\u00${character.charCodeAt(0).toString(16)}`),
  ]
}

/** Bindings also name fields inside others, such as "setting.clientSecret". */
export const namesSecret = (path: string): boolean => path.split(/[.[\]]/).some((name) => CREDENTIAL_FIELDS.has(name))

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
