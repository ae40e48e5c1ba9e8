/*
 * Splits a format into texts and keys from left to right and stops at the first issue. A round of
 * the loop takes the text up to the next opening brace, then the key up to its closing brace. One
 * map of keys both finds duplicates and keeps the order for `keys` and `userKeys`.
 */
import { Result } from '#core/values/result.ts'
import { ZUQ_SYSTEM_VARIABLES } from './catalog-names.ts'

type ZuqKey = {
  readonly name: string
  /** The backend fills the key itself. */
  readonly isSystemVariable: boolean
}

type ZuqFormatPart = { readonly kind: 'text'; readonly text: string } | { readonly kind: 'key'; readonly key: ZuqKey }

/** Form of the backend's resource names, such as `zuq:kvx:{region}:{ownerId}:script:{namespaceName}`. */
export type ZuqFormat = {
  readonly format: string
  /**
   * In the order of the format, without empty texts: `{a}{b}` has two parts.
   */
  readonly parts: readonly ZuqFormatPart[]
  readonly keys: readonly ZuqKey[]
  /** The keys that people fill, in the order of `keys`. */
  readonly userKeys: readonly ZuqKey[]
}

export type ZuqFormatIssue =
  | { readonly kind: 'unmatchedClosingBrace' | 'nestedBraces' | 'unclosedBrace' | 'emptyKeyName' }
  | { readonly kind: 'invalidKeyName' | 'duplicateKey'; readonly keyName: string }

export function parseZuqFormat(format: string): Result<ZuqFormat, ZuqFormatIssue> {
  const parts: ZuqFormatPart[] = []
  const keys = new Map<string, ZuqKey>()
  let position = 0
  while (position < format.length) {
    const opening = format.indexOf('{', position)
    const text = format.slice(position, opening === -1 ? undefined : opening)
    // Keys are cut out together with their closing brace, so one left in the text has no partner:
    // in `{a}}` the second round starts at 3 and reads `}`.
    if (text.includes('}')) return Result.failure({ kind: 'unmatchedClosingBrace' })
    if (text !== '') parts.push({ kind: 'text', text })
    if (opening === -1) break

    // Comes before the search for the closing brace, so `{{a` is reported as nested, not as
    // unclosed.
    if (format[opening + 1] === '{') return Result.failure({ kind: 'nestedBraces' })
    const closing = format.indexOf('}', opening)
    if (closing === -1) return Result.failure({ kind: 'unclosedBrace' })
    const name = format.slice(opening + 1, closing)
    // In `{a{b}}` the name ends at the first closing brace and reads `a{b`.
    if (name.includes('{')) return Result.failure({ kind: 'nestedBraces' })
    if (name === '') return Result.failure({ kind: 'emptyKeyName' })
    if (/[:\s]/u.test(name)) return Result.failure({ kind: 'invalidKeyName', keyName: name })
    if (keys.has(name)) return Result.failure({ kind: 'duplicateKey', keyName: name })

    const key = { name, isSystemVariable: ZUQ_SYSTEM_VARIABLES.has(name) }
    keys.set(name, key)
    parts.push({ kind: 'key', key })
    position = closing + 1
  }
  const all = [...keys.values()]
  return Result.success({ format, parts, keys: all, userKeys: all.filter((key) => !key.isSystemVariable) })
}
