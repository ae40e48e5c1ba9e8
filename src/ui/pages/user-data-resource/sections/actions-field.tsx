import type { DecodedList } from '#core/editing/resources/user-data/decode-targets.ts'
import { propertiesTaking } from '#core/editing/resources/user-data/player-rows.ts'
import { withFieldBinding } from '#core/editing/resources/user-data/replace-bindings.ts'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import { joinSentences, NameList } from '#core/messages/name-list.ts'
import type { ActionTransformParameter } from '#core/model/action-transforms/transform-parameter.ts'
import { TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import type {
  TransformDecodeBinding,
  TransformDecodeEntry,
} from '#core/model/bindings/user-data/transform-decode-binding.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { transformDecodeArgumentSource } from '#core/rows/binding-analysis/targets/decode-targets.ts'
import type { ActionCategory } from '#core/values/types/property-type.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { RemoveButton } from '#ui/pages/master-data-resource/fields/list-field.tsx'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { SourceField } from '#ui/pages/resource/source-field.tsx'
import { candidateOfCall } from '#ui/pages/transform-call/transform-calls.ts'
import { TransformSelect, useDelegationCandidates } from '#ui/pages/transform-call/transform-select.tsx'
import { type EntryPart, PartRow } from '#ui/pages/user-data-resource/part-row.tsx'
import type { PlayerEditing } from '#ui/pages/user-data-resource/player-editing.ts'
import { SentenceRow } from '#ui/pages/user-data-resource/sentence-row.tsx'
import { useBindingText } from '#ui/pages/user-data-resource/use-binding-text.ts'
import { DecodedListRow, elementPropertyText } from './decoded-list-row.tsx'
import type { PlayerFieldProps } from './plain-fields.tsx'

/** A list of actions: those that a transform has made become elements of a list. */
export function ActionsField({ editing, field: { slot, path, category, lists } }: PlayerFieldProps<'actions'>) {
  const t = useTranslate()
  const { isEditable, question, rows, edit, propertyText } = editing
  const bindingText = useBindingText(editing.question)
  const transformOf = useTransforms()
  const binding = question.resource.declaredBindings.getPreferredByParameterName(path)
  const put = (next: TransformDecodeBinding | undefined) => edit((shown) => withFieldBinding(shown, path, next))
  const [first] = lists
  const targetMountPath = rows?.mountPath.kind === 'local' ? rows.mountPath : undefined

  const entryText = (entry: TransformDecodeEntry, { targetPropertyId }: TransformDecodeBinding): string => {
    const list = lists.find(({ property }) => property.id === targetPropertyId)
    const values = entry.arguments.flatMap(({ parameterName, source }) =>
      source.kind === 'static'
        ? []
        : [
            t('pages:userDataResourceEditor.goesInto', {
              value: parameterName,
              property: elementPropertyText(list, source.propertyId, t),
            }),
          ],
    )
    return t('pages:userDataResourceEditor.recognized', {
      transform: transformOf(entry)?.name ?? formatUnresolvedId(t, entry.target.transformId),
      list: propertyText(targetPropertyId),
      values: values.length === 0 ? t('pages:userDataResourceEditor.nothingYet') : NameList.format(t, values),
    })
  }
  const sentence = () => {
    if (binding?.kind !== 'transformDecode') return binding && bindingText(binding)
    return binding.entries.length === 0
      ? t('pages:userDataResourceEditor.nothingYet')
      : joinSentences(
          t,
          binding.entries.map((entry) => entryText(entry, binding)),
        )
  }
  return (
    <SentenceRow
      slot={slot}
      path={path}
      isEditable={isEditable}
      sentence={sentence()}
      additions={
        first === undefined || targetMountPath === undefined
          ? []
          : [
              {
                label: t('pages:userDataResourceEditor.fillList'),
                onAdd: () =>
                  put({
                    kind: 'transformDecode',
                    parameterName: slot.name,
                    targetMountPath,
                    targetPropertyId: first.property.id,
                    entries: [],
                  }),
              },
            ]
      }
      onRemove={() => put(undefined)}
    >
      {binding?.kind === 'transformDecode' && (
        <RecognizedActions
          editing={editing}
          path={path}
          category={category}
          lists={lists}
          binding={binding}
          onChange={put}
        />
      )}
    </SentenceRow>
  )
}

function useTransforms() {
  const candidates = useDelegationCandidates()
  return ({ target }: TransformDecodeEntry) => candidateOfCall(candidates, { target })?.transform
}

type RecognizedActionsProps = {
  editing: PlayerEditing
  path: string
  category: ActionCategory
  lists: readonly DecodedList[]
  binding: TransformDecodeBinding
  onChange: (binding: TransformDecodeBinding) => void
}

function RecognizedActions({ editing, path, category, lists, binding, onChange }: RecognizedActionsProps) {
  const t = useTranslate()
  const transformOf = useTransforms()
  const { isEditable } = editing
  const { entries, targetPropertyId } = binding
  const list = lists.find(({ property }) => property.id === targetPropertyId)
  const change = (index: number, entry: TransformDecodeEntry | undefined) =>
    onChange({ ...binding, entries: entries.flatMap((each, at) => (at === index ? (entry ?? []) : [each])) })
  const label = t('pages:userDataResourceEditor.transform')
  const select = (entry: TransformDecodeEntry | undefined, onChoose: (entry: TransformDecodeEntry) => void) => (
    <SourceField source="actionTransformRef">
      <TransformSelect
        label={label}
        call={{ target: entry?.target ?? TransformTarget.unselected() }}
        category={category}
        isEditable={isEditable}
        onChoose={({ packageId, transform }) =>
          onChoose({ target: TransformTarget.selected(packageId, transform.id), arguments: [] })
        }
      />
    </SourceField>
  )
  return (
    <>
      <DecodedListRow
        editing={editing}
        path={path}
        lists={lists}
        chosen={targetPropertyId}
        onChoose={({ property }) => onChange({ ...binding, targetPropertyId: property.id })}
      />
      {entries.map((entry, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: one transform may stand in several entries
        <div key={index}>
          <FieldRow
            field={{ path: `${path}[${index}]` }}
            label={label}
            level={1}
            end={isEditable && <RemoveButton name={label} onRemove={() => change(index, undefined)} />}
          >
            {isEditable ? (
              select(entry, (next) => change(index, next))
            ) : (
              <span className="py-1">{transformOf(entry)?.name}</span>
            )}
          </FieldRow>
          {transformOf(entry)
            ?.parameters.toArray()
            .map((parameter) => (
              <ArgumentRow
                key={parameter.name}
                editing={editing}
                path={`${path}[${index}].${parameter.name}`}
                list={list}
                parameter={parameter}
                entry={entry}
                onChange={(next) => change(index, next)}
              />
            ))}
        </div>
      ))}
      {isEditable && (
        <FieldRow field={{ path: `${path}[${entries.length}]` }} label={label} level={1}>
          {select(undefined, (entry) => onChange({ ...binding, entries: [...entries, entry] }))}
        </FieldRow>
      )}
    </>
  )
}

type ArgumentRowProps = {
  editing: PlayerEditing
  path: string
  list: DecodedList | undefined
  parameter: ActionTransformParameter
  entry: TransformDecodeEntry
  onChange: (entry: TransformDecodeEntry) => void
}

function ArgumentRow({ editing, path, list, parameter, entry, onChange }: ArgumentRowProps) {
  const t = useTranslate()
  const { name, description, type } = parameter
  const given = transformDecodeArgumentSource(type)
  const part: EntryPart = entry.arguments.find(({ parameterName }) => parameterName === name)?.source ?? {
    kind: 'skip',
  }
  return (
    <PartRow
      slot={{ name, description: { en: description, ja: description, ko: description } }}
      path={path}
      level={2}
      isEditable={editing.isEditable}
      type={given.kind === 'value' ? given.type : undefined}
      part={part}
      options={propertiesForArgument(given, list).map((property) => ({ value: property.id, label: property.name }))}
      propertyText={(id) => elementPropertyText(list, id, t)}
      onChange={(next) => {
        const others = entry.arguments.filter(({ parameterName }) => parameterName !== name)
        const own = next.kind === 'skip' ? [] : [{ parameterName: name, source: next }]
        onChange({ ...entry, arguments: [...others, ...own] })
      }}
    />
  )
}

function propertiesForArgument(
  given: ReturnType<typeof transformDecodeArgumentSource>,
  list: DecodedList | undefined,
): readonly DomainTypeProperty[] {
  const properties = list?.elementProperties ?? []
  if (given.kind === 'value') return propertiesTaking(given.type, properties)
  return given.kind === 'reference' ? properties.filter(({ type }) => type.kind === 'ref') : []
}
