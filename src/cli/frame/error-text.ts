import { formatUnknownDetail } from '#core/values/diagnostic-texts.ts'

/** What a caught value says of itself. */
export function errorText(error: unknown): string {
  if (error instanceof Error) return error.message
  return typeof error === 'string' ? error : formatUnknownDetail(error)
}

/** Code of an error that the operating system or Node.js gave. */
export function errorCode(error: unknown): string | undefined {
  return error instanceof Error && 'code' in error && typeof error.code === 'string' ? error.code : undefined
}
