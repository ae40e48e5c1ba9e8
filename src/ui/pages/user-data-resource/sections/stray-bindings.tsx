/*
 * Finds stored bindings and projections that no field of the record accounts for, and lets each be
 * removed. Both are brought into one shape, with a function that takes the entry out of a
 * resource, so the same row serves either. That function runs on a click and works on the resource
 * `edit` passes in.
 */
import type { PlayerField } from '#core/editing/resources/user-data/player-fields.ts'
import { withFieldProjections } from '#core/editing/resources/user-data/replace-bindings.ts'
import type { UserDataProjection } from '#core/model/bindings/user-data/user-data-projection.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import type { PlayerEditing } from '#ui/pages/user-data-resource/player-editing.ts'
import { useBindingText } from '#ui/pages/user-data-resource/use-binding-text.ts'

/** The fields of which a projection can use the value. */
const PROJECTED_FIELDS: Readonly<Record<UserDataProjection['kind'], PlayerField['kind']>> = {
  keyProjection: 'key',
  arrayMembership: 'list',
}

type Stray = {
  readonly name: string
  readonly text: string
  readonly without: (shown: UserDataResource) => UserDataResource
}

/** What is stored for fields that the record does not have, or that cannot be used so. It can only be taken away. */
export function StrayBindings({ editing }: { editing: PlayerEditing }) {
  const t = useTranslate()
  const { isEditable, question, fields, edit } = editing
  const { declaredBindings, projectionBindings } = question.resource
  const bindingText = useBindingText(question)
  const kinds = new Map<string, PlayerField['kind']>(fields.map(({ path, kind }) => [path, kind]))
  const ofBindings = declaredBindings.toArray().flatMap((binding): readonly [string, Stray][] => {
    const { parameterName: name } = binding
    // Only the first part of the path is checked: a binding for `reward.count` is not listed as
    // long as the record has a field `reward`.
    if (kinds.has(BindingParameterPath.topLevelName(BindingParameterPath.trusted(name)))) return []
    // Filters by name, so several bindings under one name are removed together.
    const without = (shown: UserDataResource) => ({
      ...shown,
      declaredBindings: ValueBindingCollection.of(
        shown.declaredBindings.toArray().filter(({ parameterName }) => parameterName !== name),
      ),
    })
    return [[name, { name, text: bindingText(binding), without }]]
  })
  const ofProjections = projectionBindings.toArray().flatMap((projection): readonly [string, Stray][] => {
    const { kind, parameterName: name } = projection
    // A field that does not exist gives `undefined` here, which equals no expected kind. So a
    // projection is listed both when its field is missing and when the field has another kind,
    // such as a `keyProjection` on a list.
    if (kinds.get(name) === PROJECTED_FIELDS[kind]) return []
    const text = t('pages:userDataResourceEditor.otherUse')
    // The kind is part of the key, so a binding and a projection of the same name keep separate
    // rows: `id` and `id keyProjection`.
    return [[`${name} ${kind}`, { name, text, without: (shown) => withFieldProjections(shown, projection, []) }]]
  })
  // The map leaves one row per key, so repeated bindings of one name are drawn once, with the text
  // of the last. Bindings come before projections.
  return Array.from(new Map([...ofBindings, ...ofProjections]), ([key, { name, text, without }]) => (
    <FieldRow
      key={key}
      field={{ path: name }}
      label={name}
      end={isEditable && <RemoveButton name={name} onRemove={() => edit(without)} />}
    >
      <span className="min-w-0 select-text break-words py-1">{text}</span>
    </FieldRow>
  ))
}
