import type { ParameterBindingError } from './binding-issues.ts'

/** The value that a binding gives its field has not the field's type. */
export type BindingSlotIssue = {
  readonly kind: 'bindingSlotIssue'
  readonly cause: Extract<ParameterBindingError, { readonly code: 'valueTypeMismatch' | 'bindingTypeIncompatible' }>
  /** The action property whose program holds the binding. */
  readonly actionProperty?: string
  /** The resource is an action itself, and its request holds the binding. */
  readonly inRootRequest?: true
  /** The binding itself has been reported with this very cause. */
  readonly reusesAuthoredCause?: true
}
