import { CatalogTypeParser, type ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import { assertNever } from '#core/values/invariant.ts'
import { isPlainObject, type JsonValueTypeName, jsonValueTypeName } from '#core/values/json/json-kind.ts'
import type { ValuePath } from '#core/values/paths/property-path.ts'
import { PrimitiveType, type PrimitiveValueIssue } from '#core/values/types/primitive-type.ts'
import type { CatalogElementType } from './catalog-value.ts'
import { compareMasterDataNumericBoundaries, type NumericBoundary } from './numeric-boundary.ts'

/** Why a JSON value does not fit a catalog type. The path leads from the value's root to the offending value. */
export type CatalogValueIssue = { readonly path: ValuePath } & (
  | {
      readonly kind: 'expectedArray' | 'expectedString' | 'expectedObject'
      readonly catalogType: string
      readonly actualType: JsonValueTypeName
    }
  /** `value` is the offending value as JSON text. */
  | { readonly kind: 'notEnumValue'; readonly allowedValues: readonly string[]; readonly value: string }
  | { readonly kind: 'primitiveInvalid'; readonly primitiveType: PrimitiveType; readonly issue: PrimitiveValueIssue }
)

/**
 * The first issue of the value. A text that is no value of its enumeration counts only when the value has no other
 * issue, because the others mean that the value has the wrong form.
 */
export function issueAt({
  value,
  type,
  elementType,
  path = [],
  acceptsNull = () => false,
}: {
  readonly value: unknown
  readonly type: ParsedCatalogType
  readonly elementType: CatalogElementType
  readonly path?: ValuePath
  readonly acceptsNull?: (type: ParsedCatalogType) => boolean
}): CatalogValueIssue | undefined {
  if (value === null && acceptsNull(type)) return undefined
  if (type.depth === 0) return scalarIssue({ value, elementType, path, catalogType: type.typeString })
  if (!Array.isArray(value)) {
    return { kind: 'expectedArray', path, catalogType: type.typeString, actualType: jsonValueTypeName(value) }
  }
  const itemType = CatalogTypeParser.atDepth(type, type.depth - 1)
  let enumIssue: CatalogValueIssue | undefined
  for (const [index, item] of value.entries()) {
    const issue = issueAt({ value: item, type: itemType, elementType, path: [...path, index], acceptsNull })
    if (issue !== undefined && issue.kind !== 'notEnumValue') return issue
    enumIssue ??= issue
  }
  return enumIssue
}

function scalarIssue({
  value,
  elementType,
  path,
  catalogType,
}: {
  readonly value: unknown
  readonly elementType: CatalogElementType
  readonly path: ValuePath
  readonly catalogType: string
}): CatalogValueIssue | undefined {
  const expected = (kind: 'expectedString' | 'expectedObject'): CatalogValueIssue => ({
    kind,
    path,
    catalogType,
    actualType: jsonValueTypeName(value),
  })
  switch (elementType.kind) {
    case 'enum':
      if (typeof value !== 'string') return expected('expectedString')
      if (elementType.values.has(value)) return undefined
      return { kind: 'notEnumValue', path, allowedValues: [...elementType.values.keys()], value: JSON.stringify(value) }
    case 'keyRef':
    case 'zuqRef':
      return typeof value === 'string' ? undefined : expected('expectedString')
    case 'primitive': {
      const { primitiveType } = elementType
      const issue = PrimitiveType.validateValue(value, primitiveType)
      return issue && { kind: 'primitiveInvalid', path, primitiveType, issue }
    }
    case 'model':
      return isPlainObject(value) ? undefined : expected('expectedObject')
    default:
      return assertNever(elementType)
  }
}

/** A number of a list that lies outside the range of the list's element. */
type NumericRangeViolation = { readonly index: number; readonly value: number } & (
  | { readonly kind: 'belowMinimum'; readonly minimum: NumericBoundary }
  | { readonly kind: 'aboveMaximum'; readonly maximum: NumericBoundary }
)

/** Items that are no numbers are passed over, as is a value that is no list. */
export function collectNumericRangeViolations(
  value: unknown,
  { minimum, maximum }: { readonly minimum?: NumericBoundary; readonly maximum?: NumericBoundary },
): NumericRangeViolation[] {
  if (!Array.isArray(value)) return []
  const violations: NumericRangeViolation[] = []
  for (const [index, item] of value.entries()) {
    if (typeof item !== 'number') continue
    if (minimum !== undefined && compareMasterDataNumericBoundaries(item, minimum) < 0) {
      violations.push({ kind: 'belowMinimum', index, value: item, minimum })
    } else if (maximum !== undefined && compareMasterDataNumericBoundaries(item, maximum) > 0) {
      violations.push({ kind: 'aboveMaximum', index, value: item, maximum })
    }
  }
  return violations
}
