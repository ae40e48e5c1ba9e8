import { isUserIdParameter } from '#core/catalog/actions/action-parameters.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { acceptsNull } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaSlot, CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { groupParameterPathsByIndex, reindexParameterPaths } from '#core/editing/bindings/array-elements.ts'
import type { KeyResource } from '#core/editing/resources/action-keys.ts'
import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import { withoutSlotMappings } from '#core/model/action-transforms/output-mapping-editing.ts'
import { ActionTransformDirectOutput } from '#core/model/action-transforms/transform-output.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import { expandStaticContainer } from '#core/rows/binding-analysis/fixed-values/static-values.ts'
import { chosenStartOf } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import { OutputMappingLeaf } from '#core/transforms/requests/mapping-leaf.ts'
import type { KvxActionName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath, isSameOrDescendantPropertyPath, PropertyPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { compatibleParameters } from './mapping-kinds.ts'

/** Sends the action, with what nobody has to decide. All else that it needs waits for a parameter. */
export function startOutput(actionName: KvxActionName, catalog: Catalog): ActionTransformDirectOutput {
  const entry = catalog.getTransactionActionEntry(actionName)
  const slots =
    entry && Result.valueOrUndefined(catalog.resolveActionParameters(entry.action, entry.service.serviceName))
  const parameterMappings = (slots ?? []).flatMap((slot) =>
    startMappings(slot, BindingParameterPath.trusted(slot.name)),
  )
  return ActionTransformDirectOutput.of({ actionName, parameterMappings, conditions: [] })
}

function startMappings(slot: CatalogSchemaSlot, path: BindingParameterPath): readonly OutputParameterMapping[] {
  if (isUserIdParameter(slot)) return [OutputParameterMapping.defaultPlaceholder(path)]
  if (acceptsNull(slot)) return []
  const value = chosenStartOf(slot)
  return value === undefined ? startInside(slot.type, path) : [OutputParameterMapping.static(path, value)]
}

/** What fills a field, or an element of a list, that must not be empty. */
export function startInside(type: CatalogSchemaType, path: BindingParameterPath): readonly OutputParameterMapping[] {
  if (type.kind === 'innerModel') {
    return type.properties.flatMap((slot) => startMappings(slot, BindingParameterPath.child(path, slot.name)))
  }
  if (type.kind === 'array' && BindingParameterPath.isTopLevel(path)) {
    return startElement(type.elementType, BindingParameterPath.element(path, 0))
  }
  return [OutputParameterMapping.parameter(path)]
}

/** What fills a new element. One that needs nothing inside waits for its first field, or the list would not have it. */
export function startElement(type: CatalogSchemaType, path: BindingParameterPath): readonly OutputParameterMapping[] {
  const started = startInside(type, path)
  const [first] = started.length === 0 && type.kind === 'innerModel' ? type.properties : []
  return first === undefined
    ? started
    : [OutputParameterMapping.parameter(BindingParameterPath.child(path, first.name))]
}

/** The output with another action. What it fills stays where the action has the same field. */
export function withAction(
  output: ActionTransformDirectOutput,
  actionName: KvxActionName,
  catalog: Catalog,
): ActionTransformDirectOutput {
  const kept = output.parameterMappings.filter(
    ({ parameterName }) => OutputMappingLeaf.resolveByName(catalog, actionName, parameterName) !== undefined,
  )
  const isTaken = ({ parameterName: started }: OutputParameterMapping) =>
    kept.some(
      ({ parameterName }) =>
        isSameOrDescendantPropertyPath(started, parameterName) ||
        isSameOrDescendantPropertyPath(parameterName, started),
    )
  const added = startOutput(actionName, catalog).parameterMappings.filter((mapping) => !isTaken(mapping))
  return ActionTransformDirectOutput.of({ ...output, actionName, parameterMappings: [...kept, ...added] })
}

/** Fields that wait for a parameter take the one that is called like them, when it fits. */
export function withNamedParameters(
  output: ActionTransformDirectOutput,
  { parameters }: Pick<ActionTransform, 'parameters'>,
  catalog: Catalog,
): ActionTransformDirectOutput {
  const { actionName } = output
  if (actionName === undefined) return output
  const parameterMappings = output.parameterMappings.map((mapping) => {
    if (mapping.kind !== 'parameter' || mapping.sourceParameter !== undefined) return mapping
    const name = PropertyPath.fromBindingParameterPath(mapping.parameterName).segments.at(-1)?.name
    const target = OutputMappingLeaf.resolveByName(catalog, actionName, mapping.parameterName)
    const named = parameters.toArray().filter((parameter) => `${parameter.name}` === name)
    const [fitting] = target === undefined ? [] : compatibleParameters(named, target)
    return fitting === undefined ? mapping : OutputParameterMapping.parameter(mapping.parameterName, fitting.name)
  })
  return { ...output, parameterMappings }
}

/** The transform with an output that takes the keys of the resource, which is imported when it is another package's. */
export function withOutputResource(transform: ActionTransform, index: number, keys: KeyResource): ActionTransform {
  const output = transform.outputs[index]
  if (output?.kind !== 'direct') return transform
  const names = Object.keys(keys.fields).map(BindingParameterPath.trusted)
  const others = withoutOutputResource(output).parameterMappings.filter(
    ({ parameterName }) => !names.includes(parameterName),
  )
  const parameterMappings = [
    ...names.map((parameterName) => ({ kind: 'resourceKey' as const, parameterName })),
    ...others,
  ]
  const filled = ActionTransformDirectOutput.of({ ...output, resourceRef: keys.ref, parameterMappings })
  const isNamed =
    keys.ref.kind === 'local' || transform.importedResourceRefs.some((ref) => ResourceRef.equals(ref, keys.ref))
  return {
    ...transform,
    outputs: transform.outputs.with(index, filled),
    importedResourceRefs: isNamed ? transform.importedResourceRefs : [...transform.importedResourceRefs, keys.ref],
  }
}

/** The output with fields that wait for a value where its resource has filled them. */
export const withoutOutputResource = (output: ActionTransformDirectOutput): ActionTransformDirectOutput =>
  ActionTransformDirectOutput.of({
    ...output,
    resourceRef: undefined,
    parameterMappings: output.parameterMappings.map((mapping) =>
      mapping.kind === 'resourceKey' ? OutputParameterMapping.parameter(mapping.parameterName) : mapping,
    ),
  })

/** Whether nobody has decided yet about the fields that the resource would fill. */
export const areKeysOpen = ({ parameterMappings }: ActionTransformDirectOutput, { fields }: KeyResource): boolean =>
  Object.keys(fields).every((name) => {
    const mapping = parameterMappings.find(({ parameterName }) => parameterName === name)
    return mapping === undefined || (mapping.kind === 'parameter' && mapping.sourceParameter === undefined)
  })

/** Without the field. An element with nothing else in it goes as well, and those behind it take its place. */
export function withoutField(
  mappings: readonly OutputParameterMapping[],
  path: BindingParameterPath,
): readonly OutputParameterMapping[] {
  const left = withoutSlotMappings(mappings, path)
  const [first] = PropertyPath.fromBindingParameterPath(path).segments
  if (first?.index === undefined) return left
  const list = BindingParameterPath.trusted(first.name)
  return groupParameterPathsByIndex(left, list).has(first.index) ? left : reindexParameterPaths(left, list, first.index)
}

/** Fills the field part by part, with what its fixed value holds. */
export function mappingsOfParts(
  type: CatalogSchemaType,
  path: BindingParameterPath,
  whole: OutputParameterMapping | undefined,
): readonly OutputParameterMapping[] {
  const value = whole?.kind === 'static' ? whole.value : null
  const parts = Result.valueOrUndefined(expandStaticContainer(path, value, OutputParameterMapping.static)) ?? []
  if (parts.length === 0) return startInside(type, path)
  if (type.kind !== 'array' || type.elementType.kind !== 'innerModel') return parts
  const { elementType } = type
  return parts.flatMap((part) => mappingsOfParts(elementType, part.parameterName, part))
}
