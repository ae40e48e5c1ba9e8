import { acceptsNull } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import {
  chosenStartOf,
  createDefaultNestedBindingsAtPath,
  findMissingOptionalNullBindings,
  resolveRequirements,
  staticValueBinding,
} from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { BindingParameterPath, isSameOrDescendantPropertyPath } from '#core/values/paths/property-path.ts'

type Bindings = readonly RuntimeValueBinding[]

/**
 * What a new resource holds beside its keys: the defaults of the catalog, "off" for switches, and nothing in optional
 * objects. All else stays empty until somebody decides: an inventory would otherwise start with no slots, which deploys
 * without a word.
 */
export function startBindings(schema: readonly CatalogSchemaSlot[], keys: Bindings): Bindings {
  let bindings = keys
  // Each value may decide whether other fields apply.
  for (;;) {
    const found = openFields(schema, bindings).flatMap(startsOf)
    if (found.length === 0) return [...bindings, ...findMissingOptionalNullBindings(schema, bindings)]
    bindings = [...bindings, ...found]
  }
}

/** The required fields that hold nothing, as far as the values of the others make them apply. */
export const openFields = (schema: readonly CatalogSchemaSlot[], bindings: Bindings): readonly CatalogSchemaSlot[] =>
  resolveRequirements(schema, bindings).filter(
    ({ name, requirement, type }) =>
      Requirement.isAlwaysRequired(requirement) &&
      // The resources below fill it.
      !(type.kind === 'innerModel' && type.isChildResource) &&
      !bindings.some(({ parameterName }) => isSameOrDescendantPropertyPath(parameterName, name)),
  )

/** For an object that has to be there, though nothing has to be in it. */
export const emptyObjectStarts = ({ name, type }: CatalogSchemaSlot): Bindings =>
  type.kind === 'innerModel' && type.properties.every(acceptsNull)
    ? [staticValueBinding(BindingParameterPath.trusted(name), {})]
    : []

function startsOf(slot: CatalogSchemaSlot): Bindings {
  const { name, type } = slot
  const path = BindingParameterPath.trusted(name)
  if (type.kind === 'zuqRef') return createDefaultNestedBindingsAtPath(path, slot)
  if (type.kind === 'innerModel') {
    const empty = emptyObjectStarts(slot)
    if (empty.length > 0) return empty
    return type.properties.flatMap((member) => {
      const start = Requirement.isAlwaysRequired(member.requirement) ? chosenStartOf(member) : undefined
      return start === undefined ? [] : [staticValueBinding(BindingParameterPath.child(path, member.name), start)]
    })
  }
  const start = chosenStartOf(slot)
  return start === undefined ? [] : [staticValueBinding(path, start)]
}
