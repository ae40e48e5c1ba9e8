import { CREDENTIAL_FIELDS } from '#core/catalog/values/credential-fields.ts'
import { textWithoutSecrets } from '#core/catalog/values/without-secrets.ts'
import { shownValue } from '#core/messages/shown-value.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'

/** Code of an error and what it carries, for errors that no message words. */
export function unlocalizedErrorParts(error: ApplicationError): { code: string; carried: readonly string[] } {
  if (error.kind === 'validationError') {
    return { code: error.code, carried: carriedLines({ ...error.context, ...error.cause }, error.code) }
  }
  return { code: error.kind, carried: carriedLines(error, error.kind) }
}

export function unlocalizedApplicationErrorText(error: ApplicationError): string {
  if ('message' in error) return error.message
  const { code, carried } = unlocalizedErrorParts(error)
  return carried.length === 0 ? code : `${code} (${carried.join(', ')})`
}

/** One line for each field; the one that repeats the code says nothing more. */
export const carriedLines = (fields: Readonly<Record<string, unknown>> = {}, code: string): readonly string[] =>
  Object.entries(fields)
    .filter(([, value]) => value !== undefined && value !== code)
    .map(([name, value]) => `${name}: ${carriedText(name, value)}`)

const carriedText = (name: string, value: unknown): string =>
  typeof value === 'string' && !CREDENTIAL_FIELDS.has(name) ? textWithoutSecrets(value) : shownValue(value, [name])
