import { formatUnresolvedId } from '#core/messages/labels.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { UnresolvedAggregationReference } from '#core/values/expressions/binding-expression.ts'

/** An expression names a type or a property that there is not. */
export type UnresolvedExpressionReference = {
  /** The parameter that the expression fills. */
  readonly parameterName: string
  readonly actionProperty?: string | undefined
  readonly reference: UnresolvedAggregationReference
}

const KEY = 'validation:unresolvedExpressionReference'

export function unresolvedExpressionReference(
  t: Translate,
  { parameterName, actionProperty, reference }: UnresolvedExpressionReference,
): string {
  const place = { parameterName, actionProperty }
  if (reference.kind === 'domainType') {
    const key = actionProperty === undefined ? 'typeReference' : 'actionPropertyTypeReference'
    return t(`${KEY}.${key}`, { ...place, typeArgument: storedIdOrName(t, reference.typeArgument) })
  }
  const { typeName, propertyArgument } = reference
  const key = actionProperty === undefined ? 'propertyReference' : 'actionPropertyPropertyReference'
  return t(`${KEY}.${key}`, { ...place, typeName, propertyArgument: storedIdOrName(t, propertyArgument) })
}

/** Expressions are stored with ids; what was typed and never found is still the name. */
const storedIdOrName = (t: Translate, argument: string): string =>
  /^(?:dt|prop)_/.test(argument) ? formatUnresolvedId(t, argument) : argument
