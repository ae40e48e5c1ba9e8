import { useMemo, useState } from 'react'
import type { HeldPropertyView } from '#core/editing/domain-type/views/read-view.ts'
import type { ActionTransformParameter } from '#core/model/action-transforms/transform-parameter.ts'
import {
  ActionTransformArgumentMatcher,
  ProjectRefTargetCompatibility,
} from '#core/transforms/transform-checks/arguments/ref-compatibility.ts'
import { type ActionCategory, PropertyType } from '#core/values/types/property-type.ts'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useUnfinishedEntry } from '#ui/shell/navigation/use-unfinished-entry.ts'
import { Choice } from './choice.tsx'
import { EnteredValue } from './entered-values.ts'
import {
  type ArgumentKind,
  candidateOfCall,
  type DelegationCandidate,
  filterCandidatesByCategory,
  fixedArgument,
  type OwnArgumentSource,
  type OwnCall,
  offeredArgumentKinds,
  parameterTypedAs,
  retarget,
  UNSELECTED_CALL,
  upsertArgument,
} from './transform-calls.ts'
import { PropertyField, ValueField } from './value-fields.tsx'

type TransformCallProps = {
  label: string
  call: OwnCall
  category: ActionCategory
  candidates: readonly DelegationCandidate[]
  /** Those of the type whose rows the arguments read. */
  properties: readonly HeldPropertyView[]
  disabled: boolean
  onChange: (call: OwnCall) => void
}

/** Which transform is called, with an argument for each of its parameters; arguments may be calls themselves. */
export function TransformCallEditor(props: TransformCallProps) {
  const { label, call, category, candidates, properties, disabled, onChange } = props
  const t = useTranslate()
  const nameOf = usePackageDisplayNameLookup()
  const selected = candidateOfCall(candidates, call)
  return (
    <div className="flex flex-col gap-1">
      <SearchableSelect
        value={selected?.key}
        options={filterCandidatesByCategory(candidates, category).map(({ key, packageId, packageName, transform }) => ({
          value: key,
          label: transform.name,
          description: nameOf(packageId) ?? packageName,
        }))}
        onValueChange={(key) => {
          const chosen = candidates.find((candidate) => candidate.key === key)
          if (chosen !== undefined) onChange(retarget(call, chosen))
        }}
        placeholder={t('pages:domainTypeEditor.actionTransform.choose')}
        searchPlaceholder={t('pages:domainTypeEditor.delegatedActions.searchTargets')}
        emptyText={t('pages:domainTypeEditor.delegatedActions.noTargetFound')}
        aria-label={label}
        disabled={disabled}
        portaled
        testId="transform-target"
      />
      {selected?.transform.parameters.toArray().map((parameter) => (
        <ArgumentRow
          key={`${selected.key}/${parameter.name}`}
          parameter={parameter}
          transformPackage={selected}
          source={call.arguments.find(({ parameterName }) => parameterName === parameter.name)?.source}
          candidates={candidates}
          properties={properties}
          disabled={disabled}
          onChange={(source) => onChange(upsertArgument(call, parameter.name, source))}
        />
      ))}
    </div>
  )
}

type ArgumentRowProps = Pick<TransformCallProps, 'candidates' | 'properties' | 'disabled'> & {
  parameter: ActionTransformParameter
  transformPackage: DelegationCandidate
  source: OwnArgumentSource | undefined
  onChange: (source: OwnArgumentSource | undefined) => void
}

function ArgumentRow(props: ArgumentRowProps) {
  const { parameter, transformPackage, source, candidates, properties, disabled, onChange } = props
  const t = useTranslate()
  const { project } = useProjectPage()
  const { name, type, required } = parameter
  const [draft, setDraft] = useState<DraftArgument | null>(null)
  const kind: ArgumentKind = draft?.kind ?? source?.kind ?? 'none'
  useUnfinishedEntry({
    label: name,
    isUnfinished: draft !== null && draft.value.text !== '',
    discard: () => setDraft(null),
  })
  const compatible = useMemo(() => {
    const matcher = new ActionTransformArgumentMatcher(
      new ProjectRefTargetCompatibility(project),
      transformPackage.packageId,
    )
    return properties
      .filter(({ property, declaration }) => matcher.property(property.type, type, declaration.packageId))
      .map(({ property }) => property)
  }, [project, transformPackage.packageId, properties, type])
  const category = PropertyType.actionCategory(type.kind === 'list' ? type.elementType : type)

  function choose(next: ArgumentKind) {
    const isTyped = next === 'static' || next === 'actionLiteral' || next === 'placeholder'
    setDraft(isTyped || next === 'domainProperty' ? { kind: next, value: { text: '' } } : null)
    if (next === 'none') onChange(undefined)
    if (next === 'actionTransformRef') onChange({ kind: next, invocation: UNSELECTED_CALL })
  }
  function enter(fixedKind: FixedKind, value: EnteredValue) {
    const complete = fixedArgument(fixedKind, value, type)
    setDraft(complete === undefined ? { kind: fixedKind, value } : null)
    if (complete !== undefined) onChange(complete)
  }
  const isFixed = kind === 'static' || kind === 'actionLiteral' || kind === 'placeholder'
  const storedValue = source !== undefined && 'value' in source ? EnteredValue.of(source.value) : { text: '' }
  const propertyId = draft === null && source?.kind === 'domainProperty' ? source.propertyId : undefined
  return (
    <div className="grid grid-cols-[minmax(0,4fr)_144px_minmax(0,6fr)] items-start gap-1">
      <span title={parameter.description} className="flex h-8 items-center gap-1 truncate">
        {name}
        {required && <span className="text-muted">*</span>}
      </span>
      <Choice
        label={t('pages:domainTypeEditor.delegatedActions.overrides.kind')}
        value={kind}
        options={offeredArgumentKinds(type, kind).map((value) => ({
          value,
          label: t(`pages:domainTypeEditor.valueSource.${value}`),
        }))}
        disabled={disabled}
        onChoose={choose}
        testId={`argument-kind-${name}`}
      />
      <div className="min-w-0">
        {isFixed && (
          <ValueField
            label={name}
            value={draft?.value ?? storedValue}
            type={kind === 'static' ? parameterTypedAs(type) : 'string'}
            disabled={disabled}
            onChange={(value) => enter(kind, value)}
            testId={`argument-value-${name}`}
          />
        )}
        {kind === 'domainProperty' && (
          <PropertyField
            label={name}
            propertyId={propertyId}
            properties={compatible}
            currentName={properties.find(({ property }) => property.id === propertyId)?.property.name}
            disabled={disabled}
            onChange={(id) => {
              setDraft(null)
              onChange({ kind, propertyId: id })
            }}
            testId={`argument-property-${name}`}
          />
        )}
        {source?.kind === 'actionTransformRef' && draft === null && category !== undefined && (
          <TransformCallEditor
            label={name}
            call={source.invocation}
            category={category}
            candidates={candidates}
            properties={properties}
            disabled={disabled}
            onChange={(invocation) => onChange({ kind: 'actionTransformRef', invocation })}
          />
        )}
      </div>
    </div>
  )
}

type FixedKind = 'static' | 'actionLiteral' | 'placeholder'

/** Chosen, but not complete yet. */
type DraftArgument = { readonly kind: FixedKind | 'domainProperty'; readonly value: EnteredValue }
