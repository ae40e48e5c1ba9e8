import type { Catalog } from '#core/catalog/catalog.ts'
import type { FormField } from '#core/catalog/schema/form-schema.ts'
import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { CatalogTypedField } from '#core/catalog/values/catalog-value.ts'
import { compatibleParameters } from '#core/editing/action-transforms/mapping-kinds.ts'
import type { ResourceOption, TransformResourceImports } from '#core/editing/action-transforms/resource-imports.ts'
import type { Language } from '#core/messages/language.ts'
import type { TextKey } from '#core/messages/text-key.ts'
import type {
  MountedResourcePropertyMapping,
  OutputParameterMapping,
  PlaceholderMapping,
} from '#core/model/action-transforms/output-mapping.ts'
import type { ActionTransformParameter } from '#core/model/action-transforms/transform-parameter.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import type { MappingLeaf } from '#core/transforms/requests/mapping-leaf.ts'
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

type MountedTexts = {
  readonly labelOf: (option: ResourceOption) => string
  /** Of a resource that is gone, or that the transform may no longer name. */
  readonly missing: string
}

/** A key of a resource that fills a field: as the list of keys knows it, and with its name where there are several. */
export function mountedKey(
  { resourceRef, keyPropertyName }: Pick<MountedResourcePropertyMapping, 'resourceRef' | 'keyPropertyName'>,
  imports: Pick<TransformResourceImports, 'exportedResource'>,
  { labelOf, missing }: MountedTexts,
): { readonly id: string; readonly text: string } {
  const resource = ResourceRef.toKey(resourceRef)
  const option = imports.exportedResource(resource)
  const keyName = keyPropertyName ?? option?.keys[0]?.externalName
  const label = option === undefined ? missing : labelOf(option)
  const isOneOfSeveral = option !== undefined && option.keys.length > 1 && keyPropertyName !== undefined
  return { id: `${resource}#${keyName}`, text: isOneOfSeveral ? `${label} · ${keyPropertyName}` : label }
}

/** The parameters of a transform that a field can take; none for a field that the action lacks. */
export const fittingParameters = (
  parameters: readonly ActionTransformParameter[],
  target: MappingLeaf | undefined,
): readonly ActionTransformParameter[] => (target === undefined ? [] : compatibleParameters(parameters, target))

type ShownMapping = {
  /** Absent for what fills a field that the action does not have. */
  readonly field?: Pick<FormField, 'type' | 'name'> | undefined
  readonly language: Language
  /** What the resource of the output gives to its fields. */
  readonly keyValues: StaticObject
  /** What is said of a key that another resource gives. */
  readonly mountedText: (mapping: MountedResourcePropertyMapping) => string
}

/** What fills a field, where nobody can change it, and where that comes from. Without a text it is not set. */
export function shownMapping(
  mapping: OutputParameterMapping,
  { field, language, keyValues, mountedText }: ShownMapping,
): { readonly text: string | undefined; readonly from?: TextKey } {
  switch (mapping.kind) {
    case 'parameter':
      return { text: mapping.sourceParameter, from: 'pages:resource.source.kind.parameter' }
    case 'static':
      return { text: valueText(mapping.value, field ?? { type: TEXT }, language) }
    case 'placeholder':
      return { text: mapping.value, from: 'pages:resource.source.kind.placeholder' }
    case 'mountedResourceProperty':
      return { text: mountedText(mapping), from: 'pages:resource.source.kind.resourceKey' }
    case 'resourceKey': {
      const text = textOf(keyValues[mapping.parameterName])
      const state = text === '' ? 'filledByResource' : 'fromResource'
      return { text, from: `pages:masterDataResourceEditor.${state}` }
    }
  }
}
