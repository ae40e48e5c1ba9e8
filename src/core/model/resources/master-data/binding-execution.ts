import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { assertNever } from '#core/values/invariant.ts'

/** Why a binding gives master data no value. */
export type MasterDataBindingRefusal = {
  /** The second one would work if the resource had rows. */
  readonly kind: 'unsupportedMasterDataBindingKind' | 'unmountedBindingUnsupported'
  readonly parameterName: string
  readonly bindingKind: RuntimeValueBinding['kind']
}

/** What the build of master data does with a binding; a deferred one waits for the keys of the referenced resource. */
export type MasterDataBindingExecution =
  | { readonly kind: 'execute' | 'defer' | 'omit'; readonly binding: RuntimeValueBinding }
  | { readonly kind: 'refused'; readonly refusal: MasterDataBindingRefusal }

export const MasterDataBindingExecution = {
  classify(binding: RuntimeValueBinding, mountState: 'mounted' | 'unmounted'): MasterDataBindingExecution {
    switch (binding.kind) {
      case 'static':
      case 'placeholder':
        return { kind: 'execute', binding }
      case 'resourceKey':
        return { kind: 'defer', binding }
      case 'skip':
        return { kind: 'omit', binding }
      case 'domainProperties':
        return refused('unsupportedMasterDataBindingKind', binding)
      case 'domainProperty':
      case 'expression':
        return mountState === 'mounted' ? { kind: 'execute', binding } : refused('unmountedBindingUnsupported', binding)
      default:
        return assertNever(binding)
    }
  },
}

const refused = (
  kind: MasterDataBindingRefusal['kind'],
  { parameterName, kind: bindingKind }: RuntimeValueBinding,
): MasterDataBindingExecution => ({ kind: 'refused', refusal: { kind, parameterName, bindingKind } })
