import type { ConditionContribution } from '#core/catalog/schema/catalog-requirement-evaluation.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { BindingSource } from './binding-source.ts'
import type { ValueBinding, ValueBindingKind } from './value-binding.ts'

/** What the conditions of catalog fields learn from a binding of each kind. */
export const BINDING_CONDITION_CONTRIBUTIONS: Readonly<Record<ValueBindingKind, ConditionContribution>> = {
  static: 'authored',
  skip: 'skip',
  domainProperty: 'computed',
  domainProperties: 'computed',
  resourceKey: 'computed',
  placeholder: 'computed',
  expression: 'computed',
  domainPropertyKey: 'computed',
  zuqRef: 'computed',
  modelArrayDecode: 'computed',
  elementProjection: 'computed',
  transformDecode: 'computed',
}

/** Whether the binding holds its value itself, as a person wrote it. */
export const isAuthoredValueBinding = ({ kind }: ValueBinding): boolean => kind === 'static' || kind === 'placeholder'

/** The sources that a binding holds; what an expression reads stands in its text. */
export function getStructuralBindingSources(binding: ValueBinding): readonly BindingSource[] {
  switch (binding.kind) {
    case 'domainProperty':
    case 'domainPropertyKey':
      return [binding.source]
    case 'domainProperties':
      return binding.sources
    case 'static':
    case 'skip':
    case 'resourceKey':
    case 'placeholder':
    case 'expression':
    case 'zuqRef':
    case 'modelArrayDecode':
    case 'elementProjection':
    case 'transformDecode':
      return []
    default:
      return assertNever(binding)
  }
}
