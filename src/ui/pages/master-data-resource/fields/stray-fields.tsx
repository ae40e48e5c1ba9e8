import { useContext } from 'react'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { filledModelFields, withoutModelField } from '#core/editing/resources/edited-fields.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { RemoveButton } from '#ui/pages/master-data-resource/fields/list-field.tsx'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import type { ResourceDraft } from '#ui/pages/resource/use-resource-draft.ts'
import { BindingEditingContext } from './binding-editing.ts'
import { BindingText } from './binding-text.tsx'
import { useFieldGroups } from './field-groups.ts'

type StrayFieldsProps = {
  draft: Pick<ResourceDraft<MasterDataResource, object>, 'resource' | 'edit'>
  /** Whether the model has the field. */
  isKnown: (name: string) => boolean
}

const TEXT: CatalogSchemaType = { kind: 'primitive', primitiveType: 'string' }

/** What a resource holds for fields that the backend does not have, or no more. It can only be taken away. */
export function StrayFields({ draft: { resource, edit }, isKnown }: StrayFieldsProps) {
  const { isEditable } = useContext(BindingEditingContext)
  const groupOf = useFieldGroups(resource.declaredBindings.toArray())
  return filledModelFields(resource)
    .filter((name) => !isKnown(name))
    .map((name) => (
      <FieldRow
        key={name}
        field={{ path: name }}
        label={name}
        end={
          isEditable && <RemoveButton name={name} onRemove={() => edit((shown) => withoutModelField(shown, name))} />
        }
      >
        {groupOf(name).map((binding) => (
          <BindingText key={binding.parameterName} binding={binding} type={TEXT} name={name} />
        ))}
      </FieldRow>
    ))
}
