import type { Catalog } from '#core/catalog/catalog.ts'
import { CatalogSchemaProperty } from '#core/catalog/schema/schema-path.ts'
import type { CatalogSchemaSlot, CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import type { ActionProgram } from '#core/model/bindings/action-program.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { mapIfChanged, withMembers } from '#core/values/collections/collection.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { Result } from '#core/values/result.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'

/** Brings fixed values in the requests of actions into the form in which the program itself stores them. */
export const withCatalogValues = (resource: MasterDataResource, catalog: Catalog): MasterDataResource =>
  withMembers(resource, {
    actionProgram: resource.actionProgram && convertedProgram(resource.actionProgram, catalog),
    actionPropertyBindings: mapIfChanged(resource.actionPropertyBindings, (group) =>
      withMembers(group, { program: group.program && convertedProgram(group.program, catalog) }),
    ),
  })

function convertedProgram(program: ActionProgram, catalog: Catalog): ActionProgram {
  if (program.kind !== 'concrete') return program
  const entry = catalog.getTransactionActionEntry(program.actionName)
  if (entry === undefined) return program
  const slots = Result.valueOrUndefined(catalog.resolveActionParameters(entry.action, entry.service.serviceName)) ?? []
  const before = program.requestBindings.toArray()
  const bindings = mapIfChanged(before, (binding) => convertedBinding(binding, slots))
  return bindings === before ? program : { ...program, requestBindings: ValueBindingCollection.of(bindings) }
}

function convertedBinding(binding: RuntimeValueBinding, slots: readonly CatalogSchemaSlot[]): RuntimeValueBinding {
  if (binding.kind !== 'static') return binding
  const slot = CatalogSchemaProperty.resolvePathString(slots, binding.parameterName)
  return slot === undefined ? binding : withMembers(binding, { value: convertedValue(binding.value, slot.type, 0) })
}

function convertedValue(value: StaticValue, type: CatalogSchemaType, listDepth: number): StaticValue {
  if (type.kind === 'array') return convertedValue(value, type.elementType, listDepth + 1)
  return type.kind === 'primitive' ? PrimitiveType.coerceStaticValue(value, type.primitiveType, listDepth) : value
}
