import {
  COMPOSITE_KEY_DELIMITER,
  sortedCompositeKeyOrder,
} from '#core/model/domain-types/identity/composite-id-order.ts'
import { classifyCompositeKeyScalarValue } from '#core/model/domain-types/identity/composite-key-members.ts'
import { isStaticObject, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { type DomainTypeInstanceId, InlineElementId, type PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'

type InlineElementIdFailure =
  | { readonly kind: 'keyValueMissing' | 'keyValueUnsupported'; readonly propertyId: PropertyId }
  | { readonly kind: 'keyValueContainsDelimiter'; readonly propertyId: PropertyId; readonly value: string }
  /** The whole id, which holds a sign that no id may hold. */
  | { readonly kind: 'invalidIdGrammar'; readonly value: string }

export type InlineElementIdentityIssue =
  | {
      readonly code: 'inlineElementIdentityUnresolved'
      readonly index: number
      readonly issue: { readonly kind: 'elementNotAnObject' } | InlineElementIdFailure
    }
  | {
      readonly code: 'inlineElementKeyDuplicate'
      readonly index: number
      /** The element that keeps the id. */
      readonly firstIndex: number
      readonly elementId: InlineElementId
    }

/** The row or element that holds a list. */
export type InlineParentId = DomainTypeInstanceId | InlineElementId

type IdentifiedInlineElement = {
  readonly index: number
  readonly id: InlineElementId
  readonly element: StaticObject
}

/** What the element itself stores. */
export const inlineMemberOf = (element: StaticObject, propertyId: PropertyId): StaticValue | undefined =>
  Object.hasOwn(element, propertyId) ? element[propertyId] : undefined

/** The id of the parent, then the texts of the key's members in the order of all composed ids. */
function composeInlineElementIdFromValues(
  parentId: InlineParentId,
  elementKey: readonly PropertyId[],
  element: StaticObject,
): Result<InlineElementId, InlineElementIdFailure> {
  const texts = Result.traverse(sortedCompositeKeyOrder(elementKey), (propertyId) =>
    keyTextOf(propertyId, inlineMemberOf(element, propertyId)),
  )
  if (texts.kind === 'failure') return texts
  const value = [parentId, ...texts.value].join(COMPOSITE_KEY_DELIMITER)
  return Result.mapError(InlineElementId.create(value), () => ({ kind: 'invalidIdGrammar', value }))
}

function keyTextOf(propertyId: PropertyId, stored: StaticValue | undefined): Result<string, InlineElementIdFailure> {
  const value = classifyCompositeKeyScalarValue(stored)
  if (value.kind === 'unsupported') return Result.failure({ kind: 'keyValueUnsupported', propertyId })
  if (value.kind !== 'scalar') return Result.failure({ kind: 'keyValueMissing', propertyId })
  if (value.text.includes(COMPOSITE_KEY_DELIMITER)) {
    return Result.failure({ kind: 'keyValueContainsDelimiter', propertyId, value: value.text })
  }
  return Result.success(value.text)
}

type InlineElementIdentities = {
  readonly identified: readonly IdentifiedInlineElement[]
  readonly issues: readonly InlineElementIdentityIssue[]
}

/** Of several elements with one id the first has it. */
export function enumerateInlineElementIdentities(
  parentId: InlineParentId,
  elementKey: readonly PropertyId[],
  elements: readonly StaticValue[],
): InlineElementIdentities {
  const identified = new Map<InlineElementId, IdentifiedInlineElement>()
  const issues: InlineElementIdentityIssue[] = []
  for (const [index, element] of elements.entries()) {
    if (!isStaticObject(element)) {
      issues.push({ code: 'inlineElementIdentityUnresolved', index, issue: { kind: 'elementNotAnObject' } })
      continue
    }
    const id = composeInlineElementIdFromValues(parentId, elementKey, element)
    if (id.kind === 'failure') {
      issues.push({ code: 'inlineElementIdentityUnresolved', index, issue: id.error })
      continue
    }
    const first = identified.get(id.value)
    if (first === undefined) identified.set(id.value, { index, id: id.value, element })
    else issues.push({ code: 'inlineElementKeyDuplicate', index, firstIndex: first.index, elementId: id.value })
  }
  return { identified: [...identified.values()], issues }
}
