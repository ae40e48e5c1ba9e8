/*
 * Edits a field whose list of actions is read by a `transformDecode` binding: each entry names a
 * transform and says, parameter by parameter, what becomes of the argument. `ActionsField` puts
 * the binding into sentences, offers an empty one as an addition, and supplies `RecognizedActions`
 * for the details. There a change in an argument first yields a new entry and then a new binding,
 * which goes up through `onChange`, so the given binding itself stays untouched.
 */
import type { DecodedList } from '#core/editing/resources/user-data/decode-targets.ts'
import type { PlayerField } from '#core/editing/resources/user-data/player-fields.ts'
import { propertiesTaking } from '#core/editing/resources/user-data/player-rows.ts'
import { formatUnresolvedId } from '#core/messages/labels.ts'
import { joinSentences } from '#core/messages/name-list.ts'
import type { ActionTransformParameter } from '#core/model/action-transforms/transform-parameter.ts'
import { TransformTarget } from '#core/model/bindings/transform-invocation.ts'
import type {
  TransformDecodeBinding,
  TransformDecodeEntry,
} from '#core/model/bindings/user-data/transform-decode-binding.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { transformDecodeArgumentSource } from '#core/rows/binding-analysis/targets/decode-targets.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import { SourceField } from '#ui/pages/resource/source-field.tsx'
import { candidateOfCall } from '#ui/pages/transform-call/transform-calls.ts'
import { TransformSelect, useDelegationCandidates } from '#ui/pages/transform-call/transform-select.tsx'
import { partOfAction, withActionPart, withEntry } from '#ui/pages/user-data-resource/entry-parts.ts'
import { PartRow } from '#ui/pages/user-data-resource/part-row.tsx'
import type { PlayerEditing } from '#ui/pages/user-data-resource/player-editing.ts'
import { destinationsText, SentenceRow } from '#ui/pages/user-data-resource/sentence-row.tsx'
import { DecodedListRow, elementPropertyText } from './decoded-list-row.tsx'
import type { PlayerFieldProps } from './plain-fields.tsx'

/** A list of actions: those that a transform has made become elements of a list. */
export function ActionsField({ editing, field }: PlayerFieldProps<'actions'>) {
  const t = useTranslate()
  const { rows, propertyText } = editing
  const { slot, lists } = field
  const transformOf = useTransforms()
  // Preset as the target of a new binding; `DecodedListRow` lets a person take another list later.
  // With no list, or with rows that are not mounted locally, no addition is offered, since the
  // binding needs both a target property and a mount path.
  const [first] = lists

  const entryText = (entry: TransformDecodeEntry, { targetPropertyId }: TransformDecodeBinding): string => {
    const list = lists.find(({ property }) => property.id === targetPropertyId)
    // Only arguments that go into a property have a destination. With `item` put into a property
    // and `count` fixed to 3, the sentence names `item` alone. Arguments that are left out do not
    // occur here, because `withActionPart` removes them from the entry.
    const destinations = entry.arguments.flatMap(({ parameterName, source }) =>
      source.kind === 'static'
        ? []
        : [{ value: parameterName, property: elementPropertyText(list, source.propertyId, t) }],
    )
    return t('pages:userDataResourceEditor.recognized', {
      transform: transformOf(entry)?.name ?? formatUnresolvedId(t, entry.target.transformId),
      list: propertyText(targetPropertyId),
      values: destinationsText(t, destinations),
    })
  }
  return (
    <SentenceRow
      editing={editing}
      field={field}
      sentenceOf={(binding) => {
        // A binding of another kind gets no sentence from here, which differs from a binding of
        // this kind that has no entries yet: that one gets a text of its own.
        if (binding.kind !== 'transformDecode') return undefined
        if (binding.entries.length === 0) return t('pages:userDataResourceEditor.nothingYet')
        return joinSentences(
          t,
          binding.entries.map((entry) => entryText(entry, binding)),
        )
      }}
      additions={
        first === undefined || rows?.mountPath.kind !== 'local'
          ? []
          : [
              {
                label: t('pages:userDataResourceEditor.fillList'),
                binding: {
                  kind: 'transformDecode',
                  parameterName: slot.name,
                  targetMountPath: rows.mountPath,
                  targetPropertyId: first.property.id,
                  entries: [],
                },
              },
            ]
      }
      partsOf={(binding, put) =>
        binding.kind === 'transformDecode' && (
          <RecognizedActions editing={editing} field={field} binding={binding} onChange={put} />
        )
      }
    />
  )
}

/**
 * The hook reads the candidates once and returns a plain function, which may be called in loops
 * and callbacks where a hook may not. The result is undefined when no candidate matches the
 * target, so each caller needs an answer for that case.
 */
function useTransforms() {
  const candidates = useDelegationCandidates()
  return ({ target }: TransformDecodeEntry) => candidateOfCall(candidates, { target })?.transform
}

type RecognizedActionsProps = {
  editing: PlayerEditing
  field: PlayerField<'actions'>
  binding: TransformDecodeBinding
  onChange: (binding: TransformDecodeBinding) => void
}

function RecognizedActions({ editing, field, binding, onChange }: RecognizedActionsProps) {
  const t = useTranslate()
  const { path, category, lists } = field
  const transformOf = useTransforms()
  const { isEditable } = editing
  const { entries, targetPropertyId } = binding
  // Undefined when the field has no list for the stored property. The argument rows are then still
  // shown but have no properties to offer.
  const list = lists.find(({ property }) => property.id === targetPropertyId)
  // Covers replacing, removing and adding. With the entries a and b, index 0 and undefined leave
  // b, index 1 and c give a and c, and index 2 and c give a, b and c.
  const change = (index: number, entry: TransformDecodeEntry | undefined) => onChange(withEntry(binding, index, entry))
  const label = t('pages:userDataResourceEditor.transform')
  // Serves the existing entries as well as the blank row, which passes no entry and so starts with
  // an unselected target. A choice starts with empty arguments, since the former ones are keyed by
  // the parameter names of the former transform.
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
  // The list comes first, then the entries with one row for each parameter, then a blank row if
  // the package is editable. An entry whose transform is not found keeps its own row but gets no
  // parameter rows. The blank row has the path of the next index, so with two entries it stands at
  // `[2]`, where the entry chosen in it will be.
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
          {select(undefined, (entry) => change(entries.length, entry))}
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
  /**
   * Receives the whole entry with one argument changed, not the argument alone.
   */
  onChange: (entry: TransformDecodeEntry) => void
}

function ArgumentRow({ editing, path, list, parameter, entry, onChange }: ArgumentRowProps) {
  const t = useTranslate()
  const { name, description, type } = parameter
  // Decides both what the argument can be compared with and where it can go. Only the kind 'value'
  // carries a type; for others `PartRow` gets none and does not offer a fixed value as a source.
  const given = transformDecodeArgumentSource(type)
  // A parameter has a single description, so the same text fills all three languages of the slot.
  return (
    <PartRow
      slot={{ name, description: { en: description, ja: description, ko: description } }}
      path={path}
      level={2}
      isEditable={editing.isEditable}
      type={given.kind === 'value' ? given.type : undefined}
      part={partOfAction(entry, name)}
      options={propertiesForArgument(given, list).map((property) => ({ value: property.id, label: property.name }))}
      propertyText={(id) => elementPropertyText(list, id, t)}
      onChange={(part) => onChange(withActionPart(entry, name, part))}
    />
  )
}

/**
 * Picks the properties of a list element that an argument may go into. The row offers exactly
 * these, and when none is left it marks the property source as unavailable.
 */
function propertiesForArgument(
  given: ReturnType<typeof transformDecodeArgumentSource>,
  list: DecodedList | undefined,
): readonly DomainTypeProperty[] {
  // Without a list there is nothing to choose from, whatever the argument is.
  const properties = list?.elementProperties ?? []
  if (given.kind === 'value') return propertiesTaking(given.type, properties)
  // For a reference each property of kind 'ref' counts, without a look at what it refers to.
  // Arguments that are neither a value nor a reference fit no property.
  return given.kind === 'reference' ? properties.filter(({ type }) => type.kind === 'ref') : []
}
