import { assertNever } from '#core/values/invariant.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'

/** Lists that a binding cannot do without, by its kind. */
export type RequiredCollection =
  | { readonly bindingKind: 'domainProperties'; readonly collection: 'sources' }
  | { readonly bindingKind: 'zuqRef'; readonly collection: 'keyMappings' }
  | { readonly bindingKind: 'modelArrayDecode'; readonly collection: 'fieldMappings' }
  | { readonly bindingKind: 'transformDecode'; readonly collection: 'entries' }
  | { readonly bindingKind: 'elementProjection'; readonly collection: 'entries' | 'selectors' | 'projections' }

type RequiredCollectionEmpty = RequiredCollection & {
  readonly code: 'requiredCollectionEmpty'
  readonly parameterName: string
  readonly entryIndex?: number
}

type RequiredFieldBlank = {
  readonly code: 'requiredFieldBlank'
  readonly parameterName: string
  readonly bindingKind: 'zuqRef'
  readonly field: 'zuqFormat' | 'extractedKeyName'
  readonly entryIndex?: number
}

/** One parameter of a transform gets two arguments. */
export type DuplicateTransformArgument = {
  readonly code: 'duplicateTransformArgument'
  readonly argumentName: TransformParameterName
  /** The arguments that hold the nested call, outermost first. */
  readonly argumentPath?: readonly TransformParameterName[]
}

/**
 * A binding that is well-formed and still incomplete, or that contradicts itself or another one of its collection.
 * `entryIndex` counts from 0 in the list that the error concerns.
 */
export type BindingStructuralError =
  | RequiredCollectionEmpty
  | RequiredFieldBlank
  | {
      readonly code: 'duplicateExtractedZuqKey'
      readonly parameterName: string
      readonly extractedKeyName: string
      readonly entryIndex: number
    }
  | {
      readonly code: 'duplicateTargetProperty'
      readonly parameterName: string
      readonly bindingKind: 'modelArrayDecode' | 'elementProjection'
      readonly targetPropertyId: PropertyId
      readonly entryIndex: number
    }
  | (DuplicateTransformArgument & { readonly parameterName: string; readonly entryIndex: number })
  | { readonly code: 'duplicateBindingParameterName'; readonly parameterName: string }

export const BindingStructuralError = {
  requiredCollectionEmpty: (
    parameterName: string,
    required: RequiredCollection,
    entryIndex?: number,
  ): RequiredCollectionEmpty => ({
    code: 'requiredCollectionEmpty',
    parameterName,
    ...required,
    ...(entryIndex === undefined ? {} : { entryIndex }),
  }),

  requiredFieldBlank: (
    parameterName: string,
    field: RequiredFieldBlank['field'],
    entryIndex?: number,
  ): RequiredFieldBlank => ({
    code: 'requiredFieldBlank',
    parameterName,
    bindingKind: 'zuqRef',
    field,
    ...(entryIndex === undefined ? {} : { entryIndex }),
  }),

  /** What is merely unfinished can be saved; what contradicts itself cannot. */
  blocksSave({ code }: { readonly code: BindingStructuralError['code'] }): boolean {
    switch (code) {
      case 'requiredCollectionEmpty':
      case 'requiredFieldBlank':
        return false
      case 'duplicateExtractedZuqKey':
      case 'duplicateTargetProperty':
      case 'duplicateTransformArgument':
      case 'duplicateBindingParameterName':
        return true
      default:
        return assertNever(code)
    }
  },
}
