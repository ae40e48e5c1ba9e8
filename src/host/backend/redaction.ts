import { writtenForms } from '#core/catalog/values/without-secrets.ts'
import { credentialsIn } from '#core/deploy/template/template-credentials.ts'

/** Scheme of every `Authorization` header that goes to the backend. */
export const AUTHORIZATION_SCHEME = 'Bearer '

const SECRET_REQUEST_FIELDS = [
  'password',
  'otp',
  'passcode',
  'accountToken',
  'verifyToken',
  'issuePasswordToken',
  'uploadToken',
  'pageToken',
]

/** Shorter values occur in ordinary words; hiding them would garble messages and hide nothing. */
const MIN_HIDDEN_LENGTH = 4

/** How an absent token travels in a query. */
const NEVER_HIDDEN = new Set(['null'])

type Fields = Readonly<Record<string, unknown>>

/** Secrets of one request in every form in which an answer may repeat them, longest first. */
export function collectRedactions(headers: Fields, query: Fields = {}, body: Fields = {}): readonly string[] {
  const authorization = headers.Authorization
  const token =
    typeof authorization === 'string' && authorization.startsWith(AUTHORIZATION_SCHEME)
      ? authorization.slice(AUTHORIZATION_SCHEME.length)
      : undefined
  const fields = [query, body].flatMap((record) => SECRET_REQUEST_FIELDS.map((name) => record[name]))
  const inTemplate = typeof body.template === 'string' ? credentialsIn(body.template) : []
  const secrets = [token, ...fields, ...inTemplate]
    .filter((value) => typeof value === 'string')
    .filter((value) => value.length >= MIN_HIDDEN_LENGTH && !NEVER_HIDDEN.has(value))
  return writtenForms(secrets)
}
