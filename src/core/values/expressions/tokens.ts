import { Result } from '#core/values/result.ts'

const PUNCTUATION = ['+', '-', '*', '/', '(', ')', ','] as const
type Punctuation = (typeof PUNCTUATION)[number]

export type ExpressionTokenKind = 'STRING' | 'REFERENCE' | 'NUMBER' | 'IDENTIFIER' | Punctuation | 'INVALID' | 'EOF'

/** Offsets count UTF-16 code units; `end` is exclusive. */
export type ExpressionToken = {
  readonly kind: ExpressionTokenKind
  /** The text between the quotes with its escapes resolved, the name after the dollar sign, or the matched text. */
  readonly value: string
  readonly pos: number
  readonly end: number
}

/** What stood where the grammar accepts something else. */
export type UnexpectedInput =
  | { readonly kind: 'token'; readonly token: string }
  | { readonly kind: 'endOfInput' }
  | { readonly kind: 'identifier'; readonly identifier: string }
  | { readonly kind: 'character'; readonly character: string }

export type ExpressionSyntaxError = {
  readonly code: 'EXPR_SYNTAX_ERROR'
  readonly position: number
  readonly unexpected: UnexpectedInput
}

export type ExpressionLexicalError =
  { readonly code: 'EXPR_UNCLOSED_STRING'; readonly position: number } | ExpressionSyntaxError

const WHITESPACE = /\s*/y
const STRING_LITERAL = /"([^"\\]*(?:\\.[^"\\]*)*)"/sy
/** A parameter path without list positions: names joined by full stops, at the end also a key name in braces. */
const REFERENCE = /\$([A-Za-z_]\w*(?:\.[A-Za-z_]\w*)*(?:\.\{\w+\})?)(\.?)/y
const REFERENCE_DEBRIS = /[\w.{}]*/y
const WORDS = [
  ['NUMBER', /\d+(?:\.\d+)?/y],
  ['IDENTIFIER', /[A-Za-z_]\w*/y],
] as const

const ESCAPED: ReadonlyMap<string, string> = new Map([
  ['n', '\n'],
  ['r', '\r'],
  ['t', '\t'],
])

/** One token at an offset that holds no white space, or what is wrong there and where scanning resumes. */
function lexAt(
  text: string,
  offset: number,
): Result<ExpressionToken, { readonly error: ExpressionLexicalError; readonly resumeAt: number }> {
  const first = text.charAt(offset)
  if (first === '"') {
    const literal = matchAt(STRING_LITERAL, text, offset)
    if (literal === undefined) {
      return Result.failure({ error: { code: 'EXPR_UNCLOSED_STRING', position: offset }, resumeAt: text.length })
    }
    const value = (literal[1] ?? '').replace(/\\(.)/gs, (_, character: string) => ESCAPED.get(character) ?? character)
    return Result.success({ kind: 'STRING', value, pos: offset, end: offset + literal[0].length })
  }
  if (first === '$') return lexReference(text, offset)
  for (const [kind, pattern] of WORDS) {
    const value = matchAt(pattern, text, offset)?.[0]
    if (value !== undefined) return Result.success({ kind, value, pos: offset, end: offset + value.length })
  }
  const punctuation = PUNCTUATION.find((character) => character === first)
  if (punctuation !== undefined) {
    return Result.success({ kind: punctuation, value: punctuation, pos: offset, end: offset + 1 })
  }
  return Result.failure({
    error: unexpectedCharacter(text, offset),
    resumeAt: offset + characterAt(text, offset).length,
  })
}

/** All tokens, the last of them "EOF", and the first error met. */
export function scanExpressionTokens(text: string): {
  readonly tokens: readonly ExpressionToken[]
  readonly error?: ExpressionLexicalError
} {
  const tokens: ExpressionToken[] = []
  let error: ExpressionLexicalError | undefined
  let offset = skipWhitespace(text, 0)
  while (offset < text.length) {
    const lexed = lexAt(text, offset)
    if (lexed.kind === 'success') {
      tokens.push(lexed.value)
      offset = skipWhitespace(text, lexed.value.end)
      continue
    }
    const { error: found, resumeAt } = lexed.error
    error ??= found
    if (found.code !== 'EXPR_UNCLOSED_STRING') {
      tokens.push({ kind: 'INVALID', value: text.slice(offset, resumeAt), pos: offset, end: resumeAt })
    }
    offset = skipWhitespace(text, resumeAt)
  }
  tokens.push({ kind: 'EOF', value: '', pos: offset, end: offset })
  return error === undefined ? { tokens } : { tokens, error }
}

function lexReference(text: string, offset: number): ReturnType<typeof lexAt> {
  const match = matchAt(REFERENCE, text, offset)
  const end = offset + (match?.[0].length ?? 1)
  const name = match?.[1]
  if (name !== undefined && match?.[2] === '')
    return Result.success({ kind: 'REFERENCE', value: name, pos: offset, end })
  const debris = matchAt(REFERENCE_DEBRIS, text, offset + 1)?.[0] ?? ''
  return Result.failure({ error: unexpectedCharacter(text, end), resumeAt: offset + 1 + debris.length })
}

function unexpectedCharacter(text: string, position: number): ExpressionSyntaxError {
  const character = characterAt(text, position)
  const unexpected: UnexpectedInput = character === '' ? { kind: 'endOfInput' } : { kind: 'character', character }
  return { code: 'EXPR_SYNTAX_ERROR', position, unexpected }
}

/** The whole character, also outside the basic plane. */
function characterAt(text: string, offset: number): string {
  const codePoint = text.codePointAt(offset)
  return codePoint === undefined ? '' : String.fromCodePoint(codePoint)
}

function skipWhitespace(text: string, offset: number): number {
  return offset + (matchAt(WHITESPACE, text, offset)?.[0].length ?? 0)
}

function matchAt(pattern: RegExp, text: string, offset: number): RegExpExecArray | undefined {
  pattern.lastIndex = offset
  return pattern.exec(text) ?? undefined
}
