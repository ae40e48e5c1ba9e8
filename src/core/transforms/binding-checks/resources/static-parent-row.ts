import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { valueBindingConditionContribution } from '#core/model/bindings/binding-kinds.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { StaticObject, StaticValue } from '#core/values/json/static-value.ts'
import { BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'

export type StaticParentRow = {
  readonly row: StaticObject
  /** Their values differ from row to row, or are known only when the data is built. */
  readonly unknownFields: ReadonlySet<string>
}

/** What is the same in all entries of a resource, and decides which entries below them apply. */
export function staticParentRow(
  { declaredBindings, resourceLinks }: Pick<MasterDataResource, 'declaredBindings' | 'resourceLinks'>,
  model: ModelCatalog,
): StaticParentRow {
  const row: Record<string, StaticValue> = {}
  const unknownFields = new Set(resourceLinks.zuqMounts.map(({ parameterName }) => parameterName))
  for (const name of model.getPropertyNames()) {
    const binding = declaredBindings.getPreferredByParameterName(name)
    if (binding === undefined || valueBindingConditionContribution(binding.kind) === 'skip') continue
    if (binding.kind === 'static') row[name] = binding.value
    else unknownFields.add(name)
  }
  for (const { parameterName } of declaredBindings) {
    if (PropertyPath.fromBindingParameterPath(parameterName).isBelowTopLevel) {
      unknownFields.add(BindingParameterPath.topLevelName(parameterName))
    }
  }
  return { row, unknownFields }
}
