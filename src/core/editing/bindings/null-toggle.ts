import { acceptsNull } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { hasParts } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import {
  applyNullToggleAtPath,
  type NullToggleFailure,
} from '#core/rows/binding-analysis/initial-bindings/null-toggle.ts'
import { type BindingParameterPath, isSameOrDescendantPropertyPath } from '#core/values/paths/property-path.ts'
import type { Result } from '#core/values/result.ts'

type FieldOfDraft = {
  readonly bindings: readonly RuntimeValueBinding[]
  readonly path: BindingParameterPath
  /** All fields of the model or request. */
  readonly schema: readonly CatalogSchemaSlot[]
}

/** Player data says that a field is left out by a binding that skips it. */
export const toggleUserDataInnerModelNull = (
  field: FieldOfDraft & { readonly setNull: boolean },
): Result<readonly RuntimeValueBinding[], NullToggleFailure> =>
  applyNullToggleAtPath<RuntimeValueBinding>({ ...field, representation: 'skip' })

/** Master data says it by a fixed null. */
export const toggleMasterDataNull = (
  field: FieldOfDraft & { readonly setNull: boolean },
): Result<readonly RuntimeValueBinding[], NullToggleFailure> =>
  applyNullToggleAtPath<RuntimeValueBinding>({ ...field, representation: 'staticNull' })

export type FieldPresence = {
  /** The field can be switched off and on as a whole. */
  readonly isOptionalWhole: boolean
  readonly isLeftOut: boolean
}

/** Whether a field that is filled part by part is in what is sent. */
export function fieldPresence(
  slot: CatalogSchemaSlot,
  { bindings, path }: Omit<FieldOfDraft, 'schema'>,
): FieldPresence {
  const filling = bindings.filter(({ parameterName }) => isSameOrDescendantPropertyPath(parameterName, path))
  const isLeftOut = filling.every(
    (binding) => binding.kind === 'skip' || (binding.kind === 'static' && binding.value === null),
  )
  return { isOptionalWhole: hasParts(slot.type) && acceptsNull(slot), isLeftOut }
}
