import type { PropertyView } from '#core/editing/domain-type/views/read-view.ts'
import { canPassAs } from '#core/model/compiled-types/delegated-actions/delegated-action-parameters.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { Input } from '#ui/kit/fields/input.tsx'
import { useDraftField } from '#ui/kit/fields/use-draft-field.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { Choice } from './choice.tsx'
import type { EnteredValue } from './entered-values.ts'
import type { SourceDraft } from './override-drafts.ts'

type ValueFieldProps = {
  label: string
  value: EnteredValue
  /** Nothing for what is written as JSON. */
  type: PrimitiveType | undefined
  disabled: boolean
  onChange: (value: EnteredValue) => void
  testId?: string
}

/** A value as text; it counts when the field is left. */
export function ValueField({ label, value, type, disabled, onChange, testId }: ValueFieldProps) {
  const { fieldProps } = useDraftField({
    value: value.text,
    commit(text) {
      onChange({ ...value, text })
      return undefined
    },
  })
  if (type === 'bool') {
    return (
      <Choice
        label={label}
        value={value.text}
        options={['true', 'false'].map((text) => ({ value: text, label: text }))}
        disabled={disabled}
        onChoose={(text) => onChange({ ...value, text })}
        testId={testId}
      />
    )
  }
  return (
    <Input
      {...fieldProps}
      aria-label={label}
      placeholder={type ?? 'JSON'}
      spellCheck={false}
      disabled={disabled}
      testId={testId}
    />
  )
}

type HostProperty = Pick<PropertyView, 'id' | 'name'>

type PropertyFieldProps = {
  label: string
  propertyId: PropertyId | undefined
  properties: readonly HostProperty[]
  /** What the present one is called when it is none of them. */
  currentName?: string | undefined
  disabled: boolean
  onChange: (id: PropertyId) => void
  testId?: string
}

export function PropertyField(props: PropertyFieldProps) {
  const { label, propertyId, properties, currentName, disabled, onChange, testId } = props
  const t = useTranslate()
  const isOffered = propertyId === undefined || properties.some(({ id }) => id === propertyId)
  const incompatible = isOffered
    ? []
    : [
        {
          value: propertyId,
          label: t('pages:domainTypeEditor.actionTransform.currentIncompatible', { name: currentName ?? propertyId }),
          isDisabled: true,
        },
      ]
  return (
    <Choice
      label={label}
      value={propertyId}
      options={[...incompatible, ...properties.map(({ id, name }) => ({ value: id, label: name }))]}
      placeholder={t('pages:domainTypeEditor.actionTransform.selectProperty')}
      disabled={disabled}
      onChoose={onChange}
      testId={testId}
    />
  )
}

type SourceFieldProps = {
  label: string
  source: SourceDraft
  type: PrimitiveType | undefined
  properties: readonly (HostProperty & Pick<PropertyView, 'type'>)[]
  disabled: boolean
  onChange: (source: SourceDraft) => void
}

/** A value or a property, with the choice between the two. */
export function SourceField({ label, source, type, properties, disabled, onChange }: SourceFieldProps) {
  const t = useTranslate()
  return (
    <div className="grid min-w-0 flex-1 grid-cols-[112px_minmax(0,1fr)] gap-1">
      <Choice
        label={t('pages:domainTypeEditor.delegatedActions.overrides.kind')}
        value={source.kind}
        options={(['static', 'domainProperty'] as const).map((kind) => ({
          value: kind,
          label: t(`pages:domainTypeEditor.valueSource.${kind}`),
        }))}
        disabled={disabled}
        onChoose={(kind) => onChange(kind === 'static' ? { kind, value: { text: '' } } : { kind })}
      />
      {source.kind === 'static' ? (
        <ValueField
          label={label}
          value={source.value}
          type={type}
          disabled={disabled}
          onChange={(value) => onChange({ kind: 'static', value })}
        />
      ) : (
        <PropertyField
          label={label}
          propertyId={source.propertyId}
          properties={properties.filter((property) => type === undefined || canPassAs(property, type))}
          currentName={properties.find(({ id }) => id === source.propertyId)?.name}
          disabled={disabled}
          onChange={(propertyId) => onChange({ kind: 'domainProperty', propertyId })}
        />
      )}
    </div>
  )
}
