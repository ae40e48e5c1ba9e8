import type { ComponentType, ReactNode } from 'react'
import type { FormField } from '#core/catalog/schema/form-schema.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import type { Bindings } from './binding-editing.ts'

export type BindingFieldProps = {
  readonly field: FormField
  readonly path: BindingParameterPath
  /** What fills the field, or something around it or inside it. */
  readonly bindings: Bindings
  readonly level?: number
  /** In place of the field's own name, for the elements of a list. */
  readonly label?: string
  readonly note?: string | undefined
  /** Takes the element out of its list. */
  readonly end?: ReactNode
}

/** A field with others inside it, each of which `Field` draws. */
export type HolderFieldProps<Type> = BindingFieldProps & {
  readonly type: Type
  readonly Field: ComponentType<BindingFieldProps>
}
