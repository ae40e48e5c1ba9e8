import { useContext } from 'react'
import type { FormField } from '#core/catalog/schema/form-schema.ts'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { CatalogTypedField } from '#core/catalog/values/catalog-value.ts'
import { compatibleParameters } from '#core/editing/action-transforms/mapping-kinds.ts'
import type { ResourceOption, TransformResourceImports } from '#core/editing/action-transforms/resource-imports.ts'
import { languageOf } from '#core/messages/language.ts'
import {
  type MountedResourcePropertyMapping,
  OutputParameterMapping,
} from '#core/model/action-transforms/output-mapping.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import { OutputMappingLeaf } from '#core/transforms/requests/mapping-leaf.ts'
import { isMountedPropertyAssignable } from '#core/transforms/transform-checks/outputs/resource-key-errors.ts'
import { namedModelAt } from '#core/validation/action-targets/named-models.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { NameValue } from '#ui/pages/master-data-resource/fields/name-value.tsx'
import { FieldRowContext } from '#ui/pages/resource/field-row.tsx'
import { PropertyValueEditor } from '#ui/pages/value-editors/property-value-editor.tsx'
import { ResourceSelect } from '#ui/pages/value-editors/resource-select.tsx'
import { TextValueEditor } from '#ui/pages/value-editors/text-value-editor.tsx'
import { valueText } from '#ui/pages/value-editors/value-text.ts'
import { useModelNames } from '#ui/shell/hooks/use-thing-names.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import { OutputContext } from './output-context.ts'
import { ParameterSelect } from './parameter-select.tsx'
import { useEditing } from './transform-editing.ts'
import { useResourceLabel } from './use-resource-imports.ts'

const TEXT: CatalogSchemaType = { kind: 'primitive', primitiveType: 'string' }

/** A key of a resource that a field can take. */
type FittingKey = {
  readonly id: string
  readonly option: ResourceOption
  readonly keyName: string
  readonly mappingAt: (path: BindingParameterPath) => OutputParameterMapping
}

export const fittingKeys = (
  { mountableResourceOptions }: TransformResourceImports,
  target: CatalogTypedField,
): readonly FittingKey[] =>
  mountableResourceOptions.flatMap((option) => {
    const resourceRef = ResourceRef.fromKey(option.id)
    if (resourceRef === undefined) return []
    return option.keys
      .filter((key) => isMountedPropertyAssignable(key, target))
      .map(({ externalName }) => ({
        id: `${option.id}#${externalName}`,
        option,
        keyName: externalName,
        mappingAt: (parameterName): MountedResourcePropertyMapping => ({
          kind: 'mountedResourceProperty',
          parameterName,
          resourceRef,
          keyPropertyName: externalName,
        }),
      }))
  })

type MappedValueProps = {
  mapping: OutputParameterMapping | undefined
  field: FormField
  path: BindingParameterPath
  onChange: (mapping: OutputParameterMapping) => void
}

/** The editor for what fills a field, whatever its source. */
export function MappedValue({ mapping, field, path, onChange }: MappedValueProps) {
  const { label } = useContext(FieldRowContext)
  const catalog = useCatalogStore((state) => state.catalog)
  const { transform } = useEditing()
  const { actionName } = useContext(OutputContext)
  switch (mapping?.kind) {
    case 'parameter':
      return (
        <ParameterSelect
          value={mapping.sourceParameter}
          parametersOf={() => {
            const target = OutputMappingLeaf.resolveByName(catalog, actionName, path)
            return target === undefined ? [] : compatibleParameters(transform.parameters.toArray(), target)
          }}
          onChoose={({ name }) => onChange(OutputParameterMapping.parameter(path, name))}
        />
      )
    case 'placeholder':
      return (
        <TextValueEditor
          label={label}
          type={TEXT}
          value={mapping.value}
          onChange={(value) => onChange({ ...mapping, value: String(value ?? '') })}
          commitOn="confirm"
          compact
        />
      )
    case 'resourceKey':
      return <MappingText mapping={mapping} field={field} />
    case 'mountedResourceProperty':
      return <ResourceKeySelect mapping={mapping} onChange={onChange} />
    default: {
      const value = mapping?.value ?? null
      const location = namedModelAt({ path, type: field.type }, { actionName }, catalog)
      const put = (next: StaticValue) => onChange(OutputParameterMapping.static(path, next))
      if (location !== undefined && (value === null || typeof value !== 'object')) {
        return <NameValue location={location} value={String(value ?? '')} onChange={put} commitOn="confirm" />
      }
      return (
        <PropertyValueEditor
          label={label}
          type={field.type}
          value={value}
          onChange={put}
          parameterName={field.name}
          commitOn="confirm"
          compact
        />
      )
    }
  }
}

type ResourceKeySelectProps = {
  mapping: MountedResourcePropertyMapping
  onChange: (mapping: OutputParameterMapping) => void
}

function ResourceKeySelect({ mapping, onChange }: ResourceKeySelectProps) {
  const { label } = useContext(FieldRowContext)
  const catalog = useCatalogStore((state) => state.catalog)
  const { actionName } = useContext(OutputContext)
  const { imports } = useEditing()
  const labelOf = useResourceLabel()
  const modelNameOf = useModelNames()
  const { parameterName, resourceRef, keyPropertyName } = mapping
  const keys = () => {
    const target = OutputMappingLeaf.resolveByName(catalog, actionName, parameterName)
    return target === undefined ? [] : fittingKeys(imports, target)
  }
  return (
    <ResourceSelect
      value={`${ResourceRef.toKey(resourceRef)}#${keyPropertyName}`}
      valueLabel={useMountedText(mapping)}
      options={() =>
        keys().map(({ id, option, keyName }) => ({
          value: id,
          label: labelOf(option),
          description: `${modelNameOf(option.resource.location)} · ${keyName}`,
        }))
      }
      onValueChange={(id) => {
        const chosen = keys().find((key) => key.id === id)
        if (chosen !== undefined) onChange(chosen.mappingAt(parameterName))
      }}
      aria-label={label}
      portaled
      testId="field-resource-key"
    />
  )
}

function useMountedText(mapping: OutputParameterMapping | undefined): string {
  const t = useTranslate()
  const { imports } = useEditing()
  const labelOf = useResourceLabel()
  if (mapping?.kind !== 'mountedResourceProperty') return ''
  const option = imports.exportedResource(ResourceRef.toKey(mapping.resourceRef))
  const resource = option === undefined ? t('pages:actionTransformEditor.missingImport') : labelOf(option)
  const hasSeveralKeys = (option?.keys.length ?? 0) > 1
  return [resource, hasSeveralKeys && mapping.keyPropertyName].filter(Boolean).join(' · ')
}

/** What fills a field, where nobody can change it. */
export function MappingText({ mapping, field }: { mapping: OutputParameterMapping; field?: FormField }) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const { isEditable } = useEditing()
  const { keyValues } = useContext(OutputContext)
  const mounted = useMountedText(mapping)
  const textOf = (): string => {
    switch (mapping.kind) {
      case 'parameter':
        return mapping.sourceParameter ?? t('pages:resource.notSet')
      case 'static':
        return valueText(mapping.value, field ?? { type: TEXT }, language)
      case 'placeholder':
        return mapping.value
      case 'resourceKey':
        return String(keyValues[mapping.parameterName] ?? '')
      case 'mountedResourceProperty':
        return mounted
    }
  }
  const source = mapping.kind === 'mountedResourceProperty' ? 'resourceKey' : mapping.kind
  const text = textOf()
  return (
    <span
      className={`min-w-0 select-text break-words ${isEditable && mapping.kind === 'resourceKey' ? 'px-2 py-0.75' : 'py-1'}`}
    >
      {text}
      {mapping.kind === 'resourceKey' ? (
        <span className="ml-2 text-muted">
          {t(`pages:masterDataResourceEditor.${text === '' ? 'filledByResource' : 'fromResource'}`)}
        </span>
      ) : (
        mapping.kind !== 'static' && (
          <span className="ml-2 text-muted">{t(`pages:resource.source.kind.${source}`)}</span>
        )
      )}
    </span>
  )
}
