/*
 * Decides which properties can be members of a key and which stored values can become part of an
 * id. One classification of property types serves both the detailed causes for a single local
 * member and the validation of a whole key. Whole-key validation looks at the form of the key
 * first and at each property only if a table is given. Callers add their own rule through
 * `extraCheck`, which keeps the loop usable for different keys.
 */
import type { IdentityKeyName, KeyMemberError } from '#core/model/domain-types/domain-type-error.ts'
import { BindingHintPolicy } from '#core/model/domain-types/properties/binding-hint-policy.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { type DomainTypeId, type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import type { BindingHint } from '#core/values/types/binding-hint.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'

/**
 * Keeps the detail that an error or a follow-up needs: the refused primitive, the refused kind, or
 * the type that a reference points to.
 */
type CompositeKeyMemberType =
  | { readonly kind: 'scalar' | 'unsupportedPrimitive'; readonly primitiveType: PrimitiveType }
  | { readonly kind: 'enum' }
  | { readonly kind: 'ref'; readonly targetTypeId?: DomainTypeId }
  | { readonly kind: 'unsupportedTypeKind'; readonly typeKind: PropertyType['kind'] }

/** A fraction or a moment has several texts for one value, and an id needs one. */
const KEY_CAPABLE: Readonly<Record<PrimitiveType, boolean>> = {
  string: true,
  bool: true,
  int32: true,
  int64: true,
  float32: false,
  float64: false,
  timestamp: false,
}

function classifyCompositeKeyMemberType(type: PropertyType): CompositeKeyMemberType {
  switch (type.kind) {
    case 'primitive': {
      const { primitiveType } = type
      // For example, int64 gives `scalar` and float32 gives `unsupportedPrimitive`. The primitive
      // is kept in both cases so that a refusal can name it.
      return { kind: KEY_CAPABLE[primitiveType] ? 'scalar' : 'unsupportedPrimitive', primitiveType }
    }
    case 'enum':
      return { kind: 'enum' }
    case 'ref':
      return { kind: 'ref', targetTypeId: type.targetTypeId }
    default:
      // Lists and any other kind end up here, so a new kind of property type is refused as a key
      // member until it gets a case of its own.
      return { kind: 'unsupportedTypeKind', typeKind: type.kind }
  }
}

/**
 * `text` is the part that goes into an id, and `native` keeps the value in its stored type.
 */
type CompositeKeyScalarValue =
  | { readonly kind: 'missing' | 'empty' | 'unsupported' }
  | { readonly kind: 'scalar'; readonly text: string; readonly native: string | number | boolean }

/** How the stored value of a key member enters an id. */
export function classifyCompositeKeyScalarValue(value: unknown): CompositeKeyScalarValue {
  // Absent and null are one case, kept apart from the empty string, which is a value that was
  // given but has no text to put into an id.
  if (value === undefined || value === null) return { kind: 'missing' }
  if (value === '') return { kind: 'empty' }
  // Refuses fractions, NaN, infinities and whole numbers beyond 2 ** 53 - 1. `value` must not be
  // reassigned and `isWhole` must stay a const, or TypeScript no longer narrows `value` to a
  // number in the result below.
  const isWhole = typeof value === 'number' && Number.isSafeInteger(value)
  if (typeof value === 'string' || typeof value === 'boolean' || isWhole) {
    return { kind: 'scalar', text: String(value), native: value }
  }
  return { kind: 'unsupported' }
}

export type CompositeKeyMemberCause =
  | { readonly code: 'compositeKeyUnknownMember' }
  | { readonly code: 'compositeKeyMemberBindingHintUnsupported'; readonly bindingHint: BindingHint }
  | { readonly code: 'compositeKeyPrimitiveTypeUnsupported'; readonly primitiveType: PrimitiveType }
  | { readonly code: 'compositeKeyTypeKindUnsupported'; readonly typeKind: PropertyType['kind'] }

type LocalCompositeKeyMember = {
  /** Why the property cannot be a member. */
  readonly causes: readonly CompositeKeyMemberCause[]
  /** A member that refers to a row takes that row's id, so its type has to be followed. */
  readonly refTarget?: { readonly targetTypeId?: DomainTypeId }
}

/** `property` is absent when the key names none of the type's properties. */
export function classifyLocalCompositeKeyMember(property: DomainTypeProperty | undefined): LocalCompositeKeyMember {
  // Without a property there is no hint or type to examine, so this cause stands alone.
  if (property === undefined) return { causes: [{ code: 'compositeKeyUnknownMember' }] }
  // Causes add up instead of stopping at the first, so a list with a refused hint reports both its
  // hint and its type.
  const causes: CompositeKeyMemberCause[] = []
  if (!BindingHintPolicy.allows(property, 'compositeKeyMember')) {
    causes.push({ code: 'compositeKeyMemberBindingHintUnsupported', bindingHint: property.bindingHint })
  }
  const type = classifyCompositeKeyMemberType(property.type)
  if (type.kind === 'unsupportedPrimitive') {
    causes.push({ code: 'compositeKeyPrimitiveTypeUnsupported', primitiveType: type.primitiveType })
  }
  if (type.kind === 'unsupportedTypeKind') {
    causes.push({ code: 'compositeKeyTypeKindUnsupported', typeKind: type.typeKind })
  }
  // A reference with a refused hint still reports its target, so `refTarget` does not mean that
  // the member is allowed; only an empty `causes` does.
  return type.kind === 'ref' ? { causes, refTarget: { targetTypeId: type.targetTypeId } } : { causes }
}

/**
 * `shape` is a fault visible from the ids alone, `unknown` an id that the table lacks, and
 * `member` a property that was found. Only a `member` can have an empty `errors`.
 */
export type KeyMemberValidation =
  | { readonly kind: 'shape'; readonly errors: readonly KeyMemberError[] }
  | { readonly kind: 'unknown'; readonly propertyId: PropertyId; readonly errors: readonly KeyMemberError[] }
  | { readonly kind: 'member'; readonly property: DomainTypeProperty; readonly errors: readonly KeyMemberError[] }

type KeyToValidate = {
  readonly key: IdentityKeyName
  readonly members: readonly PropertyId[]
  /** Without it only the form of the key is checked. */
  readonly properties?: { readonly get: (id: PropertyId) => DomainTypeProperty | undefined }
  /**
   * Called once for each member that was found, even when its type was already refused, and never
   * for a reserved, repeated or unknown one.
   */
  readonly extraCheck: (property: DomainTypeProperty) => KeyMemberError | undefined
}

/** One result for each member in key order, but none for a sound member whose property is not looked up. */
export function collectKeyValidation({
  key,
  members,
  properties,
  extraCheck,
}: KeyToValidate): readonly KeyMemberValidation[] {
  return members.flatMap((propertyId, index): readonly KeyMemberValidation[] => {
    // Checked before duplicates, so a reserved id that occurs twice is reported twice as reserved
    // and never as repeated.
    if (propertyId === RESERVED_ID) {
      return [{ kind: 'shape', errors: [{ code: 'identityKeyReservedIdMember', key }] }]
    }
    // `indexOf` finds the first occurrence, so only later ones are faults. In the key a, b, a the
    // last member has index 2 and a first occurrence at 0; the first a is checked as usual.
    if (members.indexOf(propertyId) < index) {
      return [{ kind: 'shape', errors: [{ code: 'identityKeyDuplicateMember', key, propertyId }] }]
    }
    // Leaves out sound members, so the results cannot be matched to the members by index when
    // there is no table.
    if (properties === undefined) return []
    const property = properties.get(propertyId)
    if (property === undefined) {
      return [{ kind: 'unknown', propertyId, errors: [{ code: 'identityKeyUnknownMember', key, propertyId }] }]
    }
    // The type error comes before the extra one, and the member is returned even when there is
    // none, so that callers get the property.
    const errors: KeyMemberError[] = []
    if (!canBeKeyMember(property.type)) {
      errors.push({ code: 'identityKeyMemberTypeUnsupported', key, propertyId, propertyName: property.name })
    }
    const extra = extraCheck(property)
    if (extra !== undefined) errors.push(extra)
    return [{ kind: 'member', property, errors }]
  })
}

/**
 * Looks at the type only. The binding hint is left to `extraCheck`, unlike in
 * `classifyLocalCompositeKeyMember`, which tests both.
 */
function canBeKeyMember(type: PropertyType): boolean {
  const { kind } = classifyCompositeKeyMemberType(type)
  return kind === 'scalar' || kind === 'enum' || kind === 'ref'
}

/** Whether an editor offers the property for the key. Members stay offered, so that a wrong one can be taken out. */
export const isCompositeKeyAuthoringCandidate = (
  property: DomainTypeProperty,
  compositeKey: readonly PropertyId[] | undefined,
): boolean =>
  compositeKey?.includes(property.id) === true ||
  (property.id !== RESERVED_ID && classifyLocalCompositeKeyMember(property).causes.length === 0)
