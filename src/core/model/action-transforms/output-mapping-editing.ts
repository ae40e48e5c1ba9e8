import { CatalogSchemaProperty } from '#core/catalog/schema/schema-path.ts'
import { enabledDefaultOf, initialValueOf, nonNullDefaultOf } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaSlot, CatalogSchemaType, InnerModelSchemaType } from '#core/catalog/schema/schema-type.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import { BindingParameterPath, isSameOrDescendantPropertyPath, PropertyPath } from '#core/values/paths/property-path.ts'
import { OutputParameterMapping, type StaticMapping } from './output-mapping.ts'

/** Null where no value is right by itself, as for an action. */
export type EditorSeed = { readonly kind: 'seeded'; readonly value: StaticValue } | { readonly kind: 'outsideSchema' }

/** How a whole field is filled. */
export type WholeFieldMode =
  | { readonly mode: 'static' | 'placeholder' }
  | { readonly mode: 'parameter'; readonly sourceParameter?: TransformParameterName }

const OUTSIDE_SCHEMA: EditorSeed = { kind: 'outsideSchema' }

/** The value with which a new mapping at the path starts. */
export function editorSeedAt(requestFields: ReadonlyMap<string, CatalogSchemaSlot>, path: string): EditorSeed {
  const parsed = PropertyPath.parse(path)
  const field = parsed && requestFields.get(parsed.topLevel)
  if (parsed === undefined || field === undefined) return OUTSIDE_SCHEMA
  if (!parsed.isBelowTopLevel) return seeded(initialValueOf(field))
  const leaf = CatalogSchemaProperty.resolvePath([field], parsed.segments)
  return leaf.kind === 'success' ? seeded(enabledDefaultOf(leaf.value)) : OUTSIDE_SCHEMA
}

/** Fills one more element behind the last one that is filled. A list that can take none stays as it is. */
export function appendNextArrayElement(
  mappings: readonly OutputParameterMapping[],
  field: KvxPropertyName,
  elementType: CatalogSchemaType,
): readonly OutputParameterMapping[] {
  const list = BindingParameterPath.trusted(field)
  const next = mappings.reduce((index, { parameterName }) => {
    const [first] = PropertyPath.fromBindingParameterPath(parameterName).segments
    return first?.name === field && first.index !== undefined ? Math.max(index, first.index + 1) : index
  }, 0)
  if (!BindingParameterPath.canIndex(list, next)) return mappings
  const element = BindingParameterPath.element(list, next)
  return elementType.kind === 'innerModel'
    ? [...mappings, ...buildInnerModelPropertyMappings(element, elementType)]
    : [...mappings, OutputParameterMapping.static(element, nonNullDefaultOf(elementType) ?? null)]
}

/** Fills the field at the path as a whole, in place of all that filled it or a part of it. */
export function switchWholeMode(
  mappings: readonly OutputParameterMapping[],
  { parameterName, type }: { readonly parameterName: BindingParameterPath; readonly type: CatalogSchemaType },
  whole: WholeFieldMode,
): readonly OutputParameterMapping[] {
  return [...withoutSlotMappings(mappings, parameterName), wholeMapping(parameterName, type, whole)]
}

const seeded = (value: StaticValue | undefined): EditorSeed => ({ kind: 'seeded', value: value ?? null })

const buildInnerModelPropertyMappings = (
  element: BindingParameterPath,
  { properties }: InnerModelSchemaType,
): readonly StaticMapping[] =>
  properties.map((slot) =>
    OutputParameterMapping.static(BindingParameterPath.child(element, slot.name), initialValueOf(slot) ?? null),
  )

const withoutSlotMappings = (
  mappings: readonly OutputParameterMapping[],
  path: BindingParameterPath,
): readonly OutputParameterMapping[] =>
  mappings.filter(({ parameterName }) => !isSameOrDescendantPropertyPath(parameterName, path))

function wholeMapping(
  parameterName: BindingParameterPath,
  type: CatalogSchemaType,
  whole: WholeFieldMode,
): OutputParameterMapping {
  switch (whole.mode) {
    case 'static':
      return OutputParameterMapping.static(parameterName, nonNullDefaultOf(type) ?? null)
    case 'placeholder':
      return OutputParameterMapping.defaultPlaceholder(parameterName)
    case 'parameter':
      return OutputParameterMapping.parameter(parameterName, whole.sourceParameter)
    default:
      return assertNever(whole)
  }
}
