import { formatUnknownDetail } from './diagnostic-texts.ts'

/** What a caught value says of itself. */
export function errorText(thrown: unknown): string {
  if (thrown instanceof Error) return thrown.message || thrown.name
  return typeof thrown === 'string' ? thrown : formatUnknownDetail(thrown)
}
