/*
 * Finds warnings for rows that never reached the built master data, by resolving their bindings
 * and programs without a full expansion. There are two entry points: `diagnoseUnplacedSources`
 * reads values, limited by a filter to sources that can be read without a place, while
 * `diagnoseUnplacedDefinitions` checks what is wrong regardless of values. Both go through the
 * model bindings, the root program and then the program of each group, and meet in
 * `diagnoseUnplacedProgram`, whose optional `readable` argument decides between the two modes.
 * Resolved values are dropped; only the warnings are returned.
 */
import { bindingContextForInstance, ofActionProperty } from '#core/deploy/expansion/expand-instance.ts'
import type { BindingExpansionContext, RowBindingContext } from '#core/deploy/expansion/expansion-context.ts'
import type { BindingExpansionWarning, TransformCallSite } from '#core/deploy/expansion/expansion-warnings.ts'
import { programCallSite } from '#core/deploy/expansion/programs/expand-program.ts'
import {
  resolveInvocationTarget,
  resolveTransformArguments,
  type SourceFilter,
} from '#core/deploy/expansion/programs/row-transform-calls.ts'
import {
  type BindingSite,
  resolveExpansionBinding,
  resolveExpansionSource,
} from '#core/deploy/expansion/read-expansion-source.ts'
import { deployMountAt } from '#core/deploy/reads/deploy-mounts.ts'
import type { ParentInstanceOverrides } from '#core/deploy/reads/source-reads/source-read-context.ts'
import { ACTION_PROGRAM_PATH, ActionProgram } from '#core/model/bindings/action-program.ts'
import { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { TransformInvocation } from '#core/model/bindings/transform-invocation.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import type { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { MountedRow } from '#core/model/instances/mounted-row.ts'
import { MasterDataBindingExecution } from '#core/model/resources/master-data/binding-execution.ts'
import {
  type MasterDataProgramSlot,
  materializedRequestBindings,
} from '#core/model/resources/master-data/program-scopes.ts'
import type { InstanceResolverRow } from '#core/rows/identity/row-selection.ts'
import { ParsedExpression } from '#core/values/expressions/parsed-expression.ts'
import { collectExpressionBinding } from '#core/values/expressions/row-evaluation.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'

/** A row of a parent resource below which no row stands. */
type UnplacedParent = { readonly id: MasterDataResourceId; readonly row: MountedRow }

type Warnings = readonly BindingExpansionWarning[]

const ROOT_PROGRAM: MasterDataProgramSlot = { kind: 'rootProgram' }

/** What is wrong with the values that can be read for a row without a place, or for a parent row without rows. */
export function diagnoseUnplacedSources(
  expansion: BindingExpansionContext,
  row: InstanceResolverRow,
  parent?: UnplacedParent,
): Warnings {
  // With a parent, the overrides make reads of that parent resource yield the given row. The same
  // overrides go into the root context and into that of each group, so both see the same parent.
  const overrides = resolveUnplacedParentOverrides(expansion, parent)
  const canReadSource = (source: BindingSource) => canReadUnplacedSource(source, parent)
  const context = bindingContextForInstance(expansion, row, overrides)
  const { bindings, actionProgram } = expansion.resource
  return [
    ...diagnoseBindings(bindings, context, 'modelBindings', canReadSource),
    ...diagnoseUnplacedProgram(actionProgram, context, { slot: ROOT_PROGRAM, canReadSource }),
    ...expansion.groups.flatMap(({ propertyName, slot, context: group }) => {
      // A group has its own resource and context, so the row context is made anew from it. Its
      // warnings are then attributed to the action property that holds the group.
      const ofGroup = bindingContextForInstance(group, row, overrides)
      const { actionProgram: program } = group.resource
      return ofActionProperty(propertyName, diagnoseUnplacedProgram(program, ofGroup, { slot, canReadSource }))
    }),
  ]
}

/** Only when the parent's rows hold the row exactly once. */
function resolveUnplacedParentOverrides(
  { scope, instanceResolver }: BindingExpansionContext,
  parent: UnplacedParent | undefined,
): ParentInstanceOverrides | undefined {
  // Each step may give undefined: no parent, no mount path, no rows at the mount, or no single
  // matching row. The result is then undefined, and the contexts are made without overrides.
  const mount = parent && scope.pkg.masterDataResources.get(parent.id)?.ownMountPath
  const row = mount && deployMountAt({ scope, instanceResolver }, mount).rows?.rowWithIdentityOf(parent.row)
  return row && new Map([[parent.id, row]])
}

/**
 * A row without a place has no parent rows to read. For a parent without rows only its own values count: the row that
 * stands in for the missing one has been looked at by itself.
 */
function canReadUnplacedSource(source: BindingSource, parent: UnplacedParent | undefined): boolean {
  const parentIds = BindingSource.localParentResourceIds(source)
  // With parent `P`, a source whose local parent ids are `[P]` is read; `[]` and `[P, Q]` are not.
  // Without a parent, a source must have no scopes at all.
  return parent === undefined ? source.scopes.length === 0 : parentIds.length === 1 && parentIds[0] === parent.id
}

/**
 * Resolves the bindings that read a domain property and pass the filter, and keeps their warnings.
 * Other kinds are skipped here; refused kinds and faulty expressions are found by
 * `diagnoseDefinitions`, so the two passes do not report them twice.
 */
function diagnoseBindings(
  bindings: ValueBindingCollection<RuntimeValueBinding>,
  context: RowBindingContext,
  site: BindingSite,
  canReadSource: SourceFilter,
): Warnings {
  return bindings.preferredBindings
    .toArray()
    .flatMap((binding) =>
      binding.kind === 'domainProperty' && canReadSource(binding.source)
        ? resolveExpansionBinding(context, binding, site).warnings
        : [],
    )
}

/** What is wrong with the definitions of a resource, whatever its rows hold. */
export function diagnoseUnplacedDefinitions(expansion: BindingExpansionContext, row: InstanceResolverRow): Warnings {
  const { bindings, actionProgram } = expansion.resource
  return [
    ...diagnoseDefinitions(bindings, expansion, row),
    ...diagnoseProgramDefinition(actionProgram, expansion, row),
    ...expansion.groups.flatMap(({ propertyName, context: group }) =>
      ofActionProperty(propertyName, diagnoseProgramDefinition(group.resource.actionProgram, group, row)),
    ),
  ]
}

/**
 * Request bindings are checked here as definitions because the call of `diagnoseUnplacedProgram`
 * has no readable sources, and in that mode a concrete program gives nothing. What that call adds
 * are the targets of transforms.
 */
const diagnoseProgramDefinition = (
  program: ActionProgram | undefined,
  expansion: BindingExpansionContext,
  row: InstanceResolverRow,
): Warnings => [
  ...diagnoseDefinitions(materializedRequestBindings(program), expansion, row),
  ...diagnoseUnplacedProgram(program, bindingContextForInstance(expansion, row)),
]

function diagnoseDefinitions(
  bindings: ValueBindingCollection<RuntimeValueBinding>,
  { facts }: BindingExpansionContext,
  { instance }: InstanceResolverRow,
): Warnings {
  return bindings.preferredBindings.toArray().flatMap((binding): Warnings => {
    // Refusal is tested before the kind, so a refused expression gives one warning for its kind
    // and its text is not looked at.
    const execution = MasterDataBindingExecution.classify(binding, 'mounted')
    if (execution.kind === 'refused') {
      const { parameterName, bindingKind } = execution.refusal
      return [{ kind: 'unsupportedMasterDataBindingKind', parameterName, bindingKind }]
    }
    if (binding.kind !== 'expression') return []
    // The row only lends its instance id. Failures come back as a result and become the warning; a
    // successful expression is dropped.
    const collected = collectExpressionBinding({
      binding,
      instanceId: instance.id,
      vocabulary: () => facts.aggregation.vocabulary,
      expressionContext: ParsedExpression,
    })
    return collected.kind === 'failure' ? [collected.error] : []
  })
}

/**
 * Slot and filter travel together: a program's sources can be read only when it is known which
 * slot the program fills.
 */
type ReadableSources = { readonly slot: MasterDataProgramSlot; readonly canReadSource: SourceFilter }

/** Without sources that can be read, only what the program calls is looked at. */
function diagnoseUnplacedProgram(
  program: ActionProgram | undefined,
  context: RowBindingContext,
  readable?: ReadableSources,
): Warnings {
  if (program === undefined) return []
  // `programRead` tells the source and argument reads below which program and slot they read for.
  // Concrete programs use the plain `context` instead and pass slot and program as the binding
  // site.
  const reading = readable ? { ...context, programRead: { owner: program, slot: readable.slot } } : context
  switch (program.kind) {
    case 'concrete': {
      if (readable === undefined) return []
      const { slot, canReadSource } = readable
      return diagnoseBindings(program.requestBindings, context, { slot, program }, canReadSource)
    }
    case 'domainProperty': {
      const { source } = program
      // A program without a source, a call without `readable` and a source that the filter rejects
      // all end in no warnings.
      const isReadable = source !== undefined && readable?.canReadSource(source)
      return isReadable ? resolveExpansionSource(reading, ACTION_PROGRAM_PATH, source).warnings : []
    }
    case 'transform':
    case 'transformEntries':
      // Transforms are looked at in both modes. Without `readable` the filter is undefined, which
      // stops the check after the call target.
      return diagnoseUnplacedTransformTargets(program, reading, readable?.canReadSource)
    default:
      return assertNever(program)
  }
}

function diagnoseUnplacedTransformTargets(
  program: ActionProgram,
  context: RowBindingContext,
  canReadSource: SourceFilter | undefined,
): Warnings {
  const { programShape } = context.expansion
  // With an unknown shape no target can be resolved, so one warning with the reason stands for the
  // whole program, however many invocations it has.
  if (programShape.kind === 'unknown') {
    const { reason } = programShape
    return [{ kind: 'transformTargetShapeUnknown', parameterName: ACTION_PROGRAM_PATH, reason }]
  }
  // The index of the invocation goes into the call site, so that warnings of a program with
  // several calls can be told apart.
  return ActionProgram.transformInvocations(program).flatMap((invocation, index) =>
    diagnoseUnplacedTransformTarget(invocation, programCallSite(context, program, index), context, canReadSource),
  )
}

function diagnoseUnplacedTransformTarget(
  invocation: TransformInvocation,
  call: TransformCallSite,
  context: RowBindingContext,
  canReadSource?: SourceFilter,
): Warnings {
  // A target that fails to resolve ends the check, since its arguments can only be matched against
  // a known target. Target and warning may also both be undefined, which gives nothing.
  const { target, warning } = resolveInvocationTarget(invocation, call, context)
  if (warning !== undefined) return [warning]
  if (target === undefined || canReadSource === undefined) return []
  // The filter goes along with the call site, so arguments are held to the same readable sources
  // as plain bindings.
  return resolveTransformArguments(target, invocation.arguments, context, { call, canReadSource }).warnings
}
