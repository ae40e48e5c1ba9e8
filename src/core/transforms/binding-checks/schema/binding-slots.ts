/*
 * Works out which fields a set of bindings fills and what those bindings decide about the
 * requirements of the fields. The bindings are split into whole fields and places inside fields;
 * one evaluation built from them then settles top-level requirements, the targets of nested
 * bindings and the members still unbound. The result is remembered for the identity of all four
 * inputs, so callers must pass the same objects again to get it back, and must not change them in
 * place.
 */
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
import { cachedCompute, cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { Requirement } from '#core/values/conditions/requirement.ts'
import { BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'

/** A field as far as it can be required. */
export type RequirableField = Pick<CatalogSchemaSlot, 'name' | 'requirement' | 'defaultValue'>

/** A binding of a place inside a field. */
export type NestedBinding = {
  readonly binding: ValueBinding
  readonly path: PropertyPath
  readonly target: NestedTarget
}

/** Bindings with the fields that they fill. All requirements are decided as far as the bindings tell. */
export type BindingSlots = {
  readonly schemaByName: ReadonlyMap<string, CatalogSchemaSlot>
  /**
   * Also those that another binding of the same parameter replaces; the map below leaves them out.
   */
  readonly topLevelBindings: readonly ValueBinding[]
  /** For each field the binding that takes effect. */
  readonly topLevelBindingMap: ReadonlyMap<string, ValueBinding>
  /** Fields that are bound part by part. */
  readonly nestedTopLevelNames: ReadonlySet<string>
  readonly conditions: {
    readonly resolvedTopLevel: readonly CatalogSchemaSlot[]
    /** Also those that no binding can fill. */
    readonly requirableFields: readonly RequirableField[]
    readonly hiddenTopLevel: ReadonlySet<string>
    readonly nestedBindings: readonly NestedBinding[]
    /** Required members of objects that are bound part by part, as in "version.minor". */
    readonly unboundMembers: readonly BindingParameterPath[]
  }
}

export type SlotInput = {
  /** The fields that bindings may fill, as the catalog has them. */
  readonly properties: readonly CatalogSchemaSlot[]
  readonly bindings: ValueBindingCollection
  readonly zuqMounts?: readonly ZuqMountLink[]
  /** All fields of the model, when bindings may not fill all of them. */
  readonly requirableFields?: readonly RequirableField[]
}

const slotsOfBindings = new WeakChainCache<BindingSlots>()

/** Once for the same bindings and fields: values are judged by them, and so are the types of properties. */
export function resolveBindingSlots({
  properties,
  bindings,
  zuqMounts = NO_MOUNTS,
  requirableFields = properties,
}: SlotInput): BindingSlots {
  const inputs = [properties, requirableFields, zuqMounts, bindings]
  return cachedComputeWeakChain(slotsOfBindings, inputs, '', () =>
    computeBindingSlots({ properties, bindings, zuqMounts, requirableFields }),
  )
}

/**
 * One shared list, since a fresh empty one for each call would never match a remembered entry.
 */
const NO_MOUNTS: readonly ZuqMountLink[] = []

/**
 * Kept apart from the rest because it depends on the fields alone and outlives changes of the
 * bindings.
 */
const slotsByName = new WeakMap<readonly CatalogSchemaSlot[], ReadonlyMap<string, CatalogSchemaSlot>>()

function computeBindingSlots({ properties, bindings, zuqMounts, requirableFields }: Required<SlotInput>): BindingSlots {
  const { topLevelBindings, nested } = indexBindings(bindings)
  const contributors = conditionContributors(bindings, zuqMounts)
  const evaluation = CatalogRequirementEvaluation.fromBindings(contributors.bindings, contributors.contributions)
  // Judges the requirements as the fields bring them: `hiddenTopLevel` below reads the original
  // conditions, not the decided ones.
  const conditions = evaluation.forProperties(requirableFields)
  const decided = evaluation.fieldRequirements(requirableFields)
  // Nothing is decided where no field has a condition.
  const requirements =
    decided === requirableFields ? undefined : new Map(decided.map(({ name, requirement }) => [name, requirement]))
  // Gives the same object back where nothing changes, so that `mapIfChanged` can keep the list
  // itself. A field of `properties` that is not among `requirableFields` keeps its own
  // requirement.
  const withRequirement = <Field extends RequirableField>(field: Field): Field => {
    const requirement = requirements?.get(field.name) ?? field.requirement
    return requirement === field.requirement ? field : { ...field, requirement }
  }
  const context = createNestedTargetContext(evaluation)
  const nestedBindings = nested.map(({ binding, path }) => ({
    binding,
    path,
    target: withDecidedRequirement(resolveNestedTarget(path, properties, context), path, properties, evaluation),
  }))
  return {
    schemaByName: cachedCompute(slotsByName, properties, () => new Map(properties.map((slot) => [slot.name, slot]))),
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
      nestedBindings,
      unboundMembers: unboundMembersOf(nestedBindings, properties, evaluation),
    },
  }
}

function unboundMembersOf(
  nested: readonly NestedBinding[],
  properties: readonly CatalogSchemaSlot[],
  evaluation: CatalogRequirementEvaluation,
): readonly BindingParameterPath[] {
  if (nested.length === 0) return []
  // A skipped binding or one that leads to no field fills nothing. With `version.major` bound and
  // `version.minor` skipped, `version.minor` can still be told as unbound.
  const bound = nested.filter(({ binding, target }) => binding.kind !== 'skip' && target.kind === 'slot')
  // Each object above a bound place, with one path that leads through it: `a.b.c` gives `a` and
  // `a.b`. Which path is kept does not matter, as they share the steps up to the holder.
  const holders = new Map(
    bound.flatMap(({ path }) =>
      path.segments.slice(0, -1).map((_, index) => [PropertyPath.prefix(path, index + 1), path] as const),
    ),
  )
  // Holders count as bound, or `a` would report its required member `a.b` although `a.b.c` is
  // bound.
  const boundPlaces = new Set([...bound.map(({ path }) => path.raw), ...holders.keys()])
  return Array.from(holders).flatMap(([holder, { segments }]) => {
    // For holder `a.b` these are the first two segments, taken from the path instead of parsed
    // again.
    const steps = segments.slice(0, holder.split('.').length)
    const slot = Result.valueOrUndefined(CatalogSchemaProperty.resolvePath(properties, steps))
    // Only an inner model has members of its own to check; a holder of another type, or one that
    // is not found, is passed over.
    if (slot?.type.kind !== 'innerModel') return []
    return evaluation.fieldRequirements(slot.type.properties, holder).flatMap(({ name, requirement }) => {
      const place = BindingParameterPath.child(BindingParameterPath.trusted(holder), name)
      // A bound element such as `a.list[0]` binds `a.list`; the bracket in the prefix keeps
      // `a.listing` from counting.
      const isBound = boundPlaces.has(place) || Array.from(boundPlaces).some((other) => other.startsWith(`${place}[`))
      return Requirement.isAlwaysRequired(requirement) && !isBound ? [place] : []
    })
  })
}

/**
 * Every binding lands in exactly one of the two lists, and both keep the order of the collection.
 */
function indexBindings(bindings: ValueBindingCollection) {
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
  // A field without an owner stands at the top level, beside `properties`.
  const siblings = (resolved.kind === 'success' && resolved.value.owner?.properties) || properties
  // `version.minor` gives `version`, against which the conditions of its siblings are read; a path
  // of one step has no holder.
  const holder = PropertyPath.prefix(path, path.segments.length - 1)
  const decided = evaluation
    .fieldRequirements(siblings, holder === '' ? undefined : holder)
    .find(({ name }) => name === target.property.name)
  // The property may be shared with the catalog, so the decided requirement goes into a copy.
  return decided === undefined
    ? target
    : { ...target, property: { ...target.property, requirement: decided.requirement } }
}
