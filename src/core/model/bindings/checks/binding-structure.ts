import { ElementProjectionBinding } from '#core/model/bindings/user-data/element-projection-binding.ts'
import { ModelArrayDecodeBinding } from '#core/model/bindings/user-data/model-array-decode-binding.ts'
import { TransformDecodeBinding } from '#core/model/bindings/user-data/transform-decode-binding.ts'
import { ZuqRefBinding } from '#core/model/bindings/user-data/zuq-ref-binding.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import { assertNever } from '#core/values/invariant.ts'
import { BindingStructuralError } from './structural-error.ts'

const NONE: readonly BindingStructuralError[] = []

/** What is wrong with the binding by itself. */
export function collectStructuralErrors(binding: ValueBinding): readonly BindingStructuralError[] {
  switch (binding.kind) {
    case 'zuqRef':
      return ZuqRefBinding.collectStructuralErrors(binding)
    case 'modelArrayDecode':
      return ModelArrayDecodeBinding.collectStructuralErrors(binding)
    case 'elementProjection':
      return ElementProjectionBinding.collectStructuralErrors(binding)
    case 'transformDecode':
      return TransformDecodeBinding.collectStructuralErrors(binding)
    case 'domainProperties': {
      if (binding.sources.length > 0) return NONE
      const required = { bindingKind: binding.kind, collection: 'sources' } as const
      return [BindingStructuralError.requiredCollectionEmpty(binding.parameterName, required)]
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
      return assertNever(binding)
  }
}
