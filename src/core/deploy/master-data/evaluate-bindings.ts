import type { ExpandedBindings, UnmountedBindingExpansion } from '#core/deploy/expansion/binding-expansion.ts'
import { expandMasterDataBindings } from '#core/deploy/expansion/expand-master-data-bindings.ts'
import type { ExpandableResource } from '#core/deploy/expansion/expansion-context.ts'
import type { TransformSelectionWarning, UnsupportedBindingWarning } from '#core/deploy/expansion/expansion-warnings.ts'
import { projectActionPropertyBindings } from '#core/deploy/expansion/row-json/action-values.ts'
import { runtimePathsOfPlaceholder } from '#core/deploy/expansion/slot-bindings.ts'
import { deduplicateBindingExpansionWarnings } from '#core/deploy/expansion/warnings/warning-deduplicator.ts'
import type { BuildScope } from '#core/deploy/master-data/graph/build-inputs.ts'
import { injectResourceKeys } from '#core/deploy/master-data/keys/resource-keys.ts'
import {
  assembleResourceZuqStrings,
  injectResourceZuqFieldMounts,
  injectResourceZuqParentKeys,
} from '#core/deploy/master-data/keys/zuq-strings.ts'
import type { ExpandedBinding, ExpandedProgram } from '#core/deploy/reads/expanded-entry.ts'
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import { ACTION_PROGRAM_PATH, type ActionProgram } from '#core/model/bindings/action-program.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { MasterDataBindingExecution } from '#core/model/resources/master-data/binding-execution.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { MasterDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import { resourceWriteConflicts } from '#core/transforms/binding-checks/schema/resource-binding-facts.ts'
import { projectConcreteProgramRequestBindings } from '#core/transforms/requests/request-projection.ts'
import { materializeResolutions } from '#core/transforms/transform-checks/overlays/resource-transforms.ts'
import { withMembers } from '#core/values/collections/collection.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import type { Steps } from '#core/values/steps.ts'
import type { BuildRefusalError } from './build-errors.ts'
import type { MasterDataBuildWarning } from './build-warnings.ts'
import { materializeActionPropertyTransforms } from './materialize-transforms.ts'

type EvaluationContext = {
  readonly scope: BuildScope
  readonly instanceResolver: DeployInstanceResolver
  readonly subtree: MasterDataResourceCollection
}

type Refusal = BuildRefusalError | ApplicationError

export type EvaluatedBindings = {
  /** In the order in which the resources were given. */
  readonly expandedBindings: ReadonlyMap<MasterDataResourceId, ExpandedBindings>
  readonly warnings: readonly MasterDataBuildWarning[]
}

/** Fills the fields of each resource. The first one that cannot be filled ends it. */
export function* evaluateMasterDataBindings(
  resources: readonly ExpandableResource[],
  context: EvaluationContext,
): Steps<Result<EvaluatedBindings, Refusal>> {
  const expandedBindings = new Map<MasterDataResourceId, ExpandedBindings>()
  const warnings: MasterDataBuildWarning[] = []
  for (const resource of resources) {
    const evaluated = yield* evaluateResourceBindings(resource, context)
    if (evaluated.kind === 'failure') return evaluated
    expandedBindings.set(resource.id, evaluated.value.expandedBindings)
    // A call takes no hundred thousand arguments, which warnings about rows may become.
    for (const warning of evaluated.value.warnings) warnings.push(warning)
  }
  return Result.success({ expandedBindings, warnings })
}

export type EvaluatedResource = {
  readonly expandedBindings: ExpandedBindings
  readonly warnings: readonly MasterDataBuildWarning[]
}

export function* evaluateResourceBindings(
  resource: ExpandableResource,
  context: EvaluationContext,
): Steps<Result<EvaluatedResource, Refusal>> {
  const expanded = yield* expandResourceBindings(resource, context)
  yield
  if (expanded.kind === 'failure') return expanded
  return evaluateResourceBindingSteps(resource.authoredResource, expanded.value, context)
}

function* expandResourceBindings(
  resource: ExpandableResource,
  { scope, instanceResolver }: EvaluationContext,
): Steps<Result<ExpandedBindings, BuildRefusalError>> {
  return resource.effectiveMountPath === undefined
    ? buildUnmountedSingleEntryBindings(resource, scope)
    : yield* expandMasterDataBindings({ resource, scope, instanceResolver })
}

/** Each step needs what those before it have filled: a resource name takes its namespace from the parents' keys. */
function evaluateResourceBindingSteps(
  resource: MasterDataResource,
  expandedBindings: ExpandedBindings,
  context: EvaluationContext,
): Result<EvaluatedResource, ApplicationError> {
  const { scope } = context
  const { catalog } = scope
  const materialized = materializeActionPropertyTransforms(expandedBindings, { ...context, resource })
  // Only now can warnings stand for several rows: a transform may fill what one of them lacks, and not the others.
  const merged = withMembers(materialized, { warnings: deduplicateBindingExpansionWarnings(materialized.warnings) })
  const keyed = injectResourceKeys(resource, merged, context)
  if (keyed.kind === 'failure') return keyed
  const mounted = injectResourceZuqFieldMounts(resource, keyed.value.expandedBindings, scope)
  const withParentKeys = injectResourceZuqParentKeys(resource, mounted, scope)
  const assembled = assembleResourceZuqStrings(resource, withParentKeys.expandedBindings, catalog)
  const model =
    catalog.getModelFor(resource.location) ??
    invariantViolation(`Invariant violation: the catalog lacks the model of '${resource.id}', which is built`)
  return Result.success({
    expandedBindings: projectActionPropertyBindings(assembled.expandedBindings, model),
    warnings: [
      ...transformSelectionWarnings(resource, scope),
      ...keyed.value.warnings,
      ...withParentKeys.warnings,
      ...assembled.warnings,
    ],
  })
}

/** Bindings of the resource that write over each other. */
export const writeConflictWarnings = (resource: MasterDataResource): readonly MasterDataBuildWarning[] =>
  resourceWriteConflicts(resource).map((conflict) => ({ ...conflict, resourceId: resource.id }))

/** Packages that replace the same action property keep each other's transforms from running. */
function transformSelectionWarnings(
  resource: MasterDataResource,
  { bound }: BuildScope,
): readonly MasterDataBuildWarning[] {
  const conflicts = materializeResolutions(resource, bound).flatMap(({ target, selection }) => {
    if (selection.kind !== 'conflicted') return []
    const { scope: slot, propertyId: targetProperty } = target
    const warning: TransformSelectionWarning & { readonly actionProperty?: string } = {
      kind: 'transformReplaceConflict',
      parameterName: ACTION_PROGRAM_PATH,
      targetProperty,
      hostPackageIds: selection.declarations.map(({ packageId }) => packageId),
      ...(slot.kind === 'actionProperty' ? { actionProperty: slot.propertyName } : {}),
    }
    return [{ ...warning, resourceId: resource.id }]
  })
  return [...new Map(conflicts.map((warning) => [DomainFingerprint.canonicalize(warning), warning])).values()]
}

type Unsupported = UnsupportedBindingWarning & { readonly actionProperty?: string }

/** A resource without rows is written once, with what is fixed. */
function buildUnmountedSingleEntryBindings(
  { id: resourceId, bindings, actionProgram, actionPropertyBindings: groups }: ExpandableResource,
  { catalog }: Pick<BuildScope, 'catalog'>,
): Result<UnmountedBindingExpansion, BuildRefusalError> {
  const warnings: Unsupported[] = []
  const literalsOf = (
    declared: ValueBindingCollection<RuntimeValueBinding>,
    ofProperty: { readonly actionProperty?: KvxPropertyName } = {},
  ): Result<readonly ExpandedBinding[], BuildRefusalError> => {
    const literals: ExpandedBinding[] = []
    for (const binding of declared.preferredBindings) {
      const execution = MasterDataBindingExecution.classify(binding, 'unmounted')
      if (execution.kind === 'execute') literals.push(literalOf(binding))
      if (execution.kind !== 'refused') continue
      const { kind, parameterName, bindingKind } = execution.refusal
      if (kind !== 'unsupportedMasterDataBindingKind') {
        return Result.failure({ kind: 'unsupportedUnmountedBinding', resourceId, refusal: execution.refusal })
      }
      warnings.push({ kind, parameterName, bindingKind, ...ofProperty })
    }
    return Result.success(literals)
  }
  const programOf = (
    program: ActionProgram,
    actionProperty?: KvxPropertyName,
  ): Result<ExpandedProgram, BuildRefusalError> => {
    if (program.kind !== 'concrete') return Result.failure({ kind: 'unsupportedUnmountedProgram', resourceId })
    const { actionName, requestBindings } = program
    const literals = literalsOf(requestBindings, actionProperty === undefined ? {} : { actionProperty })
    return Result.map(literals, (request) => ({
      kind: 'concrete',
      actionName,
      requestBindings: projectConcreteProgramRequestBindings(actionName, request, catalog),
    }))
  }

  const model = literalsOf(bindings)
  if (model.kind === 'failure') return model
  const root = actionProgram && programOf(actionProgram)
  if (root?.kind === 'failure') return root
  const properties = Result.traverse(groups, ({ propertyName, program }) =>
    program === undefined
      ? Result.success({ propertyName })
      : Result.map(programOf(program, propertyName), (expanded) => ({ propertyName, program: expanded })),
  )
  if (properties.kind === 'failure') return properties
  return Result.success({
    kind: 'unmountedSingleEntry',
    resourceId,
    singleEntry: {
      bindings: model.value,
      ...(root === undefined ? {} : { actionProgram: root.value }),
      ...(groups.length === 0 ? {} : { actionPropertyBindings: properties.value }),
    },
    warnings,
  })
}

function literalOf(binding: RuntimeValueBinding): ExpandedBinding {
  switch (binding.kind) {
    case 'static':
      return { parameterName: binding.parameterName, value: binding.value }
    case 'placeholder':
      return {
        parameterName: binding.parameterName,
        value: binding.value,
        runtimePaths: runtimePathsOfPlaceholder(binding.value),
      }
    default:
      return invariantViolation('Invariant violation: An unmounted executable binding must be independent of a row')
  }
}
