/*
 * Turns a stored expression into an object that can be evaluated for many rows. Parsing yields a
 * syntax tree and the names it references, kept per binding object. Evaluation walks the tree with
 * the values given; for an aggregation call it resolves the type argument against the binding's
 * inline elements and asks the given reader for the number.
 */
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { Result } from '#core/values/result.ts'
import { type AggregateReadError, type AggregateReader, AggregationSelector } from './aggregation.ts'
import type { ExpressionText } from './call-arguments.ts'
import { type ExpressionParseError, parseBindingExpression } from './parser.ts'
import { type AggregationNode, type CalculationError, type ExpressionValue, evaluateNode } from './syntax-tree.ts'

export type ExpressionEvaluationError = CalculationError | AggregateReadError

type ExpressionOutcome = Result<ExpressionValue, ExpressionEvaluationError> & {
  /** Selectors of every aggregation call that was read, also when the evaluation failed. */
  readonly aggregationReads: readonly AggregationSelector[]
}

export type ParsedExpression = {
  /** Names of the request parameters read. */
  readonly references: readonly string[]
  /** Every referenced name has a value. */
  readonly evaluate: (values: ReadonlyMap<string, ExpressionValue>, readAggregate: AggregateReader) => ExpressionOutcome
}

type ParsedResult = Result<ParsedExpression, ExpressionParseError>

/** A binding is parsed once, however many rows evaluate it. */
const parsedByBinding = new WeakMap<ExpressionText, ParsedResult>()

export const ParsedExpression = {
  // The map goes by object identity: an equal binding in another object has an entry of its own,
  // and a binding changed in place would still be found under its old result.
  parse: (binding: ExpressionText): ParsedResult => cachedCompute(parsedByBinding, binding, () => parse(binding)),
}

function parse({ expression, inlineElements }: ExpressionText): ParsedResult {
  return Result.map(parseBindingExpression(expression), ({ ast, references }) => ({
    references,
    evaluate(values, readAggregate) {
      // Made anew for each evaluation, so that rows sharing the parsed expression do not mix their
      // reads.
      const aggregationReads: AggregationSelector[] = []
      const aggregate = (call: AggregationNode): Result<number, AggregateReadError> => {
        const selector = AggregationSelector.ofTypeArgument(call.typeArgument, inlineElements)
        if (selector === undefined) {
          const typeReference = { kind: 'name', typeName: call.typeArgument } as const
          return Result.failure({ code: 'EXPR_UNKNOWN_DOMAIN_TYPE', typeReference })
        }
        // Noted before the read, so that a read that fails is in the list too.
        aggregationReads.push(selector)
        return readAggregate({ functionName: call.functionName, selector, propertyArgument: call.propertyArgument })
      }
      return { ...evaluateNode(ast, { values, aggregate }), aggregationReads }
    },
  }))
}
