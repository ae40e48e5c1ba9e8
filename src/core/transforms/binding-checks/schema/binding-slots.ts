import { CatalogRequirementEvaluation } from '#core/catalog/schema/catalog-requirement-evaluation.ts'
import { CatalogSchemaProperty } from '#core/catalog/schema/schema-path.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import type { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { ZuqMountLink } from '#core/model/resources/master-data/zuq-mount-link.ts'
import {
  createNestedTargetContext,
  type NestedTarget,
  resolveNestedTarget,
} from '#core/rows/binding-analysis/fixed-values/nested-target.ts'
import { conditionContributors } from '#core/rows/binding-analysis/hidden-fields.ts'
import { mapIfChanged } from '#core/values/collections/collection.ts'
import { BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'

/** A field as far as it can be required. */
export type RequirableField = Pick<CatalogSchemaSlot, 'name' | 'requirement' | 'defaultValue'>

/** A binding of a place inside a field. */
export type NestedBinding<Binding extends ValueBinding = ValueBinding> = {
  readonly binding: Binding
  readonly path: PropertyPath
  readonly target: NestedTarget
}

/** Bindings with the fields that they fill. All requirements are decided as far as the bindings tell. */
export type BindingSlots<Binding extends ValueBinding = ValueBinding> = {
  readonly schemaByName: ReadonlyMap<string, CatalogSchemaSlot>
  readonly topLevelBindings: readonly Binding[]
  /** For each field the binding that takes effect. */
  readonly topLevelBindingMap: ReadonlyMap<string, Binding>
  /** Fields that are bound part by part. */
  readonly nestedTopLevelNames: ReadonlySet<string>
  readonly conditions: {
    readonly resolvedTopLevel: readonly CatalogSchemaSlot[]
    /** Also those that no binding can fill. */
    readonly requirableFields: readonly RequirableField[]
    readonly hiddenTopLevel: ReadonlySet<string>
    readonly nestedBindings: readonly NestedBinding<Binding>[]
  }
}

export type SlotInput<Binding extends ValueBinding = ValueBinding> = {
  /** The fields that bindings may fill, as the catalog has them. */
  readonly properties: readonly CatalogSchemaSlot[]
  readonly bindings: ValueBindingCollection<Binding>
  readonly zuqMounts?: readonly ZuqMountLink[]
  /** All fields of the model, when bindings may not fill all of them. */
  readonly requirableFields?: readonly RequirableField[]
}

export function resolveBindingSlots<Binding extends ValueBinding>({
  properties,
  bindings,
  zuqMounts,
  requirableFields = properties,
}: SlotInput<Binding>): BindingSlots<Binding> {
  const { topLevelBindings, nested } = indexBindings(bindings)
  const contributors = conditionContributors(bindings, zuqMounts)
  const evaluation = CatalogRequirementEvaluation.fromBindings(contributors.bindings, contributors.contributions)
  const conditions = evaluation.forProperties(requirableFields)
  const requirements = new Map(
    evaluation.fieldRequirements(requirableFields).map(({ name, requirement }) => [name, requirement]),
  )
  const withRequirement = <Field extends RequirableField>(field: Field): Field => {
    const requirement = requirements.get(field.name) ?? field.requirement
    return requirement === field.requirement ? field : { ...field, requirement }
  }
  const context = createNestedTargetContext(evaluation)
  return {
    schemaByName: new Map(properties.map((slot) => [slot.name, slot])),
    topLevelBindings,
    topLevelBindingMap: new Map(
      topLevelBindings
        .filter((binding) => bindings.getPreferredByParameterName(binding.parameterName) === binding)
        .map((binding) => [binding.parameterName, binding]),
    ),
    nestedTopLevelNames: new Set(nested.map(({ path }) => path.topLevel)),
    conditions: {
      resolvedTopLevel: mapIfChanged(properties, withRequirement),
      requirableFields: mapIfChanged(requirableFields, withRequirement),
      hiddenTopLevel: new Set(
        requirableFields.filter(({ requirement }) => conditions.isConditionNotMet(requirement)).map(({ name }) => name),
      ),
      nestedBindings: nested.map(({ binding, path }) => ({
        binding,
        path,
        target: withDecidedRequirement(resolveNestedTarget(path, properties, context), path, properties, evaluation),
      })),
    },
  }
}

function indexBindings<Binding extends ValueBinding>(bindings: ValueBindingCollection<Binding>) {
  const placed = bindings.toArray().map((binding) => ({
    binding,
    path: PropertyPath.fromBindingParameterPath(BindingParameterPath.trusted(binding.parameterName)),
  }))
  return {
    topLevelBindings: placed.flatMap(({ binding, path }) => (path.isBelowTopLevel ? [] : [binding])),
    nested: placed.filter(({ path }) => path.isBelowTopLevel),
  }
}

/** The other members of the same object decide whether the member is required. */
function withDecidedRequirement(
  target: NestedTarget,
  path: PropertyPath,
  properties: readonly CatalogSchemaSlot[],
  evaluation: CatalogRequirementEvaluation,
): NestedTarget {
  if (target.kind !== 'slot' || !target.wasConditional) return target
  const resolved = CatalogSchemaProperty.resolvePathInOwner(properties, path.segments)
  const siblings = (resolved.kind === 'success' && resolved.value.owner?.properties) || properties
  const holder = PropertyPath.prefix(path, path.segments.length - 1)
  const decided = evaluation
    .fieldRequirements(siblings, holder === '' ? undefined : holder)
    .find(({ name }) => name === target.property.name)
  return decided === undefined
    ? target
    : { ...target, property: { ...target.property, requirement: decided.requirement } }
}
