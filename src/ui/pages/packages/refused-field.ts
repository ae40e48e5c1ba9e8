import { DisplayError } from '#core/values/errors/display-error.ts'

/** The field of a form that an error is about; undefined when it concerns the form as a whole. */
export function refusedField<Name extends string>(error: DisplayError, names: readonly Name[]): Name | undefined {
  const cause = DisplayError.applicationError(error)
  const field = cause !== undefined && 'field' in cause ? cause.field : undefined
  return names.find((name) => name === field)
}
