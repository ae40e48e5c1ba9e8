import type { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import { BindingParameterPath, isSameOrDescendantPropertyPath, PropertyPath } from '#core/values/paths/property-path.ts'
import { OutputParameterMapping } from './output-mapping.ts'

/** How a whole field is filled. */
type WholeFieldMode =
  | { readonly mode: 'static' | 'placeholder' }
  | { readonly mode: 'parameter'; readonly sourceParameter?: TransformParameterName }

/** The mappings with this one in the place of another, or behind all others. */
export const writeMapping = ({
  mappings,
  mapping,
  bindingIndex,
}: {
  readonly mappings: readonly OutputParameterMapping[]
  readonly mapping: OutputParameterMapping
  /** Position of the one that it replaces. */
  readonly bindingIndex: number | undefined
}): readonly OutputParameterMapping[] =>
  bindingIndex === undefined ? [...mappings, mapping] : mappings.with(bindingIndex, mapping)

/** Fills one more element behind the last one that is filled. A list that can take none stays as it is. */
export function appendNextArrayElement(
  mappings: readonly OutputParameterMapping[],
  field: KvxPropertyName,
  startElement: (element: BindingParameterPath) => readonly OutputParameterMapping[],
): readonly OutputParameterMapping[] {
  const list = BindingParameterPath.trusted(field)
  const next = mappings.reduce((index, { parameterName }) => {
    const [first] = PropertyPath.fromBindingParameterPath(parameterName).segments
    return first?.name === field && first.index !== undefined ? Math.max(index, first.index + 1) : index
  }, 0)
  if (!BindingParameterPath.canIndex(list, next)) return mappings
  return [...mappings, ...startElement(BindingParameterPath.element(list, next))]
}

/** Fills the field at the path as a whole, in place of all that filled it or a part of it. */
export function switchWholeMode(
  mappings: readonly OutputParameterMapping[],
  { parameterName, type }: { readonly parameterName: BindingParameterPath; readonly type: CatalogSchemaType },
  whole: WholeFieldMode,
): readonly OutputParameterMapping[] {
  return [...withoutSlotMappings(mappings, parameterName), wholeMapping(parameterName, type, whole)]
}

/** Without all that fills the field or a part of it. */
export const withoutSlotMappings = (
  mappings: readonly OutputParameterMapping[],
  path: BindingParameterPath,
): readonly OutputParameterMapping[] =>
  mappings.filter(({ parameterName }) => !isSameOrDescendantPropertyPath(parameterName, path))

/** Null where any value would be one that nobody has chosen. */
function undecidedValueOf(type: CatalogSchemaType): StaticValue {
  if (type.kind === 'array') return []
  if (type.kind === 'innerModel') return {}
  return type.kind === 'primitive' && type.primitiveType === 'bool' ? false : null
}

function wholeMapping(
  parameterName: BindingParameterPath,
  type: CatalogSchemaType,
  whole: WholeFieldMode,
): OutputParameterMapping {
  switch (whole.mode) {
    case 'static':
      return OutputParameterMapping.static(parameterName, undecidedValueOf(type))
    case 'placeholder':
      return OutputParameterMapping.defaultPlaceholder(parameterName)
    case 'parameter':
      return OutputParameterMapping.parameter(parameterName, whole.sourceParameter)
    default:
      return assertNever(whole)
  }
}
