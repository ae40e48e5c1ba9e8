/*
 * Tells whether one member binding, such as `goal.title` read from the mounted row, can be judged
 * together with the rows. It first asks the field sources whether the binding reads the resource's
 * own row, then takes the parameter path apart and walks the models down to the object that holds
 * the last step.
 */
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { ResourceQuestion } from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { PropertyPath } from '#core/values/paths/property-path.ts'
import { memberModelOf, ResourceFieldSources } from './resource-field-sources.ts'

/**
 * Whether a binding gives a member of an object its value straight from the resource's own rows. Such values are judged
 * with the rows. `parameterNames` are those of all bindings that are edited together.
 */
export function checksDraftModelRowMember(
  question: ResourceQuestion,
  binding: RuntimeValueBinding,
  parameterNames: readonly string[],
): boolean {
  if (binding.kind !== 'domainProperty') return false
  const sources = ResourceFieldSources.of(question)
  if (sources === undefined || !sources.placesRows) return false
  const { kind } = sources.directSource(binding.source)
  if (kind !== 'rowProperty' && kind !== 'rowId') return false
  const path = PropertyPath.fromBindingParameterPath(binding.parameterName)
  const steps = path.segments.slice(0, -1)
  const last = path.segments.at(-1)
  const hasIndex = path.segments.some(({ index }) => index !== undefined)
  const hasProgram = question.resource.actionPropertyBindings.some(
    ({ propertyName, program }) => propertyName === path.topLevel && program !== undefined,
  )
  if (last === undefined || steps.length === 0 || hasIndex || hasProgram) return false
  // For `goal.place.zone` the prefixes are `goal` and `goal.place`. A binding on either, or on an
  // element such as `goal[0]`, takes the object over; a sibling such as `goal.title` does not.
  const isTaken = steps.some((_, index) => {
    const prefix = PropertyPath.prefix(path, index + 1)
    return parameterNames.some((name) => name === prefix || name.startsWith(`${prefix}[`))
  })
  if (isTaken) return false
  // A step that is a list or has no model makes the holder undefined, and it stays so to the end,
  // which answers false.
  const holder = steps.reduce<ModelCatalog | undefined>(
    (model, { name }) => model && memberModelOf(question.catalog, model, name),
    sources.model,
  )
  return holder?.hasProperty(last.name) === true
}
