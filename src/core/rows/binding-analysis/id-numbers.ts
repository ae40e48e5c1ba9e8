import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { KvxActionName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'

export type IntegerType = Extract<PrimitiveType, 'int32' | 'int64'>

/** A field of whole numbers that takes the id of a row. */
export type IdNumberField = {
  readonly type: IntegerType
  readonly fieldPath: BindingParameterPath
  /** The model, or the action whose request has the field. */
  readonly holder: KvxResourceLocation | { readonly actionName: KvxActionName | UnverifiedKvxActionName }
}

/** The number for which the id of a row stands; nothing for a text, and for a number that the type cannot hold. */
export function numberOfId(id: string, type: IntegerType): number | undefined {
  const number = Number(id)
  return String(number) === id && PrimitiveType.validateValue(number, type) === undefined ? number : undefined
}
