/*
 * Turns a conflict between binding paths into the validation error of one parameter. The
 * parameter's name moves from the conflict to the error, and `errorCode` folds the detailed codes
 * into three coarser ones. The detailed code stays readable inside `conflict`.
 */
import { assertNever } from '#core/values/invariant.ts'

/** Two bindings of one request write overlapping paths, or the elements of an array leave a gap. */
export type BindingPathConflict =
  | {
      readonly code:
        | 'MIXED_BINDING_CONFLICT'
        | 'ANCESTOR_DESCENDANT_BINDING_CONFLICT'
        | 'CONTAINER_SHAPE_BINDING_CONFLICT'
        | 'DUPLICATE_BINDING'
        | 'DUPLICATE_BINDING_CASE_MISMATCH'
      readonly parameterName: string
      readonly otherParameterName: string
    }
  | {
      readonly code: 'NON_CONTIGUOUS_ARRAY_INDICES'
      readonly parameterName: string
      readonly arrayPath: string
      readonly indices: readonly number[]
    }

export type BindingPathConflictError = {
  readonly kind: 'perParameter'
  readonly parameterName: string
  readonly code: 'pathConflict' | 'sparseArrayIndices' | 'duplicateBinding'
  readonly conflict: ConflictWithoutParameter<BindingPathConflict>
}

/**
 * `Conflict extends unknown` makes the type distribute over the union, so that each member loses
 * `parameterName` on its own. A plain `Omit` on the union would keep only the fields that its
 * members share, and `indices` or `otherParameterName` would be lost.
 */
type ConflictWithoutParameter<Conflict> = Conflict extends unknown ? Omit<Conflict, 'parameterName'> : never

/** The binding validation error of the parameter that the conflict names. */
export function bindingPathConflictError({
  parameterName,
  ...conflict
}: BindingPathConflict): BindingPathConflictError {
  return { kind: 'perParameter', parameterName, code: errorCode(conflict.code), conflict }
}

function errorCode(code: BindingPathConflict['code']): BindingPathConflictError['code'] {
  switch (code) {
    case 'MIXED_BINDING_CONFLICT':
    case 'ANCESTOR_DESCENDANT_BINDING_CONFLICT':
    case 'CONTAINER_SHAPE_BINDING_CONFLICT':
      return 'pathConflict'
    case 'NON_CONTIGUOUS_ARRAY_INDICES':
      return 'sparseArrayIndices'
    case 'DUPLICATE_BINDING':
    case 'DUPLICATE_BINDING_CASE_MISMATCH':
      return 'duplicateBinding'
    default:
      // The cases above cover the whole union, so `code` is narrowed to `never` here.
      return assertNever(code)
  }
}
