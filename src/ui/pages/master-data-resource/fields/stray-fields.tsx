import { useContext } from 'react'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import { BindingEditingContext, type Bindings } from './binding-editing.ts'
import { BindingText } from './binding-text.tsx'
import { useFieldGroups } from './field-groups.ts'

const TEXT: CatalogSchemaType = { kind: 'primitive', primitiveType: 'string' }

type StrayFieldsProps = {
  /** Of fields that the backend does not have, or no more. */
  names: readonly string[]
  bindings: Bindings
  onRemove: (name: string) => void
}

/** What a resource or a request holds for such fields. It can only be taken away. */
export function StrayFields({ names, bindings, onRemove }: StrayFieldsProps) {
  const { scope, isEditable } = useContext(BindingEditingContext)
  const groupOf = useFieldGroups(bindings)
  return names.map((name) => (
    <FieldRow
      key={name}
      field={{ scope, path: name }}
      label={name}
      end={isEditable && <RemoveButton name={name} onRemove={() => onRemove(name)} />}
    >
      {groupOf(name).map((binding) => (
        <BindingText key={binding.parameterName} binding={binding} type={TEXT} name={name} />
      ))}
    </FieldRow>
  ))
}
