import type { DisplayError } from '#core/values/errors/display-error.ts'

/** About as long as the toast of an error stands. */
const REPEAT_AFTER_MS = 12_000

/** An error that keeps coming back is shown once at a time. `reported` remembers when each was shown last. */
export function shouldReport(reported: Map<string, number>, error: DisplayError, now: number): boolean {
  const key = identityOf(error)
  const shownAt = reported.get(key)
  if (shownAt !== undefined && now - shownAt < REPEAT_AFTER_MS) return false
  reported.set(key, now)
  return true
}

/** Without the details: each rejection of the host has a number of its own. */
const identityOf = (error: DisplayError): string =>
  error.kind === 'adapterError' ? `${error.code}: ${error.message}` : JSON.stringify(error)

/** The browser's remark that a layout took more than one round; nothing is wrong. */
export const isIgnorableWindowError = ({ message }: Pick<ErrorEvent, 'message'>): boolean =>
  message.startsWith('ResizeObserver loop')
