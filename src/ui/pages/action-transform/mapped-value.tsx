/*
 * Chooses the editor for whatever fills a field of an action: a parameter, a placeholder, a key of
 * a resource or a written value. MappedValue branches on the kind of the mapping, and a change
 * goes out through onChange as a complete mapping for the same path. The label comes from the row
 * around it, the action from the output around that, and both, with the catalog, settle what fits.
 * MappingText words a mapping without an editor and also serves for the one kind that cannot be
 * edited.
 */
import { useContext } from 'react'
import type { FormField } from '#core/catalog/schema/form-schema.ts'
import { languageOf } from '#core/messages/language.ts'
import {
  type MountedResourcePropertyMapping,
  OutputParameterMapping,
} from '#core/model/action-transforms/output-mapping.ts'
import { OutputMappingLeaf } from '#core/transforms/requests/mapping-leaf.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { NameValue } from '#ui/pages/master-data-resource/fields/name-value.tsx'
import { FieldRowContext } from '#ui/pages/resource/field-row.tsx'
import { PropertyValueEditor } from '#ui/pages/value-editors/property-value-editor.tsx'
import { ResourceSelect } from '#ui/pages/value-editors/resource-select.tsx'
import { TextValueEditor } from '#ui/pages/value-editors/text-value-editor.tsx'
import { useModelNames } from '#ui/shell/hooks/use-thing-names.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import {
  fittingKeys,
  fittingParameters,
  mountedKey,
  namedEntryIn,
  shownMapping,
  TEXT,
  withPlaceholderText,
} from './mapped-values.ts'
import { OutputContext } from './output-context.ts'
import { ParameterSelect } from './parameter-select.tsx'
import { useEditing } from './transform-editing.ts'
import { useResourceLabel } from './use-resource-imports.ts'

/**
 * A field that nothing fills yet has no mapping. It is treated as a static value of null, so its
 * first change makes a static mapping.
 */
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
    // The parameters are worked out when the select asks for them, from the type that the catalog
    // gives for this path of the action.
    case 'parameter':
      return (
        <ParameterSelect
          value={mapping.sourceParameter}
          parametersOf={() =>
            fittingParameters(
              transform.parameters.toArray(),
              OutputMappingLeaf.resolveByName(catalog, actionName, path),
            )
          }
          onChoose={({ name }) => onChange(OutputParameterMapping.parameter(path, name))}
        />
      )
    // The present mapping goes along with the new text, so that its other parts are kept.
    case 'placeholder':
      return (
        <TextValueEditor
          label={label}
          type={TEXT}
          value={mapping.value}
          onChange={(value) => onChange(withPlaceholderText(mapping, value))}
          commitOn="confirm"
        />
      )
    // The resource itself gives this key, so even those who may edit see it as text.
    case 'resourceKey':
      return <MappingText mapping={mapping} field={field} />
    case 'mountedResourceProperty':
      return <ResourceKeySelect mapping={mapping} onChange={onChange} />
    // Takes static mappings and missing ones.
    default: {
      const value = mapping?.value ?? null
      // Where the value names an entry of some model, the name editor is used with the location of
      // that model; otherwise the type of the field decides. It depends on the value too: an
      // object in such a field falls through to the general editor.
      const named = namedEntryIn(value, { field, path, actionName }, catalog)
      // Shared by both editors, so whichever is shown writes a static mapping at this path.
      const put = (next: StaticValue) => onChange(OutputParameterMapping.static(path, next))
      return named ? (
        <NameValue location={named.location} value={named.name} onChange={put} commitOn="confirm" />
      ) : (
        <PropertyValueEditor
          label={label}
          type={field.type}
          value={value}
          onChange={put}
          parameterName={field.name}
          commitOn="confirm"
        />
      )
    }
  }
}

type ResourceKeySelectProps = {
  mapping: MountedResourcePropertyMapping
  onChange: (mapping: OutputParameterMapping) => void
}

/**
 * Picks a key of a resource for a field. The select knows keys by their ids, and the chosen id is
 * turned back into a mapping.
 */
function ResourceKeySelect({ mapping, onChange }: ResourceKeySelectProps) {
  const { label } = useContext(FieldRowContext)
  const catalog = useCatalogStore((state) => state.catalog)
  const { actionName } = useContext(OutputContext)
  const { imports } = useEditing()
  const labelOf = useResourceLabel()
  const modelNameOf = useModelNames()
  const { parameterName } = mapping
  // The text of the present key is taken from the mapping and not from the options, so a resource
  // that cannot be found still has a text to show.
  const { id: value, text: valueLabel } = useMountedKeys()(mapping)
  // A function, because the list is needed only for the options and after a choice.
  const keys = () => fittingKeys(imports, OutputMappingLeaf.resolveByName(catalog, actionName, parameterName))
  return (
    <ResourceSelect
      value={value}
      valueLabel={valueLabel}
      options={() =>
        keys().map(({ id, option, keyName }) => ({
          value: id,
          label: labelOf(option),
          description: `${modelNameOf(option.resource.location)} · ${keyName}`,
        }))
      }
      onValueChange={(id) => {
        // An id that is not among the fitting keys changes nothing.
        const chosen = keys().find((key) => key.id === id)
        if (chosen !== undefined) onChange(chosen.mappingAt(parameterName))
      }}
      aria-label={label}
      portaled
      testId="field-resource-key"
    />
  )
}

/**
 * Runs the hooks up front and returns a plain function, so that a mapping can be resolved later,
 * even inside a callback, where a hook must not be called.
 */
function useMountedKeys(): (mapping: MountedResourcePropertyMapping) => ReturnType<typeof mountedKey> {
  const t = useTranslate()
  const { imports } = useEditing()
  const labelOf = useResourceLabel()
  return (mapping) => mountedKey(mapping, imports, { labelOf, missing: t('pages:actionTransformEditor.missingImport') })
}

/** What fills a field, where nobody can change it. */
export function MappingText({ mapping, field }: { mapping: OutputParameterMapping; field?: FormField }) {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  // Affects the spacing alone: a resource key among editors is padded differently from one in a
  // page of plain text.
  const { isEditable } = useEditing()
  const { keyValues } = useContext(OutputContext)
  const mountedKeyOf = useMountedKeys()
  // Passed as a function, so shownMapping can resolve a mounted key without knowing about imports.
  const mountedText = (mounted: MountedResourcePropertyMapping) => mountedKeyOf(mounted).text
  const { text, from } = shownMapping(mapping, { field, language, keyValues, mountedText })
  // Only an undefined text reads as not set. An empty one is left empty, as for a key that the
  // resource has yet to give, where the words after it tell the source.
  return (
    <span
      className={`min-w-0 select-text break-words ${isEditable && mapping.kind === 'resourceKey' ? 'px-2 py-0.75' : 'py-1'}`}
    >
      {text ?? t('pages:resource.notSet')}
      {from && <span className="ml-2 text-muted">{t(from)}</span>}
    </span>
  )
}
