import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { assertNever } from '#core/values/invariant.ts'
import { DomainTypeId, PROPERTY_ID_PREFIX, type PropertyId } from '#core/values/names/identifiers.ts'
import { type InlineElementMountPath, MountPath } from '#core/values/paths/mount-path.ts'
import { Result } from '#core/values/result.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { PropertyValue } from '#core/values/types/property-value.ts'

export const AGGREGATION_FUNCTION_NAMES = ['SUM', 'MIN', 'MAX'] as const
export type AggregationFunctionName = (typeof AGGREGATION_FUNCTION_NAMES)[number]

/** The rows that the type argument of an aggregation call designates. */
export type AggregationSelector =
  | { readonly kind: 'ordinary'; readonly typeId: DomainTypeId }
  | { readonly kind: 'inlineElement'; readonly mount: InlineElementMountPath }

export const AggregationSelector = {
  /** Equal for equal selectors, and only for them. */
  key: (selector: AggregationSelector): string =>
    selector.kind === 'ordinary'
      ? `ordinary/${selector.typeId}`
      : `inlineElement/${MountPath.toResolutionKey(selector.mount)}`,

  /** Type argument that designates entry n of a binding's inline elements; "#" keeps it apart from every type id. */
  alias: (index: number): string => `#${index}`,

  aliasIndex(typeArgument: string): number | undefined {
    const digits = /^#(0|[1-9]\d{0,8})$/.exec(typeArgument)?.[1]
    return digits === undefined ? undefined : Number(digits)
  },

  /** Nothing when the type argument designates nothing. */
  ofTypeArgument(
    typeArgument: string,
    inlineElements: readonly InlineElementMountPath[],
  ): AggregationSelector | undefined {
    const index = AggregationSelector.aliasIndex(typeArgument)
    if (index !== undefined) {
      const mount = inlineElements[index]
      return mount && { kind: 'inlineElement', mount }
    }
    const typeId = DomainTypeId.create(typeArgument)
    return typeId.kind === 'success' ? { kind: 'ordinary', typeId: typeId.value } : undefined
  },
}

export type AggregationSource = {
  /** Name of the domain type or inline element schema, for messages. */
  readonly name: string
  readonly properties: readonly AggregationProperty[]
  readonly rows: Iterable<AggregationRow>
}

type AggregationProperty = { readonly id: PropertyId; readonly name: string; readonly type: PropertyType }

export type AggregationRow = { readonly storedValue: (propertyId: PropertyId) => unknown }

type AggregationCall = {
  readonly functionName: AggregationFunctionName
  readonly selector: AggregationSelector
  readonly propertyArgument: string
}

/** Reads one aggregate; made once for an expanded resource, so that all its rows share the results. */
export type AggregateReader = (call: AggregationCall) => Result<number, AggregateReadError>

export type AggregateReadError =
  | UnknownDomainTypeError
  | {
      readonly code: 'EXPR_AGGREGATION_SOURCE_UNRESOLVED'
      readonly mount: InlineElementMountPath
      readonly cause: ApplicationError
    }
  | AggregationError

type UnknownDomainTypeError = {
  readonly code: 'EXPR_UNKNOWN_DOMAIN_TYPE'
  /** By name when the type argument cannot be an id. */
  readonly typeReference:
    | { readonly kind: 'id'; readonly typeId: DomainTypeId }
    | { readonly kind: 'name'; readonly typeName: string }
}

type AggregationError =
  | {
      readonly code: 'EXPR_UNKNOWN_PROPERTY'
      readonly typeName: string
      readonly propertyReference:
        | { readonly kind: 'id'; readonly propertyId: string }
        | { readonly kind: 'name'; readonly propertyName: string }
    }
  | { readonly code: 'EXPR_NON_NUMERIC_PROPERTY'; readonly typeName: string; readonly propertyName: string }
  | {
      readonly code: 'EXPR_NON_NUMERIC_AGGREGATION_VALUE' | 'EXPR_EMPTY_AGGREGATION'
      readonly functionName: AggregationFunctionName
      readonly typeName: string
      readonly propertyName: string
    }

export function evaluateAggregationFunction(
  call: { readonly functionName: AggregationFunctionName; readonly propertyArgument: string },
  source: AggregationSource,
): Result<number, AggregationError> {
  const { functionName, propertyArgument } = call
  const typeName = source.name
  const property = source.properties.find(({ id }) => id === propertyArgument)
  if (property === undefined) {
    const propertyReference = propertyArgument.startsWith(PROPERTY_ID_PREFIX)
      ? ({ kind: 'id', propertyId: propertyArgument } as const)
      : ({ kind: 'name', propertyName: propertyArgument } as const)
    return Result.failure({ code: 'EXPR_UNKNOWN_PROPERTY', typeName, propertyReference })
  }
  const propertyName = property.name
  if (!PropertyType.isNumericPrimitive(property.type)) {
    return Result.failure({ code: 'EXPR_NON_NUMERIC_PROPERTY', typeName, propertyName })
  }

  const { start, step } = foldOf(functionName)
  let folded = start
  let isEmpty = true
  for (const row of source.rows) {
    const value = row.storedValue(property.id)
    if (value === undefined || value === null) continue
    if (typeof value !== 'number' || PropertyValue.findStoredValueIssues(property.type, value).length > 0) {
      return Result.failure({ code: 'EXPR_NON_NUMERIC_AGGREGATION_VALUE', functionName, typeName, propertyName })
    }
    folded = step(folded, value)
    isEmpty = false
  }
  if (isEmpty && functionName !== 'SUM') {
    return Result.failure({ code: 'EXPR_EMPTY_AGGREGATION', functionName, typeName, propertyName })
  }
  return Result.success(folded)
}

type Fold = { readonly start: number; readonly step: (folded: number, value: number) => number }

function foldOf(functionName: AggregationFunctionName): Fold {
  switch (functionName) {
    case 'SUM':
      return { start: 0, step: (sum, value) => sum + value }
    case 'MIN':
      return { start: Number.POSITIVE_INFINITY, step: Math.min }
    case 'MAX':
      return { start: Number.NEGATIVE_INFINITY, step: Math.max }
    default:
      return assertNever(functionName)
  }
}

/** Remembers every call's result, failures included, and every inline element list's rows. */
export function createAggregateReader(
  typesById: ReadonlyMap<DomainTypeId, AggregationSource>,
  resolveOwnedSource: (mount: InlineElementMountPath) => Result<AggregationSource, ApplicationError>,
): AggregateReader {
  const results = new Map<string, Result<number, AggregateReadError>>()
  const ownedSources = new Map<string, Result<AggregationSource, AggregateReadError>>()

  function sourceOf(selector: AggregationSelector): Result<AggregationSource, AggregateReadError> {
    if (selector.kind === 'ordinary') {
      const source = typesById.get(selector.typeId)
      if (source !== undefined) return Result.success(source)
      const typeReference = { kind: 'id', typeId: selector.typeId } as const
      return Result.failure({ code: 'EXPR_UNKNOWN_DOMAIN_TYPE', typeReference })
    }
    const { mount } = selector
    return cachedCompute(ownedSources, AggregationSelector.key(selector), () =>
      Result.mapError(resolveOwnedSource(mount), (cause) => ({
        code: 'EXPR_AGGREGATION_SOURCE_UNRESOLVED',
        mount,
        cause,
      })),
    )
  }

  return (call) =>
    cachedCompute(
      results,
      JSON.stringify([call.functionName, AggregationSelector.key(call.selector), call.propertyArgument]),
      () => Result.flatMap(sourceOf(call.selector), (source) => evaluateAggregationFunction(call, source)),
    )
}
