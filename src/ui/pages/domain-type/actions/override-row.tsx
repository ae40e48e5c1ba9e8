import { useState } from 'react'
import type { ParameterOverrideChange } from '#core/editing/domain-type/commands/delegated-actions.ts'
import type { OverridableParameter, OverridableParameters } from '#core/editing/domain-type/views/action-targets.ts'
import type { PropertyView } from '#core/editing/domain-type/views/read-view.ts'
import { canPassHostProperty } from '#core/model/compiled-types/delegated-actions/delegated-action-parameters.ts'
import type { ParameterOverride } from '#core/model/domain-types/actions/delegated-action.ts'
import type { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { type LateText, useLateText } from '#ui/kit/status/error-wording-context.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useUnfinishedEntry } from '#ui/shell/navigation/use-unfinished-entry.ts'
import { Choice } from './choice.tsx'
import { typedAs } from './entered-values.ts'
import { ListEntries, RemoveButton } from './list-entries.tsx'
import {
  draftOfSource,
  emptyDraft,
  type OverrideDraft,
  offeredKinds,
  overrideChangesOf,
  overrideParameterOptions,
  type RowDraft,
  withParameter,
} from './override-drafts.ts'
import { PropertyField, ValueField } from './value-fields.tsx'

type OverrideRowProps = {
  methodName: string
  rowId: string
  /** Absent for a row that was just added. */
  override: ParameterOverride | undefined
  parameters: OverridableParameters
  /** Those of all rows. */
  takenNames: ReadonlySet<string>
  hostProperties: readonly PropertyView[]
  disabled: boolean
  /** Stores what is complete; gives the reason when that is refused. */
  update: (changes: readonly ParameterOverrideChange[]) => LateText | undefined
  /** The row is stored for the parameter, or no longer needed. */
  onSettled: (storedAs?: KvxActionParameterName) => void
}

const NEW_ROW: RowDraft = { parameterName: '', source: emptyDraft('static') }

/** One parameter and what fills it. As long as a part is missing, nothing of it is stored. */
export function DelegatedActionOverrideRow(props: OverrideRowProps) {
  const { methodName, rowId, override, parameters, takenNames, hostProperties, disabled, update, onSettled } = props
  const t = useTranslate()
  const [draft, setDraft] = useState<RowDraft | null>(null)
  const sayNow = useLateText()
  const [refusal, setRefusal] = useState<LateText>()
  const stored = override && { parameterName: override.parameterName, source: draftOfSource(override.source) }
  const { parameterName, source } = draft ?? stored ?? NEW_ROW
  const parameterOf = (name: string): OverridableParameter | undefined =>
    parameters.status === 'resolved' ? parameters.overridableParameters.find((known) => known.name === name) : undefined
  const parameter = parameterOf(parameterName)
  const { options, stale } = overrideParameterOptions(parameterName, parameters, takenNames)
  const kinds = offeredKinds(parameter, source.kind)
  useUnfinishedEntry({
    label: `${methodName}: ${parameterName}`,
    isUnfinished: draft !== null && draft.parameterName !== '',
    discard: () => setDraft(null),
  })

  function change(next: RowDraft) {
    const changes = overrideChangesOf(next, {
      parameter: parameterOf(next.parameterName),
      hostProperties,
      formerName: override?.parameterName,
    })
    const refused = changes && update(changes)
    const isStored = changes !== undefined && refused === undefined
    setRefusal(() => refused)
    setDraft(isStored ? null : next)
    if (isStored) onSettled(changes[0].parameterName)
  }
  function remove() {
    if (override !== undefined) update([{ parameterName: override.parameterName, source: null }])
    onSettled()
  }
  const changeSource = (next: OverrideDraft) => change({ parameterName, source: next })
  const names = stale === undefined ? options : [stale, ...options]
  return (
    <div className="flex flex-col gap-1">
      <div className="grid grid-cols-[minmax(0,4fr)_112px_minmax(0,6fr)_24px] items-start gap-1 @max-[512px]/page:grid-cols-[minmax(0,1fr)_112px_24px]">
        <Choice
          label={t('pages:domainTypeEditor.delegatedActions.overrides.parameter')}
          value={parameterName}
          options={names.map((name) => ({ value: name, label: name }))}
          placeholder={t('pages:domainTypeEditor.delegatedActions.overrides.chooseParameter')}
          disabled={disabled}
          onChoose={(name) => change(withParameter({ parameterName, source }, name, parameterOf(name)))}
          testId={`override-parameter-${rowId}`}
        />
        <Choice
          label={t('pages:domainTypeEditor.delegatedActions.overrides.kind')}
          value={source.kind}
          options={kinds.map((kind) => ({ value: kind, label: t(`pages:domainTypeEditor.valueSource.${kind}`) }))}
          disabled={disabled || parameterName === ''}
          onChoose={(kind) => changeSource(emptyDraft(kind))}
        />
        <div className="min-w-0 @max-[512px]/page:order-1 @max-[512px]/page:col-span-2">
          <SourceEditor
            source={source}
            parameter={parameter}
            hostProperties={hostProperties}
            disabled={disabled || parameterName === ''}
            onChange={changeSource}
            label={parameterName}
          />
        </div>
        <RemoveButton
          disabled={disabled}
          onRemove={remove}
          testId={`delegated-action-override-remove-${methodName}-${rowId}`}
        />
      </div>
      {refusal !== undefined && <DiagnosticText severity="error">{sayNow(refusal)}</DiagnosticText>}
      {refusal === undefined && draft !== null && hasContent(draft.source) && (
        <DiagnosticText severity="warning">
          {t('pages:domainTypeEditor.delegatedActions.overrides.unfinished', {
            type: parameter?.type.typeString ?? parameterName,
          })}
        </DiagnosticText>
      )}
    </div>
  )
}

/** Somebody has entered something that is not complete; an empty row needs no words. */
const hasContent = (source: OverrideDraft): boolean =>
  source.kind === 'listEntries' || ('value' in source && source.value.text !== '')

type SourceEditorProps = {
  label: string
  source: OverrideDraft
  parameter: OverridableParameter | undefined
  hostProperties: readonly PropertyView[]
  disabled: boolean
  onChange: (source: OverrideDraft) => void
}

function SourceEditor({ label, source, parameter, hostProperties, disabled, onChange }: SourceEditorProps) {
  const fieldProps = { label, disabled, testId: `override-value-${label}` }
  switch (source.kind) {
    case 'static':
      return (
        <ValueField
          {...fieldProps}
          value={source.value}
          type={parameter && typedAs(parameter.type)}
          onChange={(value) => onChange({ kind: 'static', value })}
        />
      )
    case 'actionLiteral':
      return (
        <ValueField
          {...fieldProps}
          value={source.value}
          type="string"
          onChange={(value) => onChange({ kind: 'actionLiteral', value })}
        />
      )
    case 'domainProperty':
      return (
        <PropertyField
          {...fieldProps}
          propertyId={source.propertyId}
          properties={hostProperties.filter(
            (property) => parameter === undefined || canPassHostProperty(property, parameter.type),
          )}
          currentName={hostProperties.find(({ id }) => id === source.propertyId)?.name}
          onChange={(propertyId) => onChange({ kind: 'domainProperty', propertyId })}
        />
      )
    case 'listEntries':
      return (
        <ListEntries
          entries={source.entries}
          element={parameter?.listElement}
          properties={hostProperties}
          disabled={disabled}
          onChange={(entries) => onChange({ kind: 'listEntries', entries })}
        />
      )
  }
}
