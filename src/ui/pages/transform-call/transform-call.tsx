/*
 * Draws the arguments of a transform call as rows, and recurses where an argument is a call
 * itself. The called transform is looked up among the candidates of the package, each of its
 * parameters gets its rows, and arguments that match no parameter follow as stray rows. The call
 * is not kept here: an edit in a nested call makes a new invocation, which each outer level wraps
 * again until the owner's onChange gets the whole call. The one local state is whether a row waits
 * for a property to be chosen.
 */
import { useState } from 'react'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type {
  ActionTransformParameter,
  ActionTransformParameterCollection,
} from '#core/model/action-transforms/transform-parameter.ts'
import type {
  PropertySource,
  TransformArgumentSource,
  TransformInvocation,
} from '#core/model/bindings/transform-invocation.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import { type ParameterType, PropertyType } from '#core/values/types/property-type.ts'
import type { SearchableOption } from '#ui/kit/fields/option-filter.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { PropertyField } from '#ui/pages/resource/property-field.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import { SourceField } from '#ui/pages/resource/source-field.tsx'
import { TextValueEditor } from '#ui/pages/value-editors/text-value-editor.tsx'
import type { CommitMode } from '#ui/pages/value-editors/value-editor.ts'
import { argumentFrom } from './argument-sources.ts'
import { ParameterValue } from './parameter-value.tsx'
import { candidateOfCall, retarget, upsertArgument } from './transform-calls.ts'
import { TransformSelect, useDelegationCandidates } from './transform-select.tsx'

/** The properties that arguments can read, and what the owner of the call calls them. */
export type ReadableProperties<Property extends PropertySource> = {
  /** Those that a parameter of a transform in that package takes. Called when a list opens. */
  readonly choicesFor: (type: ParameterType, calledPackageId: PackageId) => readonly PropertyOption<Property>[]
  /**
   * Has to agree with the value of the options from choicesFor: the property field gets this key
   * as its present value and reports the value of a chosen option back.
   */
  readonly keyOf: (source: Property) => string
  readonly labelOf: (source: Property) => string
}

type PropertyOption<Property extends PropertySource> = SearchableOption & {
  readonly name: string
  readonly source: Property
}

type TransformCallProps<Property extends PropertySource> = {
  call: TransformInvocation<Property>
  properties: ReadableProperties<Property>
  /** Of the call, for findings. */
  scope: string
  isEditable: boolean
  onChange: (call: TransformInvocation<Property>) => void
  /** For pages on which each change counts at once. */
  commitOn?: CommitMode | undefined
  level?: number
}

/** A row for each parameter of the called transform; what is handed over may be a call itself. */
export function TransformCallEditor<Property extends PropertySource>(props: TransformCallProps<Property>) {
  const { call, onChange, scope, isEditable, level = 0 } = props
  // Undefined when no transform is selected yet, and also when the selected one is not among the
  // candidates. Then no rows appear, not even for arguments that the call still holds.
  const selected = candidateOfCall(useDelegationCandidates(), call)
  if (selected === undefined) return null
  const { parameters } = selected.transform
  // The row key holds the transform as well as the parameter. Choosing another transform with a
  // parameter of the same name therefore mounts a new row, and a half-finished property choice is
  // not carried over.
  return (
    <>
      {parameters.toArray().map((parameter) => (
        <ArgumentRows
          {...props}
          key={`${selected.key}/${parameter.name}`}
          parameter={parameter}
          calledPackageId={selected.packageId}
          source={call.arguments.find(({ parameterName }) => parameterName === parameter.name)?.source}
          onChange={(source) => onChange(upsertArgument(call, parameter.name, source))}
        />
      ))}
      <StrayArguments
        call={call}
        parameters={parameters}
        scope={scope}
        level={level}
        onRemove={isEditable ? (name) => onChange(upsertArgument(call, name, undefined)) : undefined}
      />
    </>
  )
}

type StrayArgumentsProps = {
  call: { readonly arguments: readonly { readonly parameterName: TransformParameterName }[] }
  /** Of the called transform. */
  parameters: ActionTransformParameterCollection
  scope: string
  level?: number
  /**
   * Undefined leaves the remove button out, which is how the row looks where the call cannot be
   * edited.
   */
  onRemove: ((name: TransformParameterName) => void) | undefined
}

/** What the called transform does not take: it can only be taken away. */
export const StrayArguments = ({ call, parameters, scope, level = 0, onRemove }: StrayArgumentsProps) =>
  call.arguments
    .filter(({ parameterName }) => !parameters.hasName(parameterName))
    .map(({ parameterName: name }) => (
      <FieldRow
        key={name}
        field={{ scope, path: name }}
        label={name}
        level={level}
        end={onRemove && <RemoveButton name={name} onRemove={() => onRemove(name)} />}
      />
    ))

/**
 * One argument takes the place of the whole call. An undefined source in onChange takes that
 * argument out of the call.
 */
type ArgumentRowsProps<Property extends PropertySource> = Omit<TransformCallProps<Property>, 'call' | 'onChange'> & {
  parameter: ActionTransformParameter
  calledPackageId: PackageId
  source: TransformArgumentSource<Property> | undefined
  onChange: (source: TransformArgumentSource<Property> | undefined) => void
}

const TEXT: CatalogSchemaType = { kind: 'primitive', primitiveType: 'string' }

function ArgumentRows<Property extends PropertySource>(props: ArgumentRowsProps<Property>) {
  const { parameter, calledPackageId, source, onChange, properties, scope, isEditable, commitOn, level = 0 } = props
  const { name, type, required, description } = parameter
  // True from the moment a property is asked for without a clear match until the list closes or
  // another source is chosen. The stored argument is untouched meanwhile, so closing the list
  // without a choice brings the old source back into view.
  const [isChoosing, setIsChoosing] = useState(false)
  // A list is judged by its elements, so a list of an action type can be filled by a transform
  // call just as a single one can.
  const category = PropertyType.actionCategory(type.kind === 'list' ? type.elementType : type)
  // The category settles which sources are offered. Without one these are static, domainProperty
  // and placeholder; with one they are actionLiteral, domainProperty and actionTransformRef.
  const fixed = category === undefined ? 'static' : 'actionLiteral'
  // The pending choice wins over what is stored, so the property list can show while a static
  // value is still in place. With nothing stored the row starts as the fixed kind with a null
  // value.
  const kind = isChoosing ? 'domainProperty' : (source?.kind ?? fixed)
  // Left out during a pending choice, so that the rows of the old nested call do not stand below
  // an open property list.
  const nested = !isChoosing && source?.kind === 'actionTransformRef' ? source.invocation : undefined
  const read = source?.kind === 'domainProperty' ? source : undefined
  // Wraps the changed inner call as the argument of this level. A change in a call two levels down
  // passes through here twice before it reaches the owner.
  const changeNested = (invocation: TransformInvocation<Property>) =>
    onChange({ kind: 'actionTransformRef', invocation })
  const fitting = () => properties.choicesFor(type, calledPackageId)
  // For a parameter called title and the offered properties title and label, title is handed over
  // at once. If label is the only one offered, it is taken despite its name. With label and note
  // nothing is stored, and the list opens for a person to choose. Going back to the fixed kind
  // gives an undefined source, which removes the argument.
  function choose(next: TransformArgumentSource['kind']) {
    const chosen = argumentFrom(next, name, fitting)
    // Set for both outcomes, so that picking another source during a pending choice also ends that
    // choice.
    setIsChoosing(chosen.kind === 'toChoose')
    if (chosen.kind === 'given') onChange(chosen.source)
  }
  return (
    <>
      <FieldRow field={{ scope, path: name }} label={name} tip={description} isRequired={required} level={level}>
        {isEditable ? (
          <SourceField
            source={kind}
            sources={() => [
              { source: fixed },
              { source: 'domainProperty', isUnavailable: fitting().length === 0 },
              { source: category === undefined ? 'placeholder' : 'actionTransformRef' },
            ]}
            onChooseSource={choose}
          >
            {(kind === 'static' || kind === 'actionLiteral') && (
              <ParameterValue
                label={name}
                type={type}
                declaringPackageId={calledPackageId}
                value={source !== undefined && 'value' in source ? source.value : null}
                onChange={(value) => onChange(value === null ? undefined : { kind, value })}
                commitOn={commitOn}
              />
            )}
            {kind === 'placeholder' && source?.kind === 'placeholder' && (
              <TextValueEditor
                label={name}
                type={TEXT}
                value={source.value}
                onChange={(value) => onChange({ ...source, value: String(value ?? '') })}
                commitOn={commitOn}
              />
            )}
            {kind === 'domainProperty' && (
              <PropertyField
                value={read && properties.keyOf(read)}
                valueLabel={read && properties.labelOf(read)}
                optionsOf={fitting}
                onChoose={(key) => {
                  // The key is looked up in choices that are worked out anew; a key that none of
                  // them has changes nothing.
                  const chosen = fitting().find(({ value }) => value === key)
                  if (chosen !== undefined) onChange(chosen.source)
                }}
                defaultOpen={isChoosing}
                onClose={() => setIsChoosing(false)}
              />
            )}
            {nested !== undefined && category !== undefined && (
              <TransformSelect
                label={name}
                call={nested}
                category={category}
                onChoose={(candidate) => changeNested(retarget(nested, candidate))}
                isEditable
              />
            )}
          </SourceField>
        ) : (
          <ArgumentText source={source} properties={properties} />
        )}
      </FieldRow>
      {nested !== undefined && category !== undefined && (
        <TransformCallEditor
          call={nested}
          properties={properties}
          scope={`${scope}/${name}`}
          isEditable={isEditable}
          onChange={changeNested}
          commitOn={commitOn}
          level={level + 1}
        />
      )}
    </>
  )
}

type ArgumentTextProps<Property extends PropertySource> = Pick<ArgumentRowsProps<Property>, 'source' | 'properties'>

/** What is handed over, where nobody can change it. */
function ArgumentText<Property extends PropertySource>({ source, properties }: ArgumentTextProps<Property>) {
  const t = useTranslate()
  const candidates = useDelegationCandidates()
  if (source === undefined) return <span className="py-1 text-muted">{t('pages:resource.notSet')}</span>
  // A nested call is named by its transform. If that is not selected or not found, there is no
  // name, and just the label of the kind is left to see.
  const called = source.kind === 'actionTransformRef' ? candidateOfCall(candidates, source.invocation) : undefined
  const value = 'value' in source ? source.value : called?.transform.name
  const text = source.kind === 'domainProperty' ? properties.labelOf(source) : value
  // A string is printed as it is and other values as JSON, for example a list as [1,2]. A static
  // value gets no kind label.
  return (
    <span className="min-w-0 select-text break-words py-1">
      {typeof text === 'string' ? text : JSON.stringify(text)}
      {source.kind !== 'static' && (
        <span className="ml-2 text-muted">{t(`pages:resource.source.kind.${source.kind}`)}</span>
      )}
    </span>
  )
}
