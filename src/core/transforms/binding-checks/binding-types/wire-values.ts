/*
 * Checks an entry of master data after it was built, to tell which values of the wrong type really
 * go out with it. `sentBindingSlotIssues` first keeps the earlier issues whose value the entry
 * holds, then validates fixed values and results of calculations as they stand in the JSON. An
 * error that was already known from the written value is swapped for that known object, and the
 * last step recognizes it by identity. Both halves read the JSON through `valueAt`, which gives
 * undefined for a path that leads nowhere.
 */
import { CatalogSchemaProperty } from '#core/catalog/schema/schema-path.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import { createStaticValueValidationContext, type StaticSlotError } from '#core/catalog/values/static-slot-check.ts'
import { ACTION_PROGRAM_PATH, ACTION_REQUEST_FIELD } from '#core/model/bindings/action-program.ts'
import type { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { BindingSlotIssue } from '#core/transforms/binding-checks/binding-slot-issue.ts'
import type { ResourceQuestion } from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { resourceModelBindingFacts } from '#core/transforms/binding-checks/schema/resource-binding-facts.ts'
import type { BindingFindings, StaticMismatches } from '#core/transforms/binding-checks/schema/schema-validation.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import { isStaticList, isStaticObject, type StaticObject, StaticValue } from '#core/values/json/static-value.ts'
import { type BindingParameterPath, PropertyPath, ValuePath } from '#core/values/paths/property-path.ts'

/** An entry of master data as it is sent. */
export type BuiltEntry = {
  /**
   * The form that is validated; `emittedStaticBindings` serves only to tell whether a fixed value
   * is still the written one.
   */
  readonly json: StaticObject
  /** What bindings gave, before it took the backend's form. */
  readonly emittedStaticBindings?: ReadonlyMap<BindingParameterPath, StaticValue>
}

/**
 * One context for all calls, set to judge values in the form in which a model is sent.
 */
const wireValues = createStaticValueValidationContext('modelWire')

/**
 * Whether the values that bindings fix still fit their fields in the entry that was built, and whether the results of
 * calculations do, whose types nobody knows before.
 */
function validateMasterDataStaticWireValues({
  bindings,
  entry: { json, emittedStaticBindings },
  properties,
  authoredMismatches,
}: {
  readonly bindings: ValueBindingCollection
  readonly entry: BuiltEntry
  readonly properties: readonly CatalogSchemaSlot[]
  /** What has been found of the values as they were written. */
  readonly authoredMismatches?: StaticMismatches
}): BindingFindings {
  const findings = bindings.preferredBindings.toArray().flatMap((binding) => {
    if (binding.kind !== 'static' && binding.kind !== 'expression') return []
    const { parameterName } = binding
    const path = PropertyPath.fromBindingParameterPath(parameterName)
    // Decided by the last segment alone: `prices[0]` is an array element, while `prices[0].amount`
    // is a binding again.
    const owner = path.segments.at(-1)?.index === undefined ? 'binding' : 'arrayElement'
    const value = valueAt(json, path)
    // A null field counts as not sent, but a null inside a list is still an element and goes on to
    // the check.
    if (value === undefined || (value === null && owner === 'binding')) return []
    const slot = CatalogSchemaProperty.resolvePathString(properties, parameterName)
    if (slot === undefined) return []
    const { errors, warnings } = wireValues.findSlotIssues({ parameterName, value, slot, owner })
    // A calculation has no written value to compare with, so it is never unchanged. A fixed value
    // with no emitted counterpart does not count as unchanged either.
    const isUnchanged =
      binding.kind === 'static' && StaticValue.equals(emittedStaticBindings?.get(parameterName), binding.value)
    const authored = (isUnchanged && authoredMismatches?.get(binding)) || []
    // Puts the authored object itself in place of an equal error. A copy would not do, because
    // `sentBindingSlotIssues` looks it up by reference.
    return [{ errors: errors.map((error) => authoredErrorOf(error, authored) ?? error), warnings }]
  })
  return {
    errors: findings.flatMap(({ errors }) => errors),
    warnings: findings.flatMap(({ warnings }) => warnings),
  }
}

/** An error of an unchanged value is the one that the editor tells. */
function authoredErrorOf(error: StaticSlotError, authored: readonly StaticSlotError[]): StaticSlotError | undefined {
  if (authored.length === 0) return undefined
  // The two errors come from separate validations and are different objects, so they are compared
  // by their canonical form.
  const identity = DomainFingerprint.canonicalize(error)
  return authored.find((known) => DomainFingerprint.canonicalize(known) === identity)
}

/** Values of the wrong type that reach the backend with the entry, among those found before it was built and besides. */
export function sentBindingSlotIssues(
  slotIssues: readonly BindingSlotIssue[],
  entry: BuiltEntry,
  question: ResourceQuestion,
): readonly BindingSlotIssue[] {
  const carried = slotIssues.filter((issue) => carriesBindingValue(entry.json, issue))
  const { result, staticMismatches: authoredMismatches } = resourceModelBindingFacts(question)
  // Without a schema there are no slots to validate against, but the earlier issues still hold.
  if (result.kind === 'schemaResolutionFailed') return carried
  const { bindingResult, properties } = result
  const { declaredBindings: bindings } = question.resource
  // Warnings are dropped here; of the errors, only mismatches of the value type go further.
  const { errors } = validateMasterDataStaticWireValues({ bindings, entry, properties, authoredMismatches })
  const found = errors.flatMap((cause): readonly BindingSlotIssue[] => {
    if (cause.code !== 'valueTypeMismatch') return []
    const issue = { kind: 'bindingSlotIssue', cause } as const
    // `includes` compares by identity, so this holds only for errors that were swapped for the
    // authored object.
    return [bindingResult.errors.includes(cause) ? { ...issue, reusesAuthoredCause: true } : issue]
  })
  return found.length === 0 ? carried : [...carried, ...found]
}

/** Whether the entry holds the value that the issue is about. */
export function carriesBindingValue(
  json: StaticObject,
  { cause: { parameterName }, actionProperty, inRootRequest }: BindingSlotIssue,
): boolean {
  // The order of these tests matters. Inside an action, `parameterName` is relative to its
  // request, so `count` must not be looked up in the entry itself. The presence of the action
  // property answers for everything in it.
  if (actionProperty !== undefined) return isPresent(memberOf(json, actionProperty))
  if (parameterName === ACTION_PROGRAM_PATH) return true
  if (inRootRequest) return isPresent(memberOf(json, ACTION_REQUEST_FIELD))
  const path = PropertyPath.parse(parameterName)
  // A name that cannot be parsed as a path counts as not carried.
  return path !== undefined && isPresent(valueAt(json, path))
}

/**
 * Only undefined and null are absent; `false`, `0` and an empty text are values that are sent.
 */
const isPresent = (value: StaticValue | undefined): boolean => value !== undefined && value !== null

/**
 * Own members only, so that a name such as `constructor` does not find what objects inherit.
 */
const memberOf = (value: StaticValue | undefined, name: string): StaticValue | undefined =>
  value !== undefined && isStaticObject(value) && Object.hasOwn(value, name) ? value[name] : undefined

/**
 * Walks one step at a time: `prices[0].amount` in `{ prices: [{ amount: 5 }] }` goes through the
 * list and its first element to 5. Once a step finds nothing, or meets a value of the wrong shape,
 * the rest stays undefined and nothing is thrown.
 */
const valueAt = (json: StaticObject, path: PropertyPath): StaticValue | undefined =>
  ValuePath.fromPropertyPath(path).reduce<StaticValue | undefined>((value, step) => {
    if (typeof step === 'string') return memberOf(value, step)
    return value !== undefined && isStaticList(value) ? value[step] : undefined
  }, json)
