import { ElementProjectionBinding } from '#core/model/bindings/user-data/element-projection-binding.ts'
import { ModelArrayDecodeBinding } from '#core/model/bindings/user-data/model-array-decode-binding.ts'
import {
  TransformDecodeBinding,
  type TransformDecodeEntry,
} from '#core/model/bindings/user-data/transform-decode-binding.ts'
import { ZuqRefBinding } from '#core/model/bindings/user-data/zuq-ref-binding.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import { assertNever } from '#core/values/invariant.ts'
import { BindingStructuralError } from './structural-error.ts'

const NONE: readonly BindingStructuralError[] = []

export const collectStructuralErrors = (binding: ValueBinding): readonly BindingStructuralError[] =>
  collectStructuralMutationErrors(undefined, binding)

/**
 * The errors that an edit of the binding adds; a previous binding of another kind explains none. `settledEntries` are
 * the previous entries that those of a transform decoder continue.
 */
export function collectStructuralMutationErrors(
  previous: ValueBinding | undefined,
  next: ValueBinding,
  settledEntries?: readonly (TransformDecodeEntry | undefined)[],
): readonly BindingStructuralError[] {
  switch (next.kind) {
    case 'zuqRef':
      return ZuqRefBinding.collectMutationErrors(previous?.kind === next.kind ? previous : undefined, next)
    case 'modelArrayDecode':
      return ModelArrayDecodeBinding.collectMutationErrors(previous?.kind === next.kind ? previous : undefined, next)
    case 'elementProjection':
      return ElementProjectionBinding.collectMutationErrors(previous?.kind === next.kind ? previous : undefined, next)
    case 'transformDecode':
      return TransformDecodeBinding.collectMutationErrors(
        previous?.kind === next.kind ? previous : undefined,
        next,
        settledEntries,
      )
    case 'domainProperties': {
      if (next.sources.length > 0 || (previous?.kind === next.kind && previous.sources.length === 0)) return NONE
      const required = { bindingKind: next.kind, collection: 'sources' } as const
      return [BindingStructuralError.requiredCollectionEmpty(next.parameterName, required)]
    }
    case 'static':
    case 'domainProperty':
    case 'skip':
    case 'resourceKey':
    case 'placeholder':
    case 'expression':
    case 'domainPropertyKey':
      return NONE
    default:
      return assertNever(next)
  }
}
