import type { DecodedList } from '#core/editing/resources/user-data/decode-targets.ts'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import type { PlayerEditing } from '#ui/pages/user-data-resource/player-editing.ts'
import { TargetField } from '#ui/pages/user-data-resource/target-row.tsx'

type DecodedListRowProps = {
  editing: PlayerEditing
  /** Of the field that fills the list. */
  path: string
  lists: readonly DecodedList[]
  chosen: PropertyId
  onChoose: (list: DecodedList) => void
}

/** The list whose elements are made. */
export function DecodedListRow({ editing, path, lists, chosen, onChoose }: DecodedListRowProps) {
  const t = useTranslate()
  const { isEditable, propertyText, optionsOf } = editing
  return (
    <FieldRow field={{ path: `${path}.` }} label={t('pages:userDataResourceEditor.list')} level={1}>
      <TargetField
        isEditable={isEditable}
        target={{ key: chosen, text: propertyText(chosen) }}
        options={optionsOf(lists.map(({ property }) => property))}
        onChoose={(id) => {
          const list = lists.find(({ property }) => property.id === id)
          if (list !== undefined) onChoose(list)
        }}
      />
    </FieldRow>
  )
}

export const elementPropertyText = (list: DecodedList | undefined, id: PropertyId, t: Translate): string =>
  list?.elementProperties.find((property) => property.id === id)?.name ?? formatUnresolvedId(t, id)
