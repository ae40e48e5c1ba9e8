import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ModelKey } from '#core/catalog/models/model-key-chain.ts'
import type { KeyProperties } from '#core/editing/bindings/key-compatibility.ts'
import type { KeyStates } from '#core/editing/resources/create/key-proposals.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { KeyBindingState } from '#core/rows/binding-analysis/choices/key-bindings.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { DialogForm } from '#ui/kit/dialogs/use-dialog-form.ts'
import { FormField, FormItem, FormMessage } from '#ui/kit/fields/form-field.tsx'
import { Input } from '#ui/kit/fields/input.tsx'
import { SearchableSelect } from '#ui/kit/fields/searchable-select.tsx'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '#ui/kit/fields/select.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { keyKinds, keyOfKind, keyOfProperty } from './key-choices.ts'

type KeyFieldsProps = {
  /** Holds only what differs from the proposal. */
  readonly form: DialogForm<{ readonly keys: KeyStates }>
  readonly choice: {
    readonly model: ModelCatalog
    readonly keys: readonly ModelKey[]
    readonly states: KeyStates
    /** Of the rows that the resource reads. */
    readonly properties: KeyProperties | undefined
  }
  readonly allowSkip: boolean
}

/** A line for each key: a value, or a property of the rows. */
export function KeyFields({ form, choice, allowSkip }: KeyFieldsProps) {
  const { model, keys, states, properties } = choice
  const language = languageOf(useLanguage())
  if (keys.length === 0) return null
  return (
    <FormField form={form} name="keys">
      <FormItem>
        {keys.map(({ fieldName, externalName }) => {
          const property = model.getProperty(fieldName)
          return (
            <KeyField
              key={fieldName}
              label={property ? fieldText({ name: fieldName, ...property }, language).label : externalName}
              name={fieldName}
              state={states.get(fieldName)}
              properties={properties?.get(fieldName) ?? []}
              allowSkip={allowSkip}
              onChange={(state) => form.setValue('keys', new Map([...form.values.keys, [fieldName, state]]))}
            />
          )
        })}
        <FormMessage />
      </FormItem>
    </FormField>
  )
}

type KeyFieldProps = {
  readonly label: string
  readonly name: KvxPropertyName
  readonly state: KeyBindingState | undefined
  readonly properties: readonly DomainTypeProperty[]
  readonly allowSkip: boolean
  readonly onChange: (state: KeyBindingState) => void
}

const KIND_LABELS = {
  domainProperty: 'dialogs:createResource.property',
  static: 'dialogs:createResource.value',
  skip: 'dialogs:createResource.leaveOut',
} as const

function KeyField({ label, name, state, properties, allowSkip, onChange }: KeyFieldProps) {
  const t = useTranslate()
  const kinds = keyKinds(properties, allowSkip)
  const kind = state?.kind ?? 'static'
  return (
    <fieldset className="flex flex-col gap-1" data-testid={`key-binding-${name}`}>
      <legend className="mb-1 font-medium">{label}</legend>
      <div className="flex gap-2">
        {kinds.length > 1 && (
          <Select value={kind} onValueChange={(next) => onChange(keyOfKind(next, properties))}>
            <SelectTrigger
              className="w-36! shrink-0"
              aria-label={t('dialogs:createResource.keySource', { key: label })}
              testId={`key-binding-${name}-kind-select`}
            >
              <SelectValue />
            </SelectTrigger>
            <SelectContent>
              {kinds.map((offered) => (
                <SelectItem key={offered} value={offered}>
                  {t(KIND_LABELS[offered])}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        )}
        {state?.kind === 'domainProperty' && (
          <SearchableSelect
            aria-label={label}
            value={state.propertyId}
            options={properties.map(({ id, name: propertyName }) => ({ value: id, label: propertyName }))}
            onValueChange={(value) => {
              const chosen = keyOfProperty(value, properties)
              if (chosen !== undefined) onChange(chosen)
            }}
            placeholder={t('dialogs:createResource.chooseProperty')}
            searchPlaceholder={t('dialogs:createResource.searchProperty')}
            emptyText={t('dialogs:createResource.noProperty')}
            testId={`key-binding-${name}-property`}
          />
        )}
        {kind === 'static' && (
          <Input
            aria-label={label}
            value={state?.kind === 'static' ? state.value : ''}
            onChange={(event) => onChange({ kind: 'static', value: event.target.value })}
            autoComplete="off"
            spellCheck={false}
            testId={`key-binding-${name}-static-input`}
          />
        )}
      </div>
    </fieldset>
  )
}
