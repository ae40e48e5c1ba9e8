/*
 * Collects what is wrong with one transform in two phases: first the calls to other transforms,
 * then the direct outputs and their mappings against the catalog. Each raw error is graded by its
 * phase and by whether the reader wrote the transform or merely calls it, and the graded list is
 * put into canonical form. Two packages matter throughout: the one from which the transform is
 * looked at, held by the context, and the one that owns it, from which its references are
 * resolved. Empty choices, such as an output without an action, are passed over here, because the
 * gaps tell them.
 */
import { isUserIdParameter } from '#core/catalog/actions/action-parameters.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import type { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import type { ActionTransformDirectOutput } from '#core/model/action-transforms/transform-output.ts'
import { collectTransformStructuralIssues } from '#core/model/action-transforms/transform-structure.ts'
import { isFixedUser } from '#core/model/bindings/user-id-placeholder.ts'
import type { VisibleTransform } from '#core/model/project/visible-transforms.ts'
import { ResourceRef } from '#core/model/references/resource-ref.ts'
import { resolveMappingPathLeaf } from '#core/transforms/requests/mapping-leaf.ts'
import { validateDelegationBindings } from '#core/transforms/transform-checks/outputs/delegation-bindings.ts'
import {
  createMappingRequirementResolver,
  validateCatalogMapping,
} from '#core/transforms/transform-checks/outputs/mapping-validation.ts'
import {
  type ChosenResource,
  collectResourceKeyChainErrors,
  collectUnresolvedRefErrors,
  findMountedKeyError,
  remapDiagnosticToValidationError,
} from '#core/transforms/transform-checks/outputs/resource-key-errors.ts'
import { cachedComputeWeakChain, entryOf, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { type BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import {
  canonicalizeActionTransformIssues,
  gradeTransformValidationIssue,
  type TransformValidationIssue,
} from './transform-issues.ts'
import type {
  MappingPlace,
  OutputPlace,
  TransformDelegationError,
  TransformValidationError,
} from './transform-validation-error.ts'
import type { TransformValidationContext } from './validation-context.ts'

const diagnostics = new WeakChainCache<readonly TransformValidationIssue[]>()

/** Everything that is wrong with a transform, in the order in which a person reads it. */
export const collectActionTransformDiagnostics = (
  target: VisibleTransform,
  context: TransformValidationContext,
  /** Told to those who call the transform: they did not write it. */
  inDelegationTarget = false,
): readonly TransformValidationIssue[] => {
  const { bound, catalog } = context
  const inputs = [bound.project.structure, catalog, target.transform]
  // The same transform can be judged from several packages and graded differently when it is
  // reached through a call, so the key needs the viewer, the owner and the flag. Without the flag,
  // a caller could get the grades meant for the author.
  const key = [bound.pkg.id, target.package.id, inDelegationTarget].join('/')
  return cachedComputeWeakChain(diagnostics, inputs, key, () => {
    // The phase is kept in the issue and also takes part in the grading, so an error must be
    // passed with the phase that it came from.
    const issuesOf = (
      phase: 'delegationResolution' | 'catalogValidation',
      errors: readonly TransformValidationError[],
    ): readonly TransformValidationIssue[] =>
      errors.map((error) => ({ phase, error, ...gradeTransformValidationIssue({ phase, error, inDelegationTarget }) }))
    return canonicalizeActionTransformIssues(
      [
        ...issuesOf('delegationResolution', delegationErrors(target, context)),
        ...issuesOf('catalogValidation', catalogErrors(target, context)),
      ],
      (first) => first,
    )
  })
}

function delegationErrors(
  target: VisibleTransform,
  context: TransformValidationContext,
): readonly TransformValidationError[] {
  const expansion = context.resolution.expand(target)
  // A diagnostic of the expansion knows only the index of the output, so the called transform is
  // looked up there to complete the place. If that output is no call, or its target is not chosen
  // yet, the diagnostic is dropped.
  const expansionErrors = expansion.diagnostics.flatMap((diagnostic): readonly TransformDelegationError[] => {
    // The index is taken out of the diagnostic because it belongs into the place of the error.
    const { outputIndex, ...issue } = diagnostic
    const output = target.transform.outputs[outputIndex]
    if (output?.kind !== 'delegation' || output.invocation.target.kind === 'unselected') return []
    const { transformPackageId: targetPackageId, transformId: targetTransformId } = output.invocation.target
    return [{ ...issue, where: { kind: 'delegation', outputIndex, targetPackageId, targetTransformId } }]
  })
  return [
    ...expansionErrors,
    ...expansion.resourceRefRemapDiagnostics.map(remapDiagnosticToValidationError),
    ...validateDelegationBindings(target, context),
  ]
}

function catalogErrors(
  target: VisibleTransform,
  context: TransformValidationContext,
): readonly TransformValidationError[] {
  const { transform } = target
  // References in the transform mean what they mean in its own package, even when another package
  // is looking.
  const owner = context.bound.withPackage(target.package)
  // The index is attached before calls are filtered out, so it remains the position among all
  // outputs: with a call at 0 and a direct output at 1, the direct one is still reported as 1.
  const direct = transform.outputs.flatMap((output, outputIndex) =>
    output.kind === 'direct' ? [{ output, outputIndex }] : [],
  )
  // An unknown action gives one error for its output, and mappingErrors then says nothing about
  // its fields, so a misspelt name does not bring an error for each mapping.
  return [
    ...collectTransformStructuralIssues(transform).map((error) => ({
      kind: 'structural' as const,
      where: { kind: 'transform' as const },
      error,
    })),
    ...collectUnresolvedRefErrors(namedResources(transform.importedResourceRefs, direct), owner),
    ...categoryErrors(target, context),
    ...direct.flatMap(({ output: { actionName }, outputIndex }) =>
      actionName === undefined || context.catalog.getTransactionAction(actionName) !== undefined
        ? []
        : [{ kind: 'unknownOutputAction' as const, where: outputPlace(outputIndex, actionName) }],
    ),
    ...direct.flatMap(({ output, outputIndex }) => mappingErrors(output, outputIndex, target, context)),
  ]
}

/** Each resource once that the transform itself names: the list of imports stands for all that name the same. */
function namedResources(
  imported: readonly ResourceRef[],
  outputs: readonly { readonly output: ActionTransformDirectOutput; readonly outputIndex: number }[],
): Iterable<ChosenResource> {
  // The resource of an output is placed at the output as a whole, while that of a mounted property
  // is placed at the request field that uses it.
  const ofOutputs = outputs.flatMap(({ output: { resourceRef, parameterMappings }, outputIndex }): ChosenResource[] => [
    ...(resourceRef === undefined ? [] : [{ ref: resourceRef, chosenIn: { outputIndex } }]),
    ...parameterMappings.flatMap((mapping) =>
      mapping.kind === 'mountedResourceProperty'
        ? [{ ref: mapping.resourceRef, chosenIn: { outputIndex, requestParameter: mapping.parameterName } }]
        : [],
    ),
  ])
  const named = new Map<string, ChosenResource>()
  // The first entry for a key stays, so the order matters. A resource that is both imported and
  // used in output 2 is reported once, without a place in an output; one that only outputs 0 and 2
  // use is reported at output 0.
  for (const chosen of [...imported.map((ref) => ({ ref })), ...ofOutputs]) {
    entryOf(named, ResourceRef.toKey(chosen.ref), () => chosen)
  }
  return named.values()
}

/** Also for actions that called transforms send. */
const categoryErrors = (
  target: VisibleTransform,
  { resolution, catalog }: TransformValidationContext,
): readonly TransformValidationError[] =>
  resolution.expand(target).entries.flatMap(({ output: { actionName }, outputIndex }) => {
    // An action for which the catalog gives no category cannot be compared, so it is passed over.
    const actualCategory = actionName && catalog.getActionCategory(actionName)
    const expectedCategory = target.transform.category
    if (actionName === undefined || actualCategory === undefined || actualCategory === expectedCategory) return []
    // The index is the one that the expansion gives, while the action name may be that of a called
    // transform.
    const where = outputPlace(outputIndex, actionName)
    return [{ kind: 'actionCategoryMismatch' as const, where, actualCategory, expectedCategory }]
  })

const outputPlace = (outputIndex: number, actionName: string): OutputPlace => ({
  kind: 'output',
  outputIndex,
  actionName: UnverifiedKvxActionName(actionName),
})

/**
 * Reports a request that would always go out for the same user. Without slots nothing is reported,
 * because then no field is known to hold a user id.
 */
function fixedUserError(
  mapping: OutputParameterMapping,
  where: MappingPlace,
  slots: readonly CatalogSchemaSlot[] = [],
): TransformValidationError | undefined {
  // Only these two kinds carry a text of their own; for the others the user is not known before
  // the transform runs.
  const user = mapping.kind === 'static' || mapping.kind === 'placeholder' ? mapping.value : undefined
  const name: string = mapping.parameterName
  // The whole name of the mapping is compared with the slots of the request itself, so a nested
  // path such as list[0].userId does not match a slot called userId.
  const isOfPlayer = slots.some((slot) => slot.name === name && isUserIdParameter(slot))
  return isOfPlayer && isFixedUser(user) ? { kind: 'fixedUser', where, user } : undefined
}

/** Nothing for an output whose action the catalog does not know. */
function mappingErrors(
  output: ActionTransformDirectOutput,
  outputIndex: number,
  target: VisibleTransform,
  { bound, catalog }: TransformValidationContext,
): readonly TransformValidationError[] {
  const { actionName, parameterMappings } = output
  const entry = actionName && catalog.getTransactionActionEntry(actionName)
  if (actionName === undefined || entry === undefined) return []
  const { action, service } = entry
  // If the parameters cannot be resolved, the slots are undefined and the other checks go on;
  // fixedUserError then works with an empty list.
  const requestSlots = Result.valueOrUndefined(catalog.resolveActionParameters(action, service.serviceName))
  const owner = bound.withPackage(target.package)
  const scope = { bound: owner, catalog }
  // Built once from all mappings of the output, because a single mapping does not show what the
  // others set.
  const resolveRequirement = createMappingRequirementResolver(parameterMappings)
  const placeOf = (requestParameter: BindingParameterPath): MappingPlace => ({
    kind: 'mapping',
    outputIndex,
    requestParameter,
    actionName: UnverifiedKvxActionName(actionName),
  })
  const errors = parameterMappings.flatMap((mapping) => {
    const where = placeOf(mapping.parameterName)
    const path = PropertyPath.fromBindingParameterPath(mapping.parameterName)
    const resolved = resolveMappingPathLeaf(path, action, catalog)
    const { transform } = target
    const question = { mapping, where, path, resolved, resolveRequirement, requestSlots, transform, owner }
    // One mapping gives at most one error here: the check for a fixed user is made only if the
    // catalog check found nothing.
    const error = validateCatalogMapping(question) ?? fixedUserError(mapping, where, requestSlots)
    // The key of a mounted resource is compared with the type at the end of the path, so this step
    // needs a path that was resolved and a mapping that is otherwise in order.
    if (error !== undefined || mapping.kind !== 'mountedResourceProperty' || resolved.kind === 'failure') {
      return error ?? []
    }
    return findMountedKeyError(mapping, where, resolved.value, scope) ?? []
  })
  // The chain of resource keys is judged for the output as a whole, so it comes after the single
  // mappings. It shares placeOf with them, which keeps the places in the same form.
  return [...errors, ...collectResourceKeyChainErrors(output, placeOf, scope)]
}
