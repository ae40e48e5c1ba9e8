type StringToken = { readonly kind: 'STRING'; readonly value: string }
/** The digits as written. */
type NumberToken = { readonly kind: 'NUMBER'; readonly value: string }

/** A "PROPERTY" is a property's name, written in braces. */
export type ConditionToken =
  StringToken | NumberToken | { readonly kind: 'PROPERTY' | 'WORD' | 'SYMBOL'; readonly value: string }

/** A token with the position behind it. */
type Scanned<T> = { readonly token: T; readonly end: number }

const ESCAPES: Readonly<Record<string, string>> = { n: '\n', t: '\t', r: '\r', '\\': '\\', '"': '"', "'": "'" }

/** Reads a text in double or single quotes; `lenient` lets an unknown escape stand for its letter. */
export function tryParseString(text: string, position: number, lenient: boolean): Scanned<StringToken> | undefined {
  const quote = text[position]
  if (quote !== '"' && quote !== "'") return undefined
  let value = ''
  for (let index = position + 1; index < text.length; index += 1) {
    const character = text.charAt(index)
    if (character === quote) return { token: { kind: 'STRING', value }, end: index + 1 }
    if (character !== '\\') {
      value += character
      continue
    }
    index += 1
    const escaped = text.charAt(index)
    const meaning = Object.hasOwn(ESCAPES, escaped) ? ESCAPES[escaped] : lenient ? escaped : undefined
    if (meaning === undefined) return undefined
    value += meaning
  }
  return undefined
}

/** Reads digits with an optional minus sign and fraction; there is no plus sign and no exponent. */
export const tryParseNumber = (text: string, position: number): Scanned<NumberToken> | undefined =>
  scanPattern('NUMBER', /(-?[0-9]+(?:\.[0-9]+)?)/y, text, position)

/** All tokens of a text; nothing when a part of it is none. */
export function scanConditionTokens(text: string): ConditionToken[] | undefined {
  const tokens: ConditionToken[] = []
  let position = skipSpace(text, 0)
  while (position < text.length) {
    const scanned =
      tryParseString(text, position, false) ??
      tryParseNumber(text, position) ??
      scanPattern('PROPERTY', /\{([^{}]+)\}/y, text, position) ??
      scanPattern('WORD', /([A-Za-z]+)/y, text, position) ??
      scanPattern('SYMBOL', /([=!<>]=|[<>()[\],])/y, text, position)
    if (scanned === undefined) return undefined
    tokens.push(scanned.token)
    position = skipSpace(text, scanned.end)
  }
  return tokens
}

function skipSpace(text: string, position: number): number {
  const space = /\s*/y
  space.lastIndex = position
  space.exec(text)
  return space.lastIndex
}

function scanPattern<K extends ConditionToken['kind']>(
  kind: K,
  pattern: RegExp,
  text: string,
  position: number,
): Scanned<{ readonly kind: K; readonly value: string }> | undefined {
  pattern.lastIndex = position
  const value = pattern.exec(text)?.[1]
  return value === undefined ? undefined : { token: { kind, value }, end: pattern.lastIndex }
}
