/** The tree that the parser makes of a template. */
import type nunjucks from 'nunjucks'
import { errorText } from '#core/values/errors/error-text.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { AuthoredTemplateError, type TemplatePosition } from './template-error.ts'

export type TemplateParser = (typeof nunjucks)['parser']

export type TemplateNode = { readonly typename: string; readonly [member: string]: unknown }

/** Fetched only for projects whose packages have code templates. */
export async function loadTemplateParser(): Promise<TemplateParser> {
  const { default: engine } = await import('nunjucks')
  return engine.parser
}

const isNode = (value: unknown): value is TemplateNode =>
  typeof value === 'object' && value !== null && 'typename' in value && typeof value.typename === 'string'

const OPTIONS = { lstripBlocks: true, trimBlocks: true }

export function parseTemplate(source: string, parser: TemplateParser): TemplateNode {
  const root = parsed(source, parser)
  return isNode(root) && root.typename === 'Root'
    ? root
    : invariantViolation('Invariant violation: the template parser returned no root node')
}

function parsed(source: string, parser: TemplateParser): unknown {
  try {
    return parser.parse(source, [], OPTIONS)
  } catch (error) {
    if (isStackExhausted(error)) throw error
    throw new AuthoredTemplateError(errorText(error), isRecord(error) ? positionIn(error) : undefined)
  }
}

/** The engine says it in these words alone. */
export const isStackExhausted = (error: unknown): boolean =>
  error instanceof RangeError && error.message.includes('call stack')

const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null

const positionIn = ({ lineno, colno }: Readonly<Record<string, unknown>>): TemplatePosition | undefined =>
  typeof lineno === 'number' && typeof colno === 'number' ? { line: lineno, column: colno } : undefined

/** The parser counts the lines of nodes from 0, and those of its errors from 1. */
export function positionOf(node: TemplateNode): TemplatePosition | undefined {
  const found = positionIn(node)
  return found && { line: found.line + 1, column: found.column + 1 }
}

export const unsupported = (node: TemplateNode): never => {
  throw new AuthoredTemplateError(`"${node.typename}" is not available in code templates`, positionOf(node))
}

/** A part that the template may leave out. */
export function partOf(node: TemplateNode, member: string): TemplateNode | undefined {
  const part = node[member]
  return isNode(part) ? part : undefined
}

export const requirePart = (node: TemplateNode, member: string): TemplateNode =>
  partOf(node, member) ?? unsupported(node)

export function partsOf(node: TemplateNode, member = 'children'): readonly TemplateNode[] {
  const parts = node[member]
  return Array.isArray(parts) ? parts.filter(isNode) : []
}

/** The name of a variable or filter; dotted ones and calls are none. */
export function plainName(node: TemplateNode): string {
  const { value } = node
  return node.typename === 'Symbol' && typeof value === 'string' ? value : unsupported(node)
}
