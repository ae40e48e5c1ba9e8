import { useContext } from 'react'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { getUICompatibleMountPropertiesPerKey } from '#core/editing/bindings/key-compatibility.ts'
import { type LoaderValue, loaderValues } from '#core/editing/resources/user-data/loader-values.ts'
import type { PlayerField } from '#core/editing/resources/user-data/player-fields.ts'
import { keysInRecord } from '#core/editing/resources/user-data/record-keys.ts'
import { withFieldBinding } from '#core/editing/resources/user-data/replace-bindings.ts'
import { fieldText } from '#core/messages/labels/catalog-names.ts'
import { languageOf } from '#core/messages/language.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import { resolveFixedKeysFromMount } from '#core/model/bound-resources/master-links.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { KvxServiceName } from '#core/values/names/catalog-names.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { Button } from '#ui/kit/button.tsx'
import { Input } from '#ui/kit/fields/input.tsx'
import { Section } from '#ui/kit/layout/section.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { NameValue } from '#ui/pages/master-data-resource/fields/name-value.tsx'
import { FieldRow, FieldRowContext } from '#ui/pages/resource/field-row.tsx'
import { PropertyField } from '#ui/pages/resource/property-field.tsx'
import { RemoveButton } from '#ui/pages/resource/remove-button.tsx'
import { SourceField } from '#ui/pages/resource/source-field.tsx'
import type { PlayerEditing } from '#ui/pages/user-data-resource/player-editing.ts'
import { useBindingText } from '#ui/pages/user-data-resource/use-binding-text.ts'
import { PropertyValueEditor } from '#ui/pages/value-editors/property-value-editor.tsx'
import { isTextKey, type KeySource, keyFrom, keySourceOf, propertiesForKey } from './key-sources.ts'

type KeysSectionProps = { editing: PlayerEditing }

/** By what the game finds the record of a player. */
export function KeysSection({ editing }: KeysSectionProps) {
  const t = useTranslate()
  const { question, model, rows, fields } = editing
  const { bound, catalog, resource } = question
  const { location, linkedMasterResourceId } = resource
  const keys = model === undefined ? [] : keysInRecord(model)
  const shown = fields.filter((field) => field.kind === 'key')
  const ofLoader = model === undefined ? [] : loaderValues(model, catalog)
  if (shown.length + ofLoader.length === 0) return null
  const fixed = resolveFixedKeysFromMount({ linkedMasterResourceId, pkg: bound.pkg.structure, catalog, location })
  const properties =
    rows && getUICompatibleMountPropertiesPerKey({ bound, mountPath: rows.mountPath, catalog, location, keys })
  return (
    <Section
      title={t('pages:userDataResourceEditor.keys')}
      count={shown.length + ofLoader.length}
      testId="keys-section"
    >
      {shown.map((field) => {
        const { name } = field.slot
        const fromMaster = fixed?.kind === 'success' ? fixed.value.get(name) : undefined
        return fromMaster === undefined ? (
          <KeyRow key={name} editing={editing} field={field} properties={properties?.get(name) ?? []} />
        ) : (
          <MasterKeyRow key={name} editing={editing} field={field} binding={fromMaster} />
        )
      })}
      {ofLoader.map((value) => (
        <LoaderValueRow key={value.path} editing={editing} value={value} />
      ))}
    </Section>
  )
}

/** No rows decide about it, so that it has no other source. */
function LoaderValueRow({ editing, value }: KeysSectionProps & { value: LoaderValue }) {
  const t = useTranslate()
  const { isEditable, question, edit } = editing
  const { path, primitiveType, defaultValue } = value
  const bound = question.resource.declaredBindings.getPreferredByParameterName(path)
  const present = bound?.kind === 'static' ? bound.value : defaultValue
  const put = (next: ValueBinding | undefined) => edit((shown) => withFieldBinding(shown, path, next))
  return (
    <FieldRow
      field={{ path }}
      label={path}
      tip={t('pages:userDataResourceEditor.loaderValue')}
      end={isEditable && bound !== undefined && <RemoveButton name={path} onRemove={() => put(undefined)} />}
    >
      <PropertyValueEditor
        label={path}
        type={{ kind: 'primitive', primitiveType }}
        value={present}
        onChange={(next) => put({ kind: 'static', parameterName: path, value: next })}
        disabled={!isEditable}
      />
    </FieldRow>
  )
}

type KeyProps = KeysSectionProps & { field: PlayerField<'key'> }

function MasterKeyRow({ editing, field: { slot, path }, binding }: KeyProps & { binding: ValueBinding }) {
  const t = useTranslate()
  const text = fieldText(slot, languageOf(useLanguage()))
  const { isEditable, question, edit } = editing
  const { bound, resource } = question
  /** From the time before the data belonged to the master data. */
  const own: ValueBinding | undefined = resource.declaredBindings.getPreferredByParameterName(path)
  const isFilledTwice = own !== undefined && own.kind !== 'skip'
  const master = resource.linkedMasterResourceId && bound.pkg.masterDataResources.get(resource.linkedMasterResourceId)
  const bindingText = useBindingText({ bound, resource: master ?? resource })
  return (
    <FieldRow
      field={{ path }}
      {...text}
      end={
        isEditable &&
        isFilledTwice && (
          <RemoveButton name={text.label} onRemove={() => edit((shown) => withFieldBinding(shown, path, undefined))} />
        )
      }
    >
      {isFilledTwice && <span className="py-1">{t('pages:userDataResourceEditor.severalValues')}</span>}
      <span className="min-w-0 select-text break-words py-1">
        {bindingText(binding)}
        <span className="ml-2 text-muted">{t('pages:userDataResourceEditor.fromMaster')}</span>
      </span>
    </FieldRow>
  )
}

type KeyRowProps = KeyProps & { properties: readonly DomainTypeProperty[] }

const KeyRow = (props: KeyRowProps) => (
  <FieldRow field={{ path: props.field.path }} {...fieldText(props.field.slot, languageOf(useLanguage()))}>
    <KeyValue {...props} />
  </FieldRow>
)

function KeyValue({ editing, field, properties }: KeyRowProps) {
  const t = useTranslate()
  const { isEditable, question, rows, edit, optionsOf } = editing
  const { slot, path } = field
  const bindingText = useBindingText(question)
  const bindings = question.resource.declaredBindings.toArray().filter(({ parameterName }) => parameterName === path)
  const [binding, ...others] = bindings
  const put = (next: ValueBinding | undefined) => edit((shown) => withFieldBinding(shown, path, next))
  const sourceOf = (id: string) => rows && BindingSource.direct(rows.mountPath, PropertyId.trusted(id))
  const choose = (source: KeySource) => {
    const next = keyFrom(source, field, { mountPath: rows?.mountPath, properties })
    if (next !== undefined) put(next)
  }
  if (others.length > 0) {
    return (
      <>
        <span className="py-1">{t('pages:userDataResourceEditor.severalValues')}</span>
        <div className="flex flex-wrap gap-1">
          {isEditable &&
            bindings.map((each, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the same value may be there twice
              <Button key={index} size="small" onClick={() => put(each)} testId="keep-binding">
                {t('pages:userDataResourceEditor.keep', { value: bindingText(each) })}
              </Button>
            ))}
        </div>
      </>
    )
  }
  if (!isEditable) {
    return (
      <span className="select-text break-words py-1">
        {binding === undefined ? t('pages:resource.notSet') : bindingText(binding)}
      </span>
    )
  }
  const property = binding?.kind === 'domainProperty' || binding?.kind === 'domainPropertyKey' ? binding : undefined
  return (
    <SourceField
      source={keySourceOf(binding)}
      sources={() => [
        { source: 'domainProperty', isUnavailable: properties.length === 0 },
        ...(isTextKey(slot.type)
          ? [
              {
                source: 'domainPropertyKey' as const,
                isUnavailable: propertiesForKey('domainPropertyKey', properties).length === 0,
              },
            ]
          : []),
        { source: 'static' },
        { source: 'skip' },
      ]}
      onChooseSource={choose}
    >
      {property !== undefined && (
        <PropertyField
          value={BindingSource.getPropertyId(property.source)}
          valueLabel={bindingText({ kind: 'domainProperty', parameterName: path, source: property.source })}
          optionsOf={() => optionsOf(propertiesForKey(property.kind, properties))}
          onChoose={(id) => {
            const source = sourceOf(id)
            if (source !== undefined) put({ ...property, source })
          }}
        />
      )}
      {binding?.kind === 'domainPropertyKey' && (
        <Input
          aria-label={t('pages:userDataResourceEditor.textBehind')}
          placeholder={t('pages:userDataResourceEditor.textBehind')}
          value={binding.suffix}
          onChange={(event) => put({ ...binding, suffix: event.target.value })}
          testId="key-suffix"
        />
      )}
      {binding?.kind === 'static' && (
        <FixedKey
          type={slot.type}
          service={question.resource.location.service}
          value={binding.value}
          onChange={(value) => put({ ...binding, value })}
        />
      )}
    </SourceField>
  )
}

type FixedKeyProps = {
  type: CatalogSchemaType
  /** Of the record, whose entries a key may name. */
  service: KvxServiceName
  value: StaticValue
  onChange: (value: StaticValue) => void
}

function FixedKey({ type, service, value, onChange }: FixedKeyProps) {
  const { label } = useContext(FieldRowContext)
  return type.kind === 'keyRef' ? (
    <NameValue
      location={{ service, modelName: type.targetModel }}
      value={String(value ?? '')}
      onChange={(name) => onChange(name ?? '')}
    />
  ) : (
    <PropertyValueEditor label={label} type={type} value={value} onChange={onChange} />
  )
}
