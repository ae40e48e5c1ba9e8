/*
 * Decides which binding hints a property may have, from the shape of its type and from its role in
 * the thing that declares it. Each type is first reduced to a shape, and two tables then list the
 * hints for a shape and for a role. `BindingHintPolicy` keeps the hints that both tables name,
 * while `typeRefusalError` consults the shape alone and explains a refusal with a code. A hint can
 * therefore pass `typeRefusalError` and still be refused by `allows` for the role.
 */
import { assertNever } from '#core/values/invariant.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { PropertyName } from '#core/values/names/names.ts'
import { BindingHint } from '#core/values/types/binding-hint.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'

/** What a property is for the thing that declares it. */
export type PropertyRole = 'ordinary' | 'compositeKeyMember' | 'elementProperty' | 'elementKeyMember'

/**
 * The shape is the key of the first table, so a new member needs a row there and a case in
 * `typeRefusalError` before the code compiles.
 */
type PropertyShape = 'inlineElement' | 'inlineList' | 'inlineScalar' | 'localizedString' | 'other'

/** Which backend data can carry a value of the shape. */
const HINTS_OF_SHAPE: Readonly<Record<PropertyShape, readonly BindingHint[]>> = {
  inlineElement: ['none', 'masterData'],
  inlineList: ['none', 'userData'],
  inlineScalar: ['none', 'userData', 'assetDelivery'],
  localizedString: ['assetDelivery'],
  other: BindingHint.kinds,
}

/** Ids are made of key members, so those must be known before any player's data is; elements come with their row. */
const HINTS_OF_ROLE: Readonly<Record<PropertyRole, readonly BindingHint[]>> = {
  ordinary: BindingHint.kinds,
  compositeKeyMember: ['none', 'masterData', 'assetDelivery'],
  elementProperty: ['none', 'masterData', 'assetDelivery'],
  elementKeyMember: ['masterData'],
}

export const BindingHintPolicy = {
  // The result keeps the order of the shape's row. An inline scalar as a member of a composite key
  // starts with none, userData and assetDelivery; the role lacks userData, which leaves none and
  // assetDelivery.
  allowedHints: (type: PropertyType, role: PropertyRole): readonly BindingHint[] =>
    HINTS_OF_SHAPE[shapeOf(type)].filter((hint) => HINTS_OF_ROLE[role].includes(hint)),

  // Without a composite key each property is ordinary.
  roleInDomainType: (propertyId: PropertyId, compositeKey: readonly PropertyId[] | undefined): PropertyRole =>
    compositeKey?.includes(propertyId) ? 'compositeKeyMember' : 'ordinary',

  // While no element key is chosen, each property counts as a plain element property, so
  // masterData is not yet demanded of it.
  roleInElement: (propertyId: PropertyId, elementKey: readonly PropertyId[] | undefined): PropertyRole =>
    elementKey?.includes(propertyId) ? 'elementKeyMember' : 'elementProperty',

  allows: (property: { readonly type: PropertyType; readonly bindingHint: BindingHint }, role: PropertyRole): boolean =>
    BindingHintPolicy.allowedHints(property.type, role).includes(property.bindingHint),
}

/** The type of a property cannot be carried as its binding hint says. */
export type TypeRefusalError =
  | {
      readonly code:
        | 'inlineElementHintUnsupported'
        | 'inlineListHintUnsupported'
        | 'localizedStringRequiresAssetDelivery'
      readonly propertyName: PropertyName
      readonly bindingHint: BindingHint
    }
  | {
      readonly code: 'inlineMasterDataScalarUnsupported' | 'inlineNamedMasterDataUnsupported'
      readonly propertyName: PropertyName
    }

/**
 * Returns undefined for a hint that the shape can carry. The role is left out on purpose of the
 * signature, so callers that know it must ask `BindingHintPolicy.allows` as well.
 */
export function typeRefusalError(
  type: PropertyType,
  bindingHint: BindingHint,
  propertyName: PropertyName,
): TypeRefusalError | undefined {
  const shape = shapeOf(type)
  if (HINTS_OF_SHAPE[shape].includes(bindingHint)) return undefined
  switch (shape) {
    case 'inlineElement':
      return { code: 'inlineElementHintUnsupported', propertyName, bindingHint }
    case 'inlineList':
      // masterData on a list of inline values has a code of its own, which carries no hint because
      // the code already implies it. For this shape that leaves assetDelivery for the general code
      // below.
      if (bindingHint === 'masterData') return { code: 'inlineNamedMasterDataUnsupported', propertyName }
      return { code: 'inlineListHintUnsupported', propertyName, bindingHint }
    case 'inlineScalar':
      return { code: 'inlineMasterDataScalarUnsupported', propertyName }
    case 'localizedString':
      return { code: 'localizedStringRequiresAssetDelivery', propertyName, bindingHint }
    // The row of this shape holds all hint kinds, so the check above has already returned; the
    // case keeps the switch exhaustive for `assertNever`.
    case 'other':
      return undefined
    default:
      return assertNever(shape)
  }
}

/**
 * Lists are told apart by their element type alone. A list of inline elements is `inlineElement`
 * even before its schema is written, and a list of primitives ends up as `other`.
 */
function shapeOf(type: PropertyType): PropertyShape {
  if (type.kind === 'inline') return 'inlineScalar'
  if (type.kind === 'localizedString') return 'localizedString'
  if (type.kind !== 'list') return 'other'
  if (type.elementType.kind === 'inlineElement') return 'inlineElement'
  return type.elementType.kind === 'inline' ? 'inlineList' : 'other'
}
