import type { PlayerField } from '#core/editing/resources/user-data/player-fields.ts'
import type { ZuqKeyTargetOption } from '#core/editing/resources/user-data/zuq-ref-targets.ts'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import type { ZuqKeyMapping, ZuqRefBinding } from '#core/model/bindings/user-data/zuq-ref-binding.ts'
import { evaluateZuqRefKeyMappingTarget } from '#core/rows/binding-analysis/targets/zuq-ref-targets.ts'
import { RESERVED_ID } from '#core/values/names/identifiers.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { PlayerEditing } from '#ui/pages/user-data-resource/player-editing.ts'
import { destinationsText, SentenceRow } from '#ui/pages/user-data-resource/sentence-row.tsx'
import { TargetRow } from '#ui/pages/user-data-resource/target-row.tsx'
import type { PlayerFieldProps } from './plain-fields.tsx'

/** The name of a resource, whose parts go into texts and references. */
export function NameField({ editing, field }: PlayerFieldProps<'name'>) {
  const t = useTranslate()
  const { slot, type, targets } = field
  const zuqFormat = type.zuqFormat?.format
  return (
    <SentenceRow
      editing={editing}
      field={field}
      sentenceOf={(binding) =>
        binding.kind === 'zuqRef'
          ? destinationsText(
              t,
              binding.keyMappings.map((mapping) => ({
                value: mapping.extractedKeyName,
                property: targetText(mapping, editing) ?? formatUnresolvedId(t, mapping.targetKeyPropertyId),
              })),
            )
          : undefined
      }
      additions={
        zuqFormat === undefined || targets.length === 0
          ? []
          : [
              {
                label: t('pages:userDataResourceEditor.takeApart'),
                binding: { kind: 'zuqRef', parameterName: slot.name, zuqFormat, keyMappings: [] },
              },
            ]
      }
      partsOf={(binding, put) =>
        binding.kind === 'zuqRef' && <NameParts editing={editing} field={field} binding={binding} onChange={put} />
      }
    />
  )
}

/** Known to everybody who has the name. */
const COMMON_KEYS: ReadonlySet<string> = new Set(['region', 'ownerId', 'userId'])

type NamePartsProps = {
  editing: PlayerEditing
  field: PlayerField<'name'>
  binding: ZuqRefBinding
  onChange: (binding: ZuqRefBinding) => void
}

function NameParts({ editing, field: { path, type, targets }, binding, onChange }: NamePartsProps) {
  const t = useTranslate()
  const { isEditable, optionsOf } = editing
  const { keyMappings } = binding
  const held = keyMappings.map(({ extractedKeyName }) => extractedKeyName)
  const keys = type.zuqFormat?.keys.flatMap(({ name }) => (COMMON_KEYS.has(name) ? [] : [name])) ?? []
  return [...new Set([...keys, ...held])].map((name) => {
    const mapping = keyMappings.find(({ extractedKeyName }) => extractedKeyName === name)
    const others = keyMappings.filter(({ extractedKeyName }) => extractedKeyName !== name)
    const chosen = mapping && targets.find(({ target }) => isSameTarget(target, mapping))
    const text = mapping && (targetText(mapping, editing) ?? formatUnresolvedId(t, mapping.targetKeyPropertyId))
    return (
      <TargetRow
        key={name}
        slot={{ name, description: { en: '', ja: '', ko: '' } }}
        path={`${path}.${name}`}
        level={1}
        isEditable={isEditable}
        target={text === undefined ? undefined : { key: chosen?.property.id, text }}
        options={optionsOf(targets.map(({ property }) => property))}
        onChoose={(id) => {
          const target = targets.find(({ property }) => property.id === id)?.target
          if (target !== undefined) {
            onChange({ ...binding, keyMappings: [...others, { extractedKeyName: name, ...target }] })
          }
        }}
        onRemove={() => onChange({ ...binding, keyMappings: others })}
      />
    )
  })
}

const isSameTarget = ({ targetMountPath, targetKeyPropertyId }: ZuqKeyTargetOption['target'], mapping: ZuqKeyMapping) =>
  targetKeyPropertyId === mapping.targetKeyPropertyId &&
  (targetKeyPropertyId !== RESERVED_ID || targetMountPath.typeId === mapping.targetMountPath.typeId)

/** The property of the row, which is the reference for the id of another row. */
function targetText(mapping: ZuqKeyMapping, { rows, question, propertyText }: PlayerEditing): string | undefined {
  const taken = rows && evaluateZuqRefKeyMappingTarget(mapping, rows.site, question.bound)
  return taken?.kind === 'success' ? propertyText(taken.value.id) : undefined
}
