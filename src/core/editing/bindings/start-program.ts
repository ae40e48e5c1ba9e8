/*
 * Makes the first version of a call to an action. The parameters come from the action's form
 * schema, and startBindings turns each into one binding or none, so that a parameter without a
 * binding is left for the user.
 */
import { isUserIdParameter } from '#core/catalog/actions/action-parameters.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { getTransactionActionFormSchema } from '#core/catalog/schema/form-schema.ts'
import { acceptsNull, innerModelOrElementOf } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import type { ConcreteProgram } from '#core/model/bindings/action-program.ts'
import { USER_ID_PLACEHOLDER } from '#core/model/bindings/user-id-placeholder.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { chosenStartOf, staticValueBinding } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import { type KvxActionName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'

/** Calls the action, with what nobody has to decide. A list that must not be empty begins with one entry to fill in. */
export function startProgram(actionName: KvxActionName | UnverifiedKvxActionName, catalog: Catalog): ConcreteProgram {
  // If no schema can be had for the action, the program still names it but starts without
  // bindings.
  const parameters = Result.valueOrUndefined(getTransactionActionFormSchema(catalog, actionName)) ?? []
  return {
    kind: 'concrete',
    actionName: UnverifiedKvxActionName(actionName),
    requestBindings: ValueBindingCollection.of(parameters.flatMap(startBindings)),
  }
}

function startBindings(slot: CatalogSchemaSlot): readonly RuntimeValueBinding[] {
  const path = BindingParameterPath.trusted(slot.name)
  // Comes before the check for null, so that a user id gets its placeholder even where it could be
  // left out.
  if (isUserIdParameter(slot)) return [{ kind: 'placeholder', parameterName: path, value: USER_ID_PLACEHOLDER }]
  if (acceptsNull(slot)) return []
  // A list called prices would start with {} at prices[0]. Other lists go on to the general start
  // value below.
  if (slot.type.kind === 'array' && innerModelOrElementOf(slot.type) !== undefined) {
    return [staticValueBinding(BindingParameterPath.element(path, 0), {})]
  }
  const value = chosenStartOf(slot)
  // Only undefined means that there is no start value; false, 0 or an empty text would be bound.
  return value === undefined ? [] : [staticValueBinding(path, value)]
}
