import type { KvxModelName } from '#core/values/names/catalog-names.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'
import type { PropertyType } from '#core/values/types/property-type.ts'

/** Where a value goes: from a row into a catalog field, or from the backend back into a row. */
export type BindingDirection = 'domainToKvx' | 'kvxToDomain'

/** In which direction bound values go. */
export const FIELD_DIRECTIONS = {
  masterData: 'domainToKvx',
  userData: 'kvxToDomain',
  /** A key is sent to find the player's record. */
  userDataKey: 'domainToKvx',
  decodedElement: 'kvxToDomain',
} as const satisfies Record<string, BindingDirection>

/** How a value of one type becomes one of the other. */
export type BindingConversion = {
  readonly kind:
    | 'same'
    | 'widening'
    | 'enumSubset'
    | 'enumAsString'
    | 'timestampAsEpoch'
    | 'keyAsRef'
    | 'zuqAsString'
    | 'refAsString'
    | 'reservedIdAsInteger'
}

/** Why a binding whose types fit is not written all the same. */
export type UnwrittenReason =
  | {
      readonly kind:
        | 'listElementConversion'
        | 'timestampToString'
        | 'stringToTimestamp'
        | 'zuqRefBindingRequired'
        /** The field lies inside an element of a list. */
        | 'insideListElement'
        /** The field takes only some words, and each row has its own text. */
        | 'wordsDecide'
    }
  /** Choices of the property that the field may not take. */
  | { readonly kind: 'choicesUnknown'; readonly values: readonly string[] }

export type BindingIncompatibility =
  | {
      readonly kind: 'kindMismatch'
      readonly expected: 'list' | 'enum' | 'primitive' | 'verifyAction' | 'consumeAction' | 'acquireAction'
      readonly actual: PropertyType['kind']
    }
  | {
      readonly kind: 'innerModelRequiresNestedBindings' | 'modelArrayRequiresDecodeBinding' | 'zuqRequiresZuqMount'
    }
  | { readonly kind: 'zuqRefRequiresRefOrString'; readonly actual: PropertyType['kind'] }
  | {
      readonly kind: 'primitiveMismatch'
      readonly kvxPrimitive: PrimitiveType
      readonly domainPrimitive: PrimitiveType
    }
  | {
      readonly kind: 'keyRefRequiresStringKey'
      readonly targetModel: KvxModelName
      readonly targetKeyType: PrimitiveType
    }
  | { readonly kind: 'refRequiresStringSlot'; readonly kvxPrimitive: PrimitiveType }
  | { readonly kind: 'enumValuesMissing'; readonly values: readonly string[] }

/** Whether a domain property can feed a catalog field, or take its value. */
export type BindingTypeGrade =
  | { readonly kind: 'usable'; readonly conversion: BindingConversion }
  | { readonly kind: 'unwritten'; readonly reason: UnwrittenReason }
  | { readonly kind: 'incompatible'; readonly reason: BindingIncompatibility }
