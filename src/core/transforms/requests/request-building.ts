/*
 * Turns the parameter mappings of a transform output into the request object of one action. `plan`
 * does the part that no row changes: it checks the mappings and parses their paths into slots.
 * `buildAction` then fills a new object from those slots with the values in an `ArgumentContext`,
 * and ends in exactly one `RequestOutcome`. Ask `unboundTargetParameters` first, then
 * `evaluateConditions`, and build only when the conditions hold. `validateMatchedActionRequest`
 * compares a finished request with the catalog and reports through the list of warnings that it is
 * given.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import {
  TransformCondition,
  type TransformConditionEvalError,
} from '#core/model/action-transforms/transform-condition.ts'
import { ActionTransformDirectOutput } from '#core/model/action-transforms/transform-output.ts'
import type { ActionTransformParameterCollection } from '#core/model/action-transforms/transform-parameter.ts'
import { haveRequestPathIssues } from '#core/model/action-transforms/transform-structure.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { StaticObject, StaticValue } from '#core/values/json/static-value.ts'
import {
  createMutableStructuredValue,
  normalizeStructuredValue,
  setNestedValue,
} from '#core/values/json/structured-value.ts'
import type { KvxActionName } from '#core/values/names/catalog-names.ts'
import type { TransformParameterName } from '#core/values/names/names.ts'
import { type BindingParameterPath, PropertyPath, ValuePath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import type { ExpandedOutput, ForwardedRequirement } from './delegation-materialisation.ts'
import { missingRequestFields } from './missing-request-fields.ts'
import type { RequestPlace, RequestWarning } from './request-issues.ts'

/** A mapping with the place that it fills. */
type RequestSlot = { readonly mapping: OutputParameterMapping; readonly path: PropertyPath }

/** How an output builds its requests, the same for all rows. */
export type RequestPlan =
  /** No action is chosen, or the mappings write into each other. */
  | { readonly kind: 'unbuildable' }
  | {
      readonly kind: 'buildable'
      readonly actionName: KvxActionName
      readonly slots: readonly RequestSlot[]
      /**
       * True when expansion has already dropped optional mappings. A list can then have a hole
       * even if the row itself omits nothing, so `buildAction` looks for gaps in that case too.
       */
      readonly omitsDelegatedMappings: boolean
      readonly forwardedRequirements: readonly ForwardedRequirement[]
    }

/** What one row hands to a transform. */
export type ArgumentContext = {
  /**
   * A missing entry means that the row leaves the parameter open. An entry that holds null counts
   * as given.
   */
  readonly resolvedArguments: ReadonlyMap<string, StaticValue>
  readonly parameters: ActionTransformParameterCollection
  /** Keys of resources by the request field that takes them. */
  readonly resourceKeyValues: ReadonlyMap<string, StaticValue>
  /** The value as the backend takes it; nothing keeps the action from being sent. */
  readonly projectMappingValue: (mapping: OutputParameterMapping, value: StaticValue) => StaticValue | undefined
}

type RequestOutcome =
  /** Other checks have told the cause. */
  | { readonly kind: 'skipped' }
  | { readonly kind: 'requiredTargetParameterUnbound'; readonly parameterNames: readonly TransformParameterName[] }
  | { readonly kind: 'resourceKeyMissing'; readonly resourceKeyNames: readonly BindingParameterPath[] }
  /** Arguments that are left out leave gaps in these lists. */
  | { readonly kind: 'sparseArray'; readonly requestParameters: readonly string[] }
  | {
      readonly kind: 'success'
      readonly action: KvxActionName
      readonly request: StaticObject
      readonly omittedOptionalParameters: readonly TransformParameterName[]
    }

/** Places inside the values of arguments that are filled while the game runs, by parameter. */
export type ArgumentRuntimePaths = ReadonlyMap<string, readonly ValuePath[]>

/**
 * `conditionIndex` is the position in the list of conditions, so a caller can point at the one
 * that could not be decided.
 */
type RuntimeArgumentUnresolved = {
  readonly kind: 'runtimeArgumentUnresolved'
  readonly conditionIndex: number
} & Pick<TransformCondition, 'sourceParameter' | 'operator'>

const SKIPPED: RequestOutcome = { kind: 'skipped' }

export function plan({ output, omittedOptionalMappings, forwardedRequirements }: ExpandedOutput): RequestPlan {
  const { parameterMappings } = output
  // Omitted optional mappings take part in the path check as well, so a clash with one of them
  // makes the output unbuildable even though it gets no slot.
  const isBuildable =
    ActionTransformDirectOutput.isConfigured(output) &&
    !haveRequestPathIssues([...parameterMappings, ...omittedOptionalMappings])
  if (!isBuildable) return { kind: 'unbuildable' }
  return {
    kind: 'buildable',
    actionName: output.actionName,
    slots: parameterMappings.map((mapping) => ({
      mapping,
      path: PropertyPath.fromBindingParameterPath(mapping.parameterName),
    })),
    omitsDelegatedMappings: omittedOptionalMappings.length > 0,
    forwardedRequirements,
  }
}

/** The action that one row sends. The conditions of the output hold already. */
export function buildAction(requestPlan: RequestPlan, context: ArgumentContext): RequestOutcome {
  if (requestPlan.kind === 'unbuildable') return SKIPPED
  const { actionName, slots, omitsDelegatedMappings, forwardedRequirements } = requestPlan
  // Repeats the check for callers that did not ask before. The result names the parameter of the
  // called transform, not the optional source that was left open, and lists it once even if
  // several requirements share it.
  const unbound = unboundTargetParameters(forwardedRequirements, context)
  if (unbound.length > 0) return { kind: 'requiredTargetParameterUnbound', parameterNames: unbound }

  const request = createMutableStructuredValue()
  // Holds just the paths that were really set. The gap check below depends on omitted slots being
  // absent from it.
  const written: PropertyPath[] = []
  // A set, because several mappings may read the same optional parameter and its name should be
  // reported once.
  const omittedOptionalParameters = new Set<TransformParameterName>()
  // Gathered over the whole loop, so that the outcome names all missing keys and not just the
  // first.
  const resourceKeyNames: BindingParameterPath[] = []
  for (const { mapping, path } of slots) {
    const resolved = resolveMappingValue(mapping, context)
    switch (resolved.kind) {
      // Ends the row at once and drops the keys gathered so far, so an unavailable argument wins
      // over a missing resource key.
      case 'unavailable':
        return SKIPPED
      case 'optionalOmitted':
        omittedOptionalParameters.add(resolved.parameterName)
        break
      case 'resourceKeyMissing':
        resourceKeyNames.push(mapping.parameterName)
        break
      case 'value': {
        const value = context.projectMappingValue(mapping, resolved.value)
        // The projector from `requestMappingValueProjector` has pushed its warning before it
        // returns undefined, so the row is skipped without a second report. A projected null is a
        // value and is written.
        if (value === undefined) return SKIPPED
        setNestedValue(request, path.segments, value)
        written.push(path)
        break
      }
      default:
        assertNever(resolved)
    }
  }
  if (resourceKeyNames.length > 0) return { kind: 'resourceKeyMissing', resourceKeyNames }
  // Gaps matter here only if something was left out. Say `items[0].name` reads an omitted optional
  // parameter and `items[1].name` has a value: `written` holds just the second path, index 0 is a
  // hole, and the outcome is `sparseArray` for that list instead of a request with shifted or
  // empty members.
  if (omittedOptionalParameters.size > 0 || omitsDelegatedMappings) {
    const gaps = PropertyPath.nonContiguousArrayIndices(written, (path) => path)
    if (gaps.length > 0) return { kind: 'sparseArray', requestParameters: gaps.map(({ arrayPath }) => arrayPath) }
  }
  return {
    kind: 'success',
    action: actionName,
    request: normalizeStructuredValue(request, 'a request that is built from its mappings'),
    omittedOptionalParameters: [...omittedOptionalParameters],
  }
}

/**
 * Parameters that called transforms require and that the row leaves open, because an optional one hands them on. To
 * be asked before the conditions: those would take a missing argument for an empty one.
 */
export const unboundTargetParameters = (
  requirements: readonly ForwardedRequirement[],
  { resolvedArguments, parameters }: Pick<ArgumentContext, 'resolvedArguments' | 'parameters'>,
): readonly TransformParameterName[] => [
  ...new Set(
    requirements
      .filter(
        ({ sourceParameter }) => parameters.isOptional(sourceParameter) && !resolvedArguments.has(sourceParameter),
      )
      .map(({ parameterName }) => parameterName),
  ),
]

/**
 * The kinds differ in what they do to the row: `unavailable` skips it, `optionalOmitted` leaves
 * one field out, and `resourceKeyMissing` lets the loop go on but prevents success.
 */
type MappingValue =
  | { readonly kind: 'value'; readonly value: StaticValue }
  | { readonly kind: 'optionalOmitted'; readonly parameterName: TransformParameterName }
  | { readonly kind: 'resourceKeyMissing' | 'unavailable' }

function resolveMappingValue(
  mapping: OutputParameterMapping,
  { resolvedArguments, parameters, resourceKeyValues }: Omit<ArgumentContext, 'projectMappingValue'>,
): MappingValue {
  switch (mapping.kind) {
    case 'static':
    case 'placeholder':
      return { kind: 'value', value: mapping.value }
    case 'parameter': {
      const { sourceParameter } = mapping
      if (sourceParameter === undefined) return { kind: 'unavailable' }
      const value = resolvedArguments.get(sourceParameter)
      // Compared with undefined, so null, 0, false and an empty string all go into the request.
      if (value !== undefined) return { kind: 'value', value }
      // Without an argument, a required parameter stops the whole request, while an optional one
      // costs only its own field.
      if (!parameters.isOptional(sourceParameter)) return { kind: 'unavailable' }
      return { kind: 'optionalOmitted', parameterName: sourceParameter }
    }
    case 'resourceKey':
    case 'mountedResourceProperty': {
      // Both kinds look up the request field, not the resource, so whoever fills
      // `resourceKeyValues` has to settle beforehand which resource supplies the field.
      const value = resourceKeyValues.get(mapping.parameterName)
      return value === undefined ? { kind: 'resourceKeyMissing' } : { kind: 'value', value }
    }
    default:
      return assertNever(mapping)
  }
}

/** Whether an output runs for a row. */
export function evaluateConditions(
  conditions: readonly TransformCondition[],
  {
    resolvedArguments,
    parameters,
    requestValueParameters,
    runtimePaths,
  }: Pick<ArgumentContext, 'resolvedArguments' | 'parameters'> & {
    /** Parameters whose arguments are what another transform sends. */
    readonly requestValueParameters: ReadonlySet<string>
    /**
     * An empty path stands for the whole argument; a longer one for a place inside it.
     */
    readonly runtimePaths: ArgumentRuntimePaths
  },
): Result<boolean, RuntimeArgumentUnresolved | TransformConditionEvalError> {
  // All conditions must hold, and an empty list does. The first one that is false or fails ends
  // the loop, so a false condition hides errors in those after it.
  for (const [conditionIndex, condition] of conditions.entries()) {
    const { sourceParameter, operator, value } = condition
    const argument = resolvedArguments.get(sourceParameter)
    // Only a runtime value that replaces the whole argument counts. With a path such as
    // `['count']` the condition is still evaluated on the argument as it stands.
    const isRuntimeValue = runtimePaths.get(sourceParameter)?.some((path) => path.length === 0) === true
    // A comparison with null goes on to evaluation even for a runtime value, as does a missing
    // argument; any other comparison would need the value that is not known yet.
    if (argument !== undefined && value !== null && isRuntimeValue) {
      return Result.failure({ kind: 'runtimeArgumentUnresolved', conditionIndex, sourceParameter, operator })
    }
    // Arguments that another transform sends are compared without the declared type, as they
    // already have the form of a request.
    const type = requestValueParameters.has(sourceParameter) ? undefined : parameters.getByName(sourceParameter)?.type
    // A parameter left open is evaluated as null. This is why unbound requirements have to be
    // found before the conditions run.
    const holds = TransformCondition.evaluate(condition, argument ?? null, type)
    // Passes on either the failure or the successful false, so callers must check `kind` before
    // they read the value.
    if (holds.kind === 'failure' || !holds.value) return holds
  }
  return Result.success(true)
}

/** The places of the output's request that are filled while the game runs. */
export const runtimeRequestPaths = (
  { parameterMappings }: Pick<ActionTransformDirectOutput, 'parameterMappings'>,
  runtimePaths: ArgumentRuntimePaths,
): readonly ValuePath[] =>
  parameterMappings.flatMap((mapping) => {
    const path = PropertyPath.parse(mapping.parameterName)
    if (path === undefined) return []
    const place = ValuePath.fromPropertyPath(path)
    // The whole field of a placeholder is filled at run time, so its place is reported without
    // looking at `runtimePaths`.
    if (mapping.kind === 'placeholder') return [place]
    if (mapping.kind !== 'parameter' || mapping.sourceParameter === undefined) return []
    // Moves paths from inside the argument to the request: place `['items', 0]` with inner
    // `['count']` gives `['items', 0, 'count']`, and an empty inner path gives the place itself.
    return (runtimePaths.get(mapping.sourceParameter) ?? []).map((inner) => [...place, ...inner])
  })

/** Whether the request has all that its action requires. What is missing is added to the warnings. */
export function validateMatchedActionRequest(
  { action, request }: Pick<Extract<RequestOutcome, { readonly kind: 'success' }>, 'action' | 'request'>,
  output: ActionTransformDirectOutput,
  {
    place,
    catalog,
    runtimePaths,
    warnings,
  }: {
    readonly place: RequestPlace
    readonly catalog: Catalog
    readonly runtimePaths: ArgumentRuntimePaths
    /**
     * Appended to in place; the caller owns the list and may share it between outputs.
     */
    readonly warnings: RequestWarning[]
  },
): boolean {
  const entry = catalog.getTransactionActionEntry(action)
  // An action that the catalog does not know has no schema to compare with, so the request passes
  // without a warning.
  if (entry === undefined) return true
  const slots = catalog.resolveActionParameters(entry.action, entry.service.serviceName)
  if (slots.kind === 'failure') {
    warnings.push({ kind: 'requestSchemaUnresolved', ...place })
    return false
  }
  // The runtime places go along with the request, since their final values are not in it yet.
  const missing = missingRequestFields(request, slots.value, runtimeRequestPaths(output, runtimePaths))
  for (const requestParameter of missing) {
    // Only a `resourceKey` mapping sets the flag, not a `mountedResourceProperty`. When it is
    // false, the spread below adds no property, which fits a type that allows just true or
    // absence.
    const isKeyMissing = output.parameterMappings.some(
      ({ kind, parameterName }) => kind === 'resourceKey' && parameterName === requestParameter,
    )
    warnings.push({
      kind: 'requiredRequestFieldMissing',
      ...place,
      requestParameter,
      ...(isKeyMissing && { isKeyMissing }),
    })
  }
  return missing.length === 0
}
