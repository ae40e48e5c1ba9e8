import type { TypeRefusalError } from '#core/model/domain-types/properties/binding-hint-policy.ts'
import type { DomainTypeDiagnostic } from '#core/values/errors/application-error-mapping.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName, PropertyName } from '#core/values/names/names.ts'
import type { BindingHint } from '#core/values/types/binding-hint.ts'

/** A property cannot stand beside the others of its type or element. */
export type PropertyNameError = {
  readonly code: 'duplicatePropertyName' | 'reservedPropertyName'
  readonly propertyName: PropertyName
}

/** A key of rows or of inline elements. */
export type IdentityKeyName = 'compositeKey' | 'elementKey'

export type KeyMemberError =
  | { readonly code: 'identityKeyReservedIdMember'; readonly key: IdentityKeyName }
  | {
      readonly code: 'identityKeyDuplicateMember' | 'identityKeyUnknownMember'
      readonly key: IdentityKeyName
      readonly propertyId: PropertyId
    }
  | {
      readonly code: 'identityKeyMemberTypeUnsupported'
      readonly key: IdentityKeyName
      readonly propertyId: PropertyId
      readonly propertyName: PropertyName
    }
  | {
      readonly code: 'compositeKeyMemberHintUnsupported' | 'elementKeyMemberHintNotMasterData'
      readonly propertyName: PropertyName
    }

/** The type is a single entry and has a composite key. */
export type IdentityConflictError = { readonly code: 'identityModeConflict'; readonly typeName: DomainTypeName }

export type ElementPropertyHintError = {
  readonly code: 'elementPropertyHintUnsupported'
  readonly propertyName: PropertyName
  readonly bindingHint: BindingHint
}

/** A fault of a domain type that can be told from its declaration alone. */
export type DomainTypeStructuralError = DomainTypeDiagnostic &
  (
    | { readonly code: 'duplicatePropertyId'; readonly propertyId: PropertyId }
    | PropertyNameError
    | TypeRefusalError
    | KeyMemberError
    | IdentityConflictError
    | ElementPropertyHintError
  )

/** An edit would leave the type with these faults. */
export type InvalidDomainTypeStructure = {
  readonly kind: 'invalidDomainTypeStructure'
  readonly errors: readonly DomainTypeStructuralError[]
}

export const DomainTypeError = {
  structural: (...errors: readonly DomainTypeStructuralError[]): InvalidDomainTypeStructure => ({
    kind: 'invalidDomainTypeStructure',
    errors,
  }),
}
