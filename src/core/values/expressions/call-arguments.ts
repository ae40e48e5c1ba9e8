import { invariantViolation } from '#core/values/invariant.ts'
import { writeStringLiteral } from '#core/values/json/string-literal.ts'
import { type InlineElementMountPath, MountPath } from '#core/values/paths/mount-path.ts'
import { AGGREGATION_FUNCTION_NAMES, type AggregationFunctionName, AggregationSelector } from './aggregation.ts'
import { type ExpressionToken, scanExpressionTokens } from './tokens.ts'

export type CallArguments = { readonly typeArgument: string; readonly propertyArgument: string }

/** New arguments of a call; a text is written as the type argument as it stands. */
export type RewrittenCall = { readonly type: AggregationSelector | string; readonly propertyArgument: string }

/** An expression in stored form; its calls name the inline element lists by their position. */
export type ExpressionText = {
  readonly expression: string
  readonly inlineElements: readonly InlineElementMountPath[]
}

export type WrittenAggregationCall = CallArguments & {
  readonly functionName: AggregationFunctionName
  /** Absent when the type argument designates nothing. */
  readonly selector?: AggregationSelector
}

export const ExpressionText = {
  /** The aggregation calls in text order, also of a text that does not parse as a whole. */
  calls: ({ expression, inlineElements }: ExpressionText): readonly WrittenAggregationCall[] =>
    findCalls(expression).map(({ functionName, type, property }) => ({
      functionName,
      typeArgument: type.value,
      propertyArgument: property.value,
      selector: AggregationSelector.ofTypeArgument(type.value, inlineElements),
    })),

  /** Lists that no call names any more are left out. A rewrite that changes nothing gives back the binding. */
  rewriteCalls(binding: ExpressionText, rewrite: (call: CallArguments) => RewrittenCall): ExpressionText {
    const inlineElements = [...binding.inlineElements]
    const expression = AggregateExpressionReferences.rewriteAll(binding.expression, (calls) => {
      const rewritten = calls
        .map((call) => rewrite(call))
        .map(({ type, propertyArgument }) => ({
          typeArgument: typeof type === 'string' ? type : typeArgumentOf(type, inlineElements),
          propertyArgument,
        }))
      return compactInlineAliases(rewritten, inlineElements)
    })
    const isSame =
      expression === binding.expression &&
      inlineElements.length === binding.inlineElements.length &&
      inlineElements.every((mount, index) => mount === binding.inlineElements[index])
    return isSame ? binding : { expression, inlineElements }
  },
}

export const AggregateExpressionReferences = {
  /** Replaces the arguments whose value changed; all other text stays as written, escapes included. */
  rewriteAll(text: string, rewrite: (calls: readonly CallArguments[]) => readonly CallArguments[]): string {
    const calls = findCalls(text)
    const rewritten = rewrite(
      calls.map(({ type, property }) => ({ typeArgument: type.value, propertyArgument: property.value })),
    )
    if (rewritten.length !== calls.length) {
      invariantViolation(`${rewritten.length} rewrites returned for ${calls.length} calls`)
    }
    let result = ''
    let copied = 0
    const replace = (token: ExpressionToken, value: string | undefined) => {
      if (value === undefined || value === token.value) return
      result += text.slice(copied, token.pos) + writeStringLiteral(value)
      copied = token.end
    }
    for (const [index, { type, property }] of calls.entries()) {
      replace(type, rewritten[index]?.typeArgument)
      replace(property, rewritten[index]?.propertyArgument)
    }
    return result + text.slice(copied)
  },
}

/** Drops in place the inline elements that no call names, and renumbers the calls that name a moved one. */
function compactInlineAliases(
  calls: readonly CallArguments[],
  inlineElements: InlineElementMountPath[],
): readonly CallArguments[] {
  const indices = calls.map((call) => AggregationSelector.aliasIndex(call.typeArgument))
  const used = new Set(indices)
  const newIndices = new Map<number, number>()
  const kept = inlineElements.filter((_, index) => {
    if (!used.has(index)) return false
    newIndices.set(index, newIndices.size)
    return true
  })
  inlineElements.splice(0, inlineElements.length, ...kept)
  return calls.map((call, position) => {
    const index = indices[position]
    const newIndex = index === undefined ? undefined : newIndices.get(index)
    if (newIndex === undefined || newIndex === index) return call
    return { ...call, typeArgument: AggregationSelector.alias(newIndex) }
  })
}

type FoundCall = {
  readonly functionName: AggregationFunctionName
  readonly type: ExpressionToken
  readonly property: ExpressionToken
}

function findCalls(text: string): readonly FoundCall[] {
  const { tokens } = scanExpressionTokens(text)
  return tokens.flatMap((name, index) => {
    const functionName = AGGREGATION_FUNCTION_NAMES.find((candidate) => candidate === name.value)
    if (functionName === undefined || name.kind !== 'IDENTIFIER') return []
    const [open, type, comma, property, close] = tokens.slice(index + 1, index + 6)
    if (open?.kind !== '(' || type?.kind !== 'STRING' || comma?.kind !== ',') return []
    return property?.kind === 'STRING' && close?.kind === ')' ? [{ functionName, type, property }] : []
  })
}

function typeArgumentOf(selector: AggregationSelector, inlineElements: InlineElementMountPath[]): string {
  if (selector.kind === 'ordinary') return selector.typeId
  const known = inlineElements.findIndex((mount) => MountPath.equals(mount, selector.mount))
  if (known >= 0) return AggregationSelector.alias(known)
  return AggregationSelector.alias(inlineElements.push(selector.mount) - 1)
}
