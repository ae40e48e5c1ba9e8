import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { patternOfText } from '#core/values/names/pattern-text.ts'
import type { ZuqFormat } from '#core/values/names/zuq-format.ts'

/** Why a text is no resource name of a format. */
export type ZuqRefValueIssue =
  { readonly reason: 'prefixMissing' } | { readonly reason: 'formatMismatch'; readonly expectedZuqFormat: string }

const PREFIX = 'zuq:'

/** The keys that people fill, in the order of the format. */
export const editableZuqKeyNames = ({ userKeys }: ZuqFormat): string[] => userKeys.map(({ name }) => name)

/** The key values that a field's default resource name holds; none when it does not follow the format. */
export function defaultZuqKeyValues(format: ZuqFormat, defaultValue: unknown): ReadonlyMap<string, string> {
  const values = typeof defaultValue === 'string' ? patternOf(format).exec(defaultValue)?.slice(1) : undefined
  return new Map(values?.flatMap((value, index) => pairOf(format.userKeys[index]?.name, value)))
}

/** The resource name with every key filled; the backend fills its own variables, which stay as they are. */
export const buildZuqFromKeys = ({ parts }: ZuqFormat, values: ReadonlyMap<string, string>): string =>
  parts.map((part) => (part.kind === 'text' ? part.text : (values.get(part.key.name) ?? `{${part.key.name}}`))).join('')

export function classifyZuqRefValue(format: ZuqFormat, text: string): ZuqRefValueIssue | undefined {
  if (!text.startsWith(PREFIX)) return { reason: 'prefixMissing' }
  return patternOf(format).test(text) ? undefined : { reason: 'formatMismatch', expectedZuqFormat: format.format }
}

/** Nothing when the value can fill a key. */
export function classifyZuqKeyValue(value: unknown): 'notText' | 'blank' | undefined {
  if (typeof value !== 'string') return 'notText'
  return value.trim() === '' ? 'blank' : undefined
}

/** Colons part the keys of a resource name, so that one inside a key would make it the name of another resource. */
export const holdsZuqSeparator = (text: string): boolean => text.includes(':')

const patterns = new WeakMap<ZuqFormat, RegExp>()

/** Captures the keys that people fill. */
const patternOf = (format: ZuqFormat): RegExp =>
  cachedCompute(patterns, format, () => {
    const pattern = format.parts.map((part) => {
      if (part.kind === 'text') return patternOfText(part.text)
      return part.key.isSystemVariable ? '[^:]+' : '([^:]+)'
    })
    return new RegExp(`^${pattern.join('')}$`)
  })

const pairOf = (name: string | undefined, value: string): [string, string][] =>
  name === undefined ? [] : [[name, value]]
