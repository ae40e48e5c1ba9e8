import type { TextKey } from '#core/messages/text-key.ts'

/** A finding that accompanies a result without deciding it. */
export type Diagnostic = {
  readonly code: string
  readonly severity: 'error' | 'warning' | 'info'
  readonly message: string
  readonly messageKey?: TextKey
  readonly metadata?: Readonly<Record<string, string>>
}
