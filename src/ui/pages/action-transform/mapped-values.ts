import type { Catalog } from '#core/catalog/catalog.ts'
import type { FormField } from '#core/catalog/schema/form-schema.ts'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { CatalogTypedField } from '#core/catalog/values/catalog-value.ts'
import type { ResourceOption, TransformResourceImports } from '#core/editing/action-transforms/resource-imports.ts'
import type { Language } from '#core/messages/language.ts'
import type { TextKey } from '#core/messages/text-key.ts'
import type {
  MountedResourcePropertyMapping,
  OutputParameterMapping,
  PlaceholderMapping,
} from '#core/model/action-transforms/output-mapping.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import { isMountedPropertyAssignable } from '#core/transforms/transform-checks/outputs/resource-key-errors.ts'
import { namedModelAt } from '#core/validation/action-targets/named-models.ts'
import type { StaticObject, StaticValue } from '#core/values/json/static-value.ts'
import type { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { valueText } from '#ui/pages/value-editors/value-text.ts'

export const TEXT: CatalogSchemaType = { kind: 'primitive', primitiveType: 'string' }

/** A key of a resource that a field can take. */
export type FittingKey = {
  readonly id: string
  readonly option: ResourceOption
  readonly keyName: string
  readonly mappingAt: (path: BindingParameterPath) => MountedResourcePropertyMapping
}

export const fittingKeys = (
  { mountableResourceOptions }: Pick<TransformResourceImports, 'mountableResourceOptions'>,
  target: CatalogTypedField | undefined,
): readonly FittingKey[] =>
  mountableResourceOptions.flatMap((option) => {
    const resourceRef = ResourceRef.fromKey(option.id)
    if (resourceRef === undefined || target === undefined) return []
    return option.keys
      .filter((key) => isMountedPropertyAssignable(key, target))
      .map(({ externalName }) => ({
        id: `${option.id}#${externalName}`,
        option,
        keyName: externalName,
        mappingAt: (parameterName) => ({
          kind: 'mountedResourceProperty',
          parameterName,
          resourceRef,
          keyPropertyName: externalName,
        }),
      }))
  })

/** An emptied field gives no value. */
export const withPlaceholderText = (mapping: PlaceholderMapping, value: StaticValue): PlaceholderMapping => ({
  ...mapping,
  value: textOf(value),
})

const textOf = (value: StaticValue | undefined): string => (value === undefined || value === null ? '' : String(value))

type NamingField = {
  readonly field: Pick<FormField, 'type'>
  readonly path: BindingParameterPath
  readonly actionName: UnverifiedKvxActionName
}

/** The entry of master data that a fixed value names, where the field holds such a name. Whole objects are none. */
export function namedEntryIn(
  value: StaticValue,
  { field: { type }, path, actionName }: NamingField,
  catalog: Catalog,
): { readonly location: KvxResourceLocation; readonly name: string } | undefined {
  const location = namedModelAt({ path, type }, { actionName }, catalog)
  return location === undefined || (typeof value === 'object' && value !== null)
    ? undefined
    : { location, name: textOf(value) }
}

/** The resource whose key a field takes, with the name of the key where it has several. */
export const mountedKeyText = (
  { keyPropertyName }: Pick<MountedResourcePropertyMapping, 'keyPropertyName'>,
  label: string,
  option: Pick<ResourceOption, 'keys'> | undefined,
): string =>
  option !== undefined && option.keys.length > 1 && keyPropertyName !== undefined
    ? `${label} · ${keyPropertyName}`
    : label

type ShownMapping = {
  /** Absent for what fills a field that the action does not have. */
  readonly field?: Pick<FormField, 'type' | 'name'> | undefined
  readonly language: Language
  /** What the resource of the output gives to its fields. */
  readonly keyValues: StaticObject
  /** Of the resource whose key is taken. */
  readonly mounted: string
}

/** What fills a field, where nobody can change it, and where that comes from. Without a text it is not set. */
export function shownMapping(
  mapping: OutputParameterMapping,
  { field, language, keyValues, mounted }: ShownMapping,
): { readonly text: string | undefined; readonly from?: TextKey } {
  switch (mapping.kind) {
    case 'parameter':
      return { text: mapping.sourceParameter, from: 'pages:resource.source.kind.parameter' }
    case 'static':
      return { text: valueText(mapping.value, field ?? { type: TEXT }, language) }
    case 'placeholder':
      return { text: mapping.value, from: 'pages:resource.source.kind.placeholder' }
    case 'mountedResourceProperty':
      return { text: mounted, from: 'pages:resource.source.kind.resourceKey' }
    case 'resourceKey': {
      const text = textOf(keyValues[mapping.parameterName])
      const state = text === '' ? 'filledByResource' : 'fromResource'
      return { text, from: `pages:masterDataResourceEditor.${state}` }
    }
  }
}
