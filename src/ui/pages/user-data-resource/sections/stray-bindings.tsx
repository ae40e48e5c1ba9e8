import { UserDataProjectionBindings } from '#core/model/bindings/user-data/user-data-projection.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import type { PlayerEditing } from '#ui/pages/user-data-resource/player-editing.ts'
import { useBindingText } from '#ui/pages/user-data-resource/use-binding-text.ts'

/** What is stored for fields that the record does not have. It can only be taken away. */
export function StrayBindings({ editing }: { editing: PlayerEditing }) {
  const t = useTranslate()
  const { isEditable, question, fields, edit } = editing
  const { declaredBindings, projectionBindings } = question.resource
  const bindingText = useBindingText(question)
  const known = new Set<string>(fields.map(({ path }) => path))
  const isStray = ({ parameterName }: { readonly parameterName: string }) =>
    !known.has(BindingParameterPath.topLevelName(BindingParameterPath.trusted(parameterName)))
  const strays = [
    ...declaredBindings
      .toArray()
      .filter(isStray)
      .map((binding) => ({ name: binding.parameterName, text: bindingText(binding) })),
    ...projectionBindings
      .toArray()
      .filter(isStray)
      .map(({ parameterName: name }) => ({ name, text: t('pages:userDataResourceEditor.otherUse') })),
  ]
  return [...new Map(strays.map((stray) => [stray.name, stray])).values()].map(({ name, text }) => (
    <FieldRow
      key={name}
      field={{ path: name }}
      label={name}
      end={
        isEditable && (
          <RemoveButton
            name={name}
            onRemove={() =>
              edit((shown) => ({
                ...shown,
                declaredBindings: ValueBindingCollection.of(
                  shown.declaredBindings.toArray().filter(({ parameterName }) => parameterName !== name),
                ),
                projectionBindings: UserDataProjectionBindings.of(
                  shown.projectionBindings.toArray().filter(({ parameterName }) => parameterName !== name),
                ),
              }))
            }
          />
        )
      }
    >
      <span className="min-w-0 select-text break-words py-1">{text}</span>
    </FieldRow>
  ))
}
