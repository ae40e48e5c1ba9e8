import { assertNever } from '#core/values/invariant.ts'
import type { ZuqFormatIssue } from '#core/values/names/zuq-format.ts'

/** English, also in the window: these texts stand inside findings about catalog data. */
export function describeZuqFormatIssue(issue: ZuqFormatIssue): string {
  switch (issue.kind) {
    case 'unmatchedClosingBrace':
      return 'Unmatched closing brace'
    case 'nestedBraces':
      return 'Invalid nested braces'
    case 'unclosedBrace':
      return 'Unclosed brace'
    case 'emptyKeyName':
      return 'Empty key name'
    case 'invalidKeyName':
      return `Key name \`${issue.keyName}\` contains a colon, a brace or whitespace`
    case 'duplicateKey':
      return `Duplicate key: \`${issue.keyName}\``
    default:
      return assertNever(issue)
  }
}

const JOINED_MESSAGES = 5

/** What is wrong, in one text that people can read to its end: a damaged package has a fault in each of its files. */
export function joinMessages(messages: readonly string[]): string {
  const more = messages.length - JOINED_MESSAGES
  const told = messages.slice(0, JOINED_MESSAGES).join('; ')
  return more > 0 ? `${told}; and ${more} more` : told
}

/** One line about an unexpected value, for the details of an error. */
export function formatUnknownDetail(value: unknown): string {
  switch (typeof value) {
    case 'undefined':
      return 'undefined'
    case 'number':
      return Object.is(value, -0) ? '-0' : String(value)
    case 'bigint':
    case 'symbol':
      return String(value)
    case 'function':
      return '[function]'
    default:
      return jsonText(value)
  }
}

function jsonText(value: unknown): string {
  try {
    return JSON.stringify(value) ?? 'undefined'
  } catch {
    return '[unserializable]'
  }
}
