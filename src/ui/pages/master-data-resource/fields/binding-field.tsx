import { memo } from 'react'
import type { BindingFieldProps } from './binding-field-props.ts'
import { InnerModelField } from './inner-model-field.tsx'
import { ListField } from './list-field.tsx'
import { ScalarField } from './scalar-field.tsx'

/** One field of a model or request with all that stands inside it. It is drawn again only when something of it changes. */
export const BindingField = memo(function BindingField(props: BindingFieldProps) {
  const { type } = props.field
  if (type.kind === 'innerModel') return <InnerModelField {...props} type={type} Field={BindingField} />
  if (type.kind === 'array') return <ListField {...props} type={type} Field={BindingField} />
  return <ScalarField {...props} />
})
