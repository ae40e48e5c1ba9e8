/*
 * Collects what is wrong with one domain type declaration by looking at that declaration alone.
 * Property names and types, faults inside inline elements, a clash between single entry and key,
 * and the members of the key are each checked apart. All but the inline faults are then flattened
 * into one list. The check of key members also serves callers that hold only a member list and
 * perhaps a table of properties.
 */
import {
  collectKeyValidation,
  type KeyMemberValidation,
} from '#core/model/domain-types/identity/composite-key-members.ts'
import { IdentitySpec } from '#core/model/domain-types/identity/identity-spec.ts'
import { BindingHintPolicy, typeRefusalError } from '#core/model/domain-types/properties/binding-hint-policy.ts'
import {
  collectInlineElementPropertyDiagnostics,
  type InlineElementDiagnostic,
} from '#core/model/domain-types/properties/inline-element-validation.ts'
import type { DeclaredProperties } from '#core/model/domain-types/properties/property-tree.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import type { DomainType } from './domain-type.ts'
import type { DomainTypeStructuralError, IdentityConflictError, KeyMemberError } from './domain-type-error.ts'

export type DomainTypeValidation = {
  readonly propertyErrors: readonly DomainTypeStructuralError[]
  readonly inlineSchemaDiagnostics: readonly InlineElementDiagnostic[]
  readonly identityConflict?: IdentityConflictError
  readonly compositeKey: readonly KeyMemberValidation[]
  /** All but the faults inside inline elements, which need their path to be understood. */
  readonly errors: readonly DomainTypeStructuralError[]
  readonly hasDefects: boolean
}

/** What is wrong with a declaration as it stands, whatever the rest of the project holds. */
export function collectValidation(type: DomainType): DomainTypeValidation {
  const authored = IdentitySpec.authored(type)
  const propertyErrors = collectPropertyErrors(type.declared)
  const inlineSchemaDiagnostics = type.declared.toArray().flatMap(collectInlineElementPropertyDiagnostics)
  // For an overlay only its own flag and its overriding members count here. An overriding key on a
  // source that is a single entry shows up only once the identity is resolved through that source.
  const identityConflict = IdentitySpec.hasConflict(authored) ? IdentitySpec.conflict(type.name) : undefined
  // An overlay passes no table, so only the reserved id and repeated members can be reported. With
  // its own table, a key that names an inherited property would be called unknown.
  const compositeKey = validateKeyMembers(
    authored.compositeKey ?? [],
    type.kind === 'local' ? type.declared : undefined,
  )
  const errors = [
    ...propertyErrors,
    ...(identityConflict === undefined ? [] : [identityConflict]),
    ...compositeKey.flatMap((member) => member.errors),
  ]
  // Inline faults are missing from `errors` but count here, so a type can have an empty `errors`
  // and still have defects.
  const hasDefects = errors.length > 0 || inlineSchemaDiagnostics.length > 0
  return { propertyErrors, inlineSchemaDiagnostics, identityConflict, compositeKey, errors, hasDefects }
}

/** An overlay's key may name inherited properties, so it is checked without a table of properties. */
export const validateCompositeKey = (
  members: readonly PropertyId[],
  properties: DeclaredProperties | undefined,
): readonly KeyMemberError[] => validateKeyMembers(members, properties).flatMap(({ errors }) => errors)

const validateKeyMembers = (members: readonly PropertyId[], properties: DeclaredProperties | undefined) =>
  collectKeyValidation({
    key: 'compositeKey',
    members,
    properties,
    // Runs only for members found in the table, so it adds nothing when `properties` is undefined.
    // Its error comes on top of an unsupported type: a list with a refused hint yields two errors.
    extraCheck: (property) =>
      BindingHintPolicy.allows(property, 'compositeKeyMember')
        ? undefined
        : { code: 'compositeKeyMemberHintUnsupported', propertyName: property.name },
  })

/** Lists of inline elements report their own type with the faults inside them. */
const collectPropertyErrors = (declared: DeclaredProperties): readonly DomainTypeStructuralError[] =>
  declared.toArray().flatMap((property) => {
    const refusal = PropertyType.isInlineElementList(property.type)
      ? undefined
      : typeRefusalError(property.type, property.bindingHint, property.name)
    // The name error comes before the type refusal, and one property adds none, one or two
    // entries.
    return [declared.nameErrorOf(property), refusal].filter((error) => error !== undefined)
  })
