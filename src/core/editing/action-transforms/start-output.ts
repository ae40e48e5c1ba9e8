import { isUserIdParameter } from '#core/catalog/actions/action-parameters.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { acceptsNull } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaSlot, CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import { ActionTransformDirectOutput } from '#core/model/action-transforms/transform-output.ts'
import { chosenStartOf } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import type { KvxActionName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'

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
    return startInside(type.elementType, BindingParameterPath.element(path, 0))
  }
  return [OutputParameterMapping.parameter(path)]
}
