/*
 * Judges values against a property type, in two ways. For a stored cell the emptiness test comes
 * first, then the cell is taken apart into its elements and all issues are collected with their
 * index. For a fixed value the search ends at the first issue, and undefined and null have rules
 * of their own. Both ways share one check for a single primitive, enum or action value, which
 * refuses references and inline records, so each caller has to deal with those two before it.
 * Nothing here keeps state.
 */
import { formatUnknownDetail } from '#core/values/errors/diagnostic-texts.ts'
import { assertNever, invariantViolation } from '#core/values/invariant.ts'
import { isPlainObject, type JsonValueTypeName, jsonValueTypeName } from '#core/values/json/json-kind.ts'
import { isActionLiteralValue, isUnsetActionValue } from './action-literal.ts'
import { LocalizedStringValue, type LocalizedTextIssue } from './localized-string-value.ts'
import { PrimitiveType, type PrimitiveValueIssue } from './primitive-type.ts'
import { type ElementType, PropertyType } from './property-type.ts'

/** Why one stored value does not fit its type. `value` is the offending value as JSON text. */
type ElementValueIssue =
  | { readonly kind: 'primitive'; readonly primitiveType: PrimitiveType; readonly issue: PrimitiveValueIssue }
  | { readonly kind: 'notEnumValue'; readonly allowedValues: readonly string[]; readonly value: string }
  | { readonly kind: 'notActionLiteral'; readonly value: string }

/**
 * The two kinds added here concern a cell as a whole and are reported without an index; an
 * ElementValueIssue gets one when it comes from a list.
 */
export type StoredValueIssue =
  | ElementValueIssue
  | { readonly kind: 'notArray'; readonly actualType: JsonValueTypeName }
  | { readonly kind: 'localizedString'; readonly issue: LocalizedTextIssue }

/** An issue of a cell; `index` names the element of a list. */
type StoredCellIssue = { readonly issue: StoredValueIssue; readonly index?: number }

/** Why a fixed value cannot stand for a value of the type. */
export type StaticPropertyValueIssue =
  | ElementValueIssue
  | { readonly kind: 'refNotString'; readonly actualType: JsonValueTypeName }
  | { readonly kind: 'notArray'; readonly actualType: JsonValueTypeName }
  | { readonly kind: 'nullForValueType' | 'missingValue' | 'noStaticLiteralForm' }

/**
 * The methods call each other through this constant and not through `this`, so they keep working
 * when one is passed on by itself.
 */
export const PropertyValue = {
  /** References are judged by the reference checks, and the members of inline records one by one. */
  findStoredValueIssues(type: PropertyType, value: unknown): readonly StoredCellIssue[] {
    // Stands before the emptiness test, so that a wrong call fails even for an empty list and not
    // just once there is data.
    if (PropertyType.isInlineElementList(type)) {
      return invariantViolation('Invariant violation: inline elements are checked member by member')
    }
    // Has to precede the validators: null in an int32 cell ends here without an issue, whereas ''
    // in the same cell is not empty and is reported further down.
    if (PropertyValue.isUnsetStoredCell(type, value)) return []
    if (type.kind === 'localizedString') {
      const parsed = LocalizedStringValue.parse(value)
      return parsed.kind === 'failure' ? [{ issue: { kind: 'localizedString', issue: parsed.error } }] : []
    }
    // From here a single cell and a list share one element type; type.kind still tells which of
    // the two it is.
    const element = type.kind === 'list' ? type.elementType : type
    // Returns before the array test below, so a list of references whose value is not an array
    // yields no issue here either.
    if (element.kind === 'ref' || element.kind === 'inline') return []
    if (type.kind !== 'list') {
      const issue = PropertyValue.findStoredElementValueIssue(value, element)
      return issue === undefined ? [] : [{ issue }]
    }
    if (!Array.isArray(value)) return [{ issue: { kind: 'notArray', actualType: jsonValueTypeName(value) } }]
    // The index is the position in the stored list, not among the issues: for the values a and b,
    // ['a', 'c', 3] gives issues at 1 and 2. Emptiness is not asked per element, so a null inside
    // a list reaches the validator.
    return value.flatMap((item, index) => {
      const issue = PropertyValue.findStoredElementValueIssue(item, element)
      return issue === undefined ? [] : [{ issue, index }]
    })
  },

  // Expects one element, never a whole list, and gives undefined when it fits.
  findStoredElementValueIssue(value: unknown, type: ElementType): ElementValueIssue | undefined {
    switch (type.kind) {
      case 'primitive': {
        const issue = PrimitiveType.validateValue(value, type.primitiveType)
        return issue && { kind: 'primitive', primitiveType: type.primitiveType, issue }
      }
      case 'enum':
        // Compared strictly, so 'A' does not match 'a', and a value that is no string matches
        // nothing.
        if (type.values.some((allowed) => allowed === value)) return undefined
        return { kind: 'notEnumValue', allowedValues: type.values, value: formatUnknownDetail(value) }
      case 'verifyAction':
      case 'consumeAction':
      case 'acquireAction':
        return isActionLiteralValue(value) ? undefined : { kind: 'notActionLiteral', value: formatUnknownDetail(value) }
      case 'ref':
      case 'inline':
        // Reaching this is an error of the caller, which has to sort out these two kinds first.
        return invariantViolation(`Invariant violation: a stored ${type.kind} has no value check of its own`)
      default:
        return assertNever(type)
    }
  },

  /** Whether a cell counts as empty. A stored 0 or false is set, and so is an inline record without members. */
  isUnsetStoredCell(type: PropertyType, value: unknown): boolean {
    if (value === null || value === undefined) return true
    switch (type.kind) {
      case 'primitive':
        // Blank text is empty just for the primitives named here. For a number or another
        // primitive it stays set, so that the validator can report it.
        return (type.primitiveType === 'string' || type.primitiveType === 'timestamp') && isBlank(value)
      case 'enum':
      case 'ref':
        return isBlank(value)
      case 'inline':
        return false
      case 'list':
        // A value that is no array counts as set; otherwise a single 1 in a list cell would pass
        // as empty and never be reported as notArray.
        return Array.isArray(value) && value.length === 0
      case 'verifyAction':
      case 'consumeAction':
      case 'acquireAction':
        return isUnsetActionValue(value)
      case 'localizedString':
        return LocalizedStringValue.isUnset(value)
      default:
        return assertNever(type)
    }
  },

  /** The first issue of a fixed value. Null stands for no value where the generated client can hold none. */
  findStaticValueIssue(value: unknown, type: PropertyType): StaticPropertyValueIssue | undefined {
    // Undefined is an issue for every type, while null depends on the type, so the two must not be
    // merged.
    if (value === undefined) return { kind: 'missingValue' }
    if (value === null) {
      // Null passes for a string, an enum, a reference or a list, but not for int32. The rule
      // covers the value itself: a null inside a list goes through the element check instead.
      return type.kind === 'primitive' && type.primitiveType !== 'string' ? { kind: 'nullForValueType' } : undefined
    }
    if (type.kind === 'localizedString') {
      return LocalizedStringValue.parse(value).kind === 'success' ? undefined : { kind: 'noStaticLiteralForm' }
    }
    if (type.kind !== 'list') return findStaticElementIssue(value, type)
    if (!Array.isArray(value)) return { kind: 'notArray', actualType: jsonValueTypeName(value) }
    const { elementType } = type
    // For inline elements it is enough that the value is an array; their content is not looked at
    // here.
    if (elementType.kind === 'inlineElement') return undefined
    // Ends at the first unfit element and does not tell its position: [1, 'x', null] for int32
    // gives the issue of 'x' alone.
    for (const item of value) {
      const issue = findStaticElementIssue(item, elementType)
      if (issue !== undefined) return issue
    }
    return undefined
  },
}

/**
 * Answers for references and inline records itself, because the shared check throws for them, and
 * hands over all other kinds.
 */
function findStaticElementIssue(value: unknown, type: ElementType): StaticPropertyValueIssue | undefined {
  switch (type.kind) {
    case 'ref':
      return typeof value === 'string' ? undefined : { kind: 'refNotString', actualType: jsonValueTypeName(value) }
    case 'inline':
      return isPlainObject(value) ? undefined : { kind: 'noStaticLiteralForm' }
    default:
      return PropertyValue.findStoredElementValueIssue(value, type)
  }
}

/**
 * Defined below its users, which works because they read it when they are called, after the module
 * has loaded.
 */
const isBlank = (value: unknown): boolean => typeof value === 'string' && value.trim() === ''
