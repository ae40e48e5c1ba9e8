/*
 * Edits a call of an action transform within a master data resource, with a row for each parameter
 * of the called transform. The call is not stored here: it comes in as a prop, and a change leaves
 * through `onChange`. Where an argument is itself a call, `TransformCall` and `ArgumentRows` draw
 * each other one level deeper, and on the way up each level wraps the inner call into its own
 * argument, so that the outermost `onChange` receives the whole. `TransformSelect` picks what is
 * called, and `ArgumentText` replaces the fields where nothing can be edited.
 */
import { useMemo } from 'react'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { ActionTransformParameter } from '#core/model/action-transforms/transform-parameter.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import {
  type ResourcePropertySource,
  type TransformArgumentSource,
  type TransformInvocation,
  TransformTarget,
} from '#core/model/bindings/transform-invocation.ts'
import type { BindableProperty } from '#core/rows/binding-analysis/choices/bindable-properties.ts'
import {
  ActionTransformArgumentMatcher,
  ProjectRefTargetCompatibility,
} from '#core/transforms/transform-checks/arguments/ref-compatibility.ts'
import { type ActionCategory, type ParameterType, PropertyType } from '#core/values/types/property-type.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import {
  candidateOfCall,
  type DelegationCandidate,
  delegationCandidatesOf,
  filterCandidatesByCategory,
  retarget,
  upsertArgument,
} from '#ui/pages/domain-type/actions/transform-calls.ts'
import type { RowProperties } from '#ui/pages/master-data-resource/fields/binding-editing.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { FieldRow } from '#ui/pages/resource/field-row.tsx'
import { PropertyField } from '#ui/pages/resource/property-list.tsx'
import { SourceField } from '#ui/pages/resource/source-field.tsx'
import { parameterSchemaType } from '#ui/pages/value-editors/parameter-schema-type.ts'
import { PropertyValueEditor } from '#ui/pages/value-editors/property-value-editor.tsx'
import { TextValueEditor } from '#ui/pages/value-editors/text-value-editor.tsx'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'

type Call = TransformInvocation<ResourcePropertySource>
type ArgumentSource = TransformArgumentSource<ResourcePropertySource>

type TransformCallProps = {
  call: Call
  category: ActionCategory
  rows: RowProperties
  /** Of the program, for findings. */
  scope: string
  isEditable: boolean
  onChange: (call: Call) => void
  /**
   * How deep the call is nested: 0 for the outermost, one more for a call inside an argument.
   */
  level?: number
}

/** Which transform is called, with a row for each of its parameters; what is handed over may be a call itself. */
export function TransformCall(props: TransformCallProps) {
  const { call, category, rows, scope, isEditable, onChange, level = 0 } = props
  const { project, pkg } = usePackagePage()
  const candidates = useMemo(() => delegationCandidatesOf(project, pkg.id), [project, pkg.id])
  const selected = candidateOfCall(candidates, call)
  // The rows follow the parameters of the transform, not the arguments of the call: a parameter
  // without an argument still gets a row, and an argument that no parameter names gets none. If no
  // candidate matches the call, nothing is drawn. The key includes the candidate, so choosing
  // another transform mounts fresh rows even where parameter names are the same.
  return selected?.transform.parameters
    .toArray()
    .map((parameter) => (
      <ArgumentRows
        key={`${selected.key}/${parameter.name}`}
        parameter={parameter}
        candidate={selected}
        candidates={candidates}
        source={call.arguments.find(({ parameterName }) => parameterName === parameter.name)?.source}
        onChange={(source) => onChange(upsertArgument(call, parameter.name, source))}
        category={category}
        rows={rows}
        scope={scope}
        isEditable={isEditable}
        level={level}
      />
    ))
}

type TransformSelectProps = Pick<TransformCallProps, 'category' | 'isEditable'> & {
  label: string
  /** What is called now. */
  call: { readonly target: TransformTarget }
  /**
   * Gets the candidate, not a call; the caller turns it into one, as `ArgumentRows` does with
   * `retarget`.
   */
  onChoose: (candidate: DelegationCandidate) => void
  defaultOpen?: boolean
}

/**
 * Looks up the current target among all candidates and narrows by category only for the options. A
 * target of another category is therefore still found, and its name still shows when the field
 * cannot be edited.
 */
export function TransformSelect({ label, call, category, onChoose, isEditable, defaultOpen }: TransformSelectProps) {
  const t = useTranslate()
  const { project, pkg } = usePackagePage()
  const nameOf = usePackageDisplayNameLookup()
  const candidates = useMemo(() => delegationCandidatesOf(project, pkg.id), [project, pkg.id])
  const selected = candidateOfCall(candidates, call)
  if (!isEditable) return <span className="py-1">{selected?.transform.name}</span>
  return (
    <SearchableSelect
      value={selected?.key}
      options={filterCandidatesByCategory(candidates, category).map(({ key, packageId, packageName, transform }) => ({
        value: key,
        label: transform.name,
        description: nameOf(packageId) ?? packageName,
      }))}
      onValueChange={(key) => {
        const chosen = candidates.find((candidate) => candidate.key === key)
        if (chosen !== undefined) onChoose(chosen)
      }}
      placeholder={t('pages:domainTypeEditor.actionTransform.choose')}
      searchPlaceholder={t('pages:domainTypeEditor.delegatedActions.searchTargets')}
      emptyText={t('pages:domainTypeEditor.delegatedActions.noTargetFound')}
      aria-label={label}
      portaled
      {...(defaultOpen !== undefined && { defaultOpen })}
      testId="transform-target"
    />
  )
}

type ArgumentRowsProps = Omit<TransformCallProps, 'call' | 'onChange'> & {
  parameter: ActionTransformParameter
  candidate: DelegationCandidate
  candidates: readonly DelegationCandidate[]
  source: ArgumentSource | undefined
  onChange: (source: ArgumentSource | undefined) => void
  level: number
}

const TEXT: CatalogSchemaType = { kind: 'primitive', primitiveType: 'string' }
/**
 * Where a nested call begins: without arguments, its target still to be chosen.
 */
const UNSELECTED: Call = { target: TransformTarget.unselected(), arguments: [] }

function ArgumentRows(props: ArgumentRowsProps) {
  const { parameter, candidate, candidates, source, onChange, rows, scope, isEditable, level } = props
  const { name, type, required, description } = parameter
  // A list is judged by its elements, so a parameter that takes a list of actions is offered the
  // same kinds of source as one that takes a single action. The whole `type` still decides which
  // properties fit.
  const element = type.kind === 'list' ? type.elementType : type
  const actionCategory = PropertyType.actionCategory(element)
  const fitting = useFittingProperties(candidate, type, rows)
  const fixed = actionCategory === undefined ? 'static' : 'actionLiteral'
  // An argument that is not set appears as the fixed kind. For a text parameter without a source,
  // `kind` is 'static' and the editor gets null; clearing the editor leads back to the same state,
  // because null is reported as undefined.
  const kind = source?.kind ?? fixed
  const nested = source?.kind === 'actionTransformRef' ? source.invocation : undefined
  // Puts the changed inner call back into this argument; the `onChange` of the parent then puts
  // the argument into the outer call.
  const changeNested = (invocation: Call) => onChange({ kind: 'actionTransformRef', invocation })
  // Changing the kind drops the former value. A placeholder starts as empty text and a nested call
  // without a target, while going back to the fixed kind reports undefined, which means that no
  // argument is set.
  function choose(next: ArgumentSource['kind']) {
    if (next === 'actionTransformRef') changeNested(UNSELECTED)
    else if (next === 'placeholder') onChange({ kind: next, value: '' })
    else if (next === 'domainProperty') {
      // A property named like the parameter comes first, then whichever fits first. For a
      // parameter `amount`, the choices `id` and `amount` give `amount`, while `id` and `count`
      // give `id`. If nothing fits, the argument stays as it was.
      const chosen = fitting().find(({ propertyName }) => `${propertyName}` === name) ?? fitting()[0]
      if (chosen !== undefined) onChange({ kind: next, source: chosen.source })
    } else onChange(undefined)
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
              { source: actionCategory === undefined ? 'placeholder' : 'actionTransformRef' },
            ]}
            onChooseSource={choose}
          >
            {(kind === 'static' || kind === 'actionLiteral') && (
              <PropertyValueEditor
                label={name}
                type={parameterSchemaType(type)}
                value={source !== undefined && 'value' in source ? source.value : null}
                onChange={(value) => onChange(value === null ? undefined : { kind, value })}
                compact
              />
            )}
            {source?.kind === 'placeholder' && (
              <TextValueEditor
                label={name}
                type={TEXT}
                value={source.value}
                onChange={(value) => onChange({ ...source, value: String(value ?? '') })}
                compact
              />
            )}
            {source?.kind === 'domainProperty' && (
              <PropertyField
                value={BindingSource.identityKey(source.source)}
                valueLabel={rows.labelOf(source.source)}
                optionsOf={() => rows.optionsOf(fitting())}
                onChoose={(key) => {
                  // The list hands back an identity key, so the property is looked up again to get
                  // its source. A key that no longer fits changes nothing.
                  const chosen = fitting().find(({ identityKey }) => identityKey === key)
                  if (chosen !== undefined) onChange({ kind: 'domainProperty', source: chosen.source })
                }}
              />
            )}
            {nested !== undefined && actionCategory !== undefined && (
              <TransformSelect
                label={name}
                call={nested}
                category={actionCategory}
                onChoose={(candidate) => changeNested(retarget(nested, candidate))}
                isEditable
              />
            )}
          </SourceField>
        ) : (
          <ArgumentText source={source} candidates={candidates} rows={rows} />
        )}
      </FieldRow>
      {nested !== undefined && actionCategory !== undefined && (
        <TransformCall
          call={nested}
          category={actionCategory}
          rows={rows}
          scope={scope}
          isEditable={isEditable}
          onChange={changeNested}
          level={level + 1}
        />
      )}
    </>
  )
}

type ArgumentTextProps = Pick<ArgumentRowsProps, 'source' | 'candidates' | 'rows'>

/** What is handed over, where nobody can change it. */
function ArgumentText({ source, candidates, rows }: ArgumentTextProps) {
  const t = useTranslate()
  if (source === undefined) return <span className="py-1 text-muted">{t('pages:resource.notSet')}</span>
  // Candidates are needed only for a nested call, which is shown by the name of its transform. If
  // none matches, `text` stays undefined and just the label of the kind appears.
  const called = source.kind === 'actionTransformRef' ? candidateOfCall(candidates, source.invocation) : undefined
  const value = 'value' in source ? source.value : called?.transform.name
  const text = source.kind === 'domainProperty' ? rows.labelOf(source.source) : value
  // Strings are shown as they are and other values as JSON, so a list of 1 and 2 reads [1,2]. The
  // kind is added except for static values, which speak for themselves.
  return (
    <span className="min-w-0 select-text break-words py-1">
      {typeof text === 'string' ? text : JSON.stringify(text)}
      {source.kind !== 'static' && (
        <span className="ml-2 text-muted">{t(`pages:resource.source.kind.${source.kind}`)}</span>
      )}
    </span>
  )
}

/** The properties that the transform takes there; looked for when a list opens. */
function useFittingProperties(
  { packageId }: DelegationCandidate,
  type: ParameterType,
  rows: RowProperties,
): () => readonly BindableProperty[] {
  const { project } = usePackagePage()
  return () => {
    // Two packages matter here: that of the called transform, given to the matcher, and the one
    // that declares the property, given with each check. The matcher is built anew on each call of
    // the returned function, so drawing a row that never asks for properties costs no search.
    const matcher = new ActionTransformArgumentMatcher(new ProjectRefTargetCompatibility(project), packageId)
    return rows
      .offered()
      .filter(({ propertyType, declaringPackageId }) => matcher.property(propertyType, type, declaringPackageId))
  }
}
