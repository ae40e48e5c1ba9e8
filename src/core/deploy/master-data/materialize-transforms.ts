/*
 * Fills the action programs of already expanded entries with the results of overlay transforms.
 * The resolutions are folded over the bindings, so each one works on the entries and warnings that
 * the one before it returned. For one resolution the shape of the target is settled first, then an
 * evaluator is prepared per overlay, and then each placed entry is traced to the row that holds
 * the property and run through the evaluators. Evaluators return actions, or undefined, and put
 * their warnings into one list that is attached after the last entry. The actions become entries
 * of their own or one program inside the entry.
 */
import type { ExpandedBindings, MountedBindingExpansion } from '#core/deploy/expansion/binding-expansion.ts'
import { ofActionProperty } from '#core/deploy/expansion/expand-instance.ts'
import type { TransformContext } from '#core/deploy/expansion/expansion-context.ts'
import type { BindingExpansionWarning } from '#core/deploy/expansion/expansion-warnings.ts'
import { evaluatedProgram } from '#core/deploy/expansion/programs/expand-program.ts'
import {
  resolveTransformArgumentsForRow,
  storedRowTransformRun,
} from '#core/deploy/expansion/programs/row-transform-calls.ts'
import {
  evaluateTransform,
  listOfActions,
  type MatchedAction,
  selectSingleTransformOutput,
} from '#core/deploy/expansion/programs/transform-evaluation.ts'
import { projectActionGroup } from '#core/deploy/expansion/row-json/action-values.ts'
import type { BuildScope } from '#core/deploy/master-data/graph/build-inputs.ts'
import type { ExpandedEntry, ExpandedProgram } from '#core/deploy/reads/expanded-entry.ts'
import { contextBehindParents } from '#core/deploy/reads/source-reads/binding-source-read.ts'
import { propertyNotFound, valueTypeWarnings } from '#core/deploy/reads/source-reads/property-values.ts'
import {
  cellWriterOf,
  sentReferenceValue,
  sentRefValueWarnings,
} from '#core/deploy/reads/source-reads/sent-reference-warnings.ts'
import type { SourceReadContext } from '#core/deploy/reads/source-reads/source-read-context.ts'
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import type { MountedRow } from '#core/model/instances/mounted-row.ts'
import { type RefTargetRequest, requirePackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { PropertyValueRead } from '#core/rows/checks/cell-rules.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import { resolveActionProgramTargetShape } from '#core/transforms/requests/action-values.ts'
import { createResourceKeyResolver } from '#core/transforms/requests/output-resource-keys.ts'
import { ActionTransformResolver } from '#core/transforms/requests/transform-expansion.ts'
import type { OverlayTransform } from '#core/transforms/transform-checks/overlays/overlay-transform-selection.ts'
import {
  materializeResolutions,
  type TransformResolution,
} from '#core/transforms/transform-checks/overlays/resource-transforms.ts'
import { isStaticList, type StaticValue } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { PropertyValue } from '#core/values/types/property-value.ts'

/** A resource whose rows send action properties that overlays fill. */
type MaterializedResource = {
  /**
   * Evaluators get a copy in which this can be the parent resource that holds the property, not
   * the resource being expanded.
   */
  readonly resource: MasterDataResource
  readonly scope: BuildScope
  readonly instanceResolver: DeployInstanceResolver
}

/** Runs the transforms that packages lay over the action properties of the rows. */
export const materializeActionPropertyTransforms = (
  expandedBindings: ExpandedBindings,
  materialized: MaterializedResource,
): ExpandedBindings =>
  materializeResolutions(materialized.resource, materialized.scope.bound).reduce(
    (expanded, resolution) => materializeBinding(resolution, expanded, materialized),
    expandedBindings,
  )

/** Gives the actions of one property's transforms to each row, in place of its own or after them. */
function materializeBinding(
  { target, selection }: TransformResolution,
  expandedBindings: ExpandedBindings,
  materialized: MaterializedResource,
): ExpandedBindings {
  // Both cases hand back the same object and add no warning here. The narrowing also matters
  // below, where entries and the replacing and appended overlays are read.
  if (expandedBindings.kind === 'unmountedSingleEntry' || selection.kind === 'conflicted') return expandedBindings
  const { resource, scope } = materialized
  const { scope: slot, parentResourceId, propertyId, program } = target
  // Undefined means that the row itself is the action. This one value decides which shape is
  // looked up, how warnings are tagged and whether the results become entries or a group inside
  // the entry.
  const propertyName = slot.kind === 'actionProperty' ? slot.propertyName : undefined
  const warnings: BindingExpansionWarning[] = []
  // The list of warnings is copied at the time of the call, so this has to run after the entries
  // are mapped. Warnings about an action property are tagged with its name.
  const withWarnings = (expanded: MountedBindingExpansion): ExpandedBindings => ({
    ...expanded,
    warnings: [
      ...expanded.warnings,
      ...(propertyName === undefined ? warnings : ofActionProperty(propertyName, warnings)),
    ],
  })
  const shape = resolveActionProgramTargetShape(resource, scope.catalog, propertyName)
  // Without the shape it is open whether the target takes one action or a list, so no transform
  // runs. The warning is told once for the binding, not once per row.
  if (shape.kind === 'unknown') {
    warnings.push({ kind: 'transformTargetShapeUnknown', parameterName: ACTION_PROGRAM_PATH, reason: shape.reason })
    return withWarnings(expandedBindings)
  }
  const { replace, appends } = selection
  // The property can belong to a parent resource, and then the evaluators read as that parent.
  // Without a parent id, or when the package holds no such resource, the expanded resource itself
  // is used.
  const holder = (parentResourceId && scope.pkg.masterDataResources.get(parentResourceId)) ?? resource
  const evaluatorOf = (overlay: OverlayTransform) => overlayEvaluator(overlay, { ...materialized, resource: holder })
  // The evaluators are prepared before the entries are walked, so looking up a transform happens
  // once per overlay and not once per row.
  const slotFilling: SlotFilling = {
    propertyName,
    takesList: shape.kind === 'list',
    replace: replace && evaluatorOf(replace),
    appends: appends.map(evaluatorOf),
    report: (warning) => warnings.push(warning),
  }
  // What the property lacks in these rows does not matter any more, nor what it holds where that is replaced.
  const filledRows = new Set<MountedRowId>()
  // An entry may turn into several, hence the flat map. Entries without a placed child or parent
  // scope pass through unchanged.
  const entries = expandedBindings.entries.flatMap((entry) => {
    if (entry.unplacedChildScope || entry.unplacedParentScope) return [entry]
    const row = program.source && rowOfProperty(program.source, entry, materialized)
    const filled = row && filledEntries(entry, row, slotFilling)
    // Undefined differs from an empty or shorter list: the entry stays as it was, and its row is
    // not recorded, so earlier warnings about its property survive.
    if (row === undefined || filled === undefined) return [entry]
    // This is the id of the row that holds the property, which can be a parent's row and not the
    // one named by the entry's rowId. The filter below compares the instance of a warning with it.
    filledRows.add(row.id)
    return filled
  })
  // A missing property stops mattering once any transform has filled the row. A value of the wrong
  // type stops mattering only when it is replaced, because an append leaves that value in place.
  // Only earlier warnings pass through this filter; those of the transforms are added afterwards.
  const isVoid = (warning: BindingExpansionWarning): boolean =>
    (warning.kind === 'propertyNotFound' || (warning.kind === 'propertyValueTypeMismatch' && replace !== undefined)) &&
    warning.actionProperty === propertyName &&
    warning.parameterName === ACTION_PROGRAM_PATH &&
    warning.propertyId === propertyId &&
    filledRows.has(warning.instanceId)
  return withWarnings({
    ...expandedBindings,
    entries,
    warnings: expandedBindings.warnings.filter((warning) => !isVoid(warning)),
  })
}

/** The row whose property is sent. Why there is none was told when the property was read. */
function rowOfProperty(
  source: BindingSource,
  { sourceRow, parentInstanceRows }: ExpandedEntry,
  { resource, scope, instanceResolver }: MaterializedResource,
): MountedRow | undefined {
  // A source without scopes reads the entry's own row. An entry without a source row gives
  // undefined in either case.
  if (sourceRow === undefined || source.scopes.length === 0) return sourceRow?.instance
  // The parent rows already recorded on the entry are passed as overrides, and the set of visited
  // parents starts empty on each call, so nothing carries over between entries.
  const reached = contextBehindParents(source, {
    instance: sourceRow.instance,
    instanceOrigin: sourceRow.origin,
    sourceResource: resource,
    scope,
    parameterName: ACTION_PROGRAM_PATH,
    visitedParentResourceIds: new Set(),
    parentInstanceOverrides: parentInstanceRows,
    instanceResolver,
  })
  return 'warnings' in reached ? undefined : reached.instance
}

/**
 * Warnings leave through a callback because an evaluator that returns undefined still has to tell
 * why.
 */
type Report = (warning: BindingExpansionWarning) => void

/** The actions that a transform gives to a row; nothing when it cannot run. */
type OverlayEvaluator = {
  /**
   * Kept next to the function because singleProgram names the called transform in its warnings.
   */
  readonly overlay: OverlayTransform
  /**
   * An empty list says that the transform ran and gave no action, undefined that it could not run.
   * For a replacing overlay the first clears the existing action and the second keeps it. The
   * warnings are told for warningInstanceId, which can differ from the row that is read.
   */
  readonly evaluate: (
    row: MountedRow,
    warningInstanceId: MountedRowId,
    report: Report,
  ) => readonly MatchedAction[] | undefined
}

/** The transform runs as its overlay calls it, with the properties that the overlay sees. */
function overlayEvaluator(
  overlay: OverlayTransform,
  { resource, scope, instanceResolver }: MaterializedResource,
): OverlayEvaluator {
  const { project, pkg, catalog } = scope
  const { transform, hostPackageId, hostResolution } = overlay
  const { target: callee, arguments: args } = transform.invocation
  // With no transform selected there is nothing to look up, so the evaluator is silent and gives
  // undefined for each row.
  if (callee.kind === 'unselected') return { overlay, evaluate: () => undefined }
  const { transformPackageId, transformId } = callee
  // Two packages are at work: the transform and the resource keys are resolved from the package
  // that hosts the overlay, while the owning package of the keys is the one being built.
  const { pkg: host } = requirePackage(project, hostPackageId)
  const transforms: TransformContext = {
    resolution: new ActionTransformResolver({ project, rootPkg: host, catalog }),
    resourceKeys: createResourceKeyResolver({ pkg: host, project, catalog, owningPackageId: pkg.id }),
  }
  // Resolved once for all rows. A failure is not reported here, since the warning has to name an
  // instance; evaluate does that per row.
  const found = transforms.resolution.resolveCrossPackageRef(transformPackageId, transformId)
  const { effectiveProperties: properties, properties: declared } = hostResolution.resolved
  const { canonicalType } = hostResolution
  // Without a canonical type there is no row selection. Cell provenance is then undefined, and the
  // host counts as the writer of each cell.
  const rows = canonicalType && instanceResolver.scopedRowSource({ canonicalType }).selection
  // A reference is looked up from the package whose type declares the property, which need not be
  // the host. Undefined means that the property is unknown or refers to no type, inline ones not
  // counted.
  const referenceAt = (propertyId: PropertyId): RefTargetRequest | undefined => {
    const property = properties.byId.get(propertyId)
    const targetTypeId = property && PropertyType.referencedTypeId(property.type, { includeInline: false })
    return targetTypeId && { declaringPackageId: declared.requireDeclaringType(propertyId).packageId, targetTypeId }
  }
  // How a reference is sent depends on the package that wrote the cell, so the row is bound first
  // and the property and value follow. Values of other properties go through untouched.
  const asSentIn = (row: MountedRow) => (propertyId: PropertyId, value: StaticValue) => {
    const reference = referenceAt(propertyId)
    if (reference === undefined) return value
    const writer = cellWriterOf(rows?.cellProvenanceOf(row), propertyId, project) ?? host
    return sentReferenceValue(value, reference, { writer, project })
  }
  // An unset cell gives at most the report of its absence, and a set one only the checks of type
  // and reference, so no cell is told as both missing and wrong.
  const faultsIn = (instance: MountedRow) => (property: DomainTypeProperty, value: StaticValue | undefined) => {
    const cellProvenance = rows?.cellProvenanceOf(instance)
    const context: SourceReadContext = {
      instance,
      ...(cellProvenance && { cells: { cellProvenance } }),
      sourceResource: resource,
      scope,
      parameterName: ACTION_PROGRAM_PATH,
      visitedParentResourceIds: new Set(),
      instanceResolver,
    }
    if (PropertyValue.isUnsetStoredCell(property.type, value)) {
      return PropertyValueRead.isAbsenceNormal(property, instance, properties)
        ? []
        : propertyNotFound(context, property.id, { reason: PropertyValueRead.missingValueReason(property) }).warnings
    }
    // Reached by an undefined value that the check above does not count as unset. The checks below
    // need a value.
    if (value === undefined) return []
    const reference = referenceAt(property.id)
    return [
      ...valueTypeWarnings(property, value, context),
      ...(reference === undefined ? [] : sentRefValueWarnings(property, value, context, reference)),
    ]
  }
  return {
    overlay,
    // Runs in three steps: the transform must have been found, its arguments must be complete for
    // this row, and only then is it evaluated. A failure in either of the first two gives
    // undefined.
    evaluate(row, warningInstanceId, report) {
      if (found.kind === 'failure') {
        const call = { instanceId: warningInstanceId, parameterName: ACTION_PROGRAM_PATH }
        report({ kind: 'transformNotFound', ...call, transformPackageId, transformId, reason: found.reason })
        return undefined
      }
      const cells = rows?.cellProvenanceOf(row)
      const asSent = asSentIn(row)
      const faultsOf = faultsIn(row)
      // The same call goes to the arguments and to the run, so both read the same cells and warn
      // about the same instance.
      const call = { transforms, resource, properties, asSent, faultsOf, cells, warningInstanceId }
      const resolved = resolveTransformArgumentsForRow(args, row, found.target, call)
      for (const warning of resolved.diagnostics) report(warning)
      // The diagnostics above are told in any case, while the reports that depend on the row are
      // told here only when the arguments stay incomplete.
      if (resolved.incomplete !== undefined) {
        for (const warning of resolved.incomplete.rowDependentReports) report(warning)
        return undefined
      }
      const evaluation = evaluateTransform(found.target, resolved, storedRowTransformRun(row, call))
      for (const warning of [...evaluation.warnings, ...evaluation.rowDependentMissing]) report(warning)
      return evaluation.matchedActions
    },
  }
}

/**
 * What stays the same for all entries of one resolution.
 */
type SlotFilling = {
  /** Absent where the row itself is the action. */
  readonly propertyName: KvxPropertyName | undefined
  /**
   * Read only for action properties; a row that is the action itself takes several actions as
   * several entries.
   */
  readonly takesList: boolean
  readonly replace: OverlayEvaluator | undefined
  /**
   * Their order is the order in which their actions are added.
   */
  readonly appends: readonly OverlayEvaluator[]
  readonly report: Report
}

/** Nothing when the transforms leave the entry as it is. */
function filledEntries(entry: ExpandedEntry, row: MountedRow, slot: SlotFilling): readonly ExpandedEntry[] | undefined {
  const { propertyName, replace, appends, report } = slot
  const replacing = replace?.evaluate(row, entry.rowId, report)
  // A replacement that cannot run leaves the whole entry alone, and the appends are not evaluated
  // either.
  if (replace !== undefined && replacing === undefined) return undefined
  // If the replacement gives A and two appends give B and C, the result is A, B, C. An append that
  // cannot run adds nothing and does not stop the others.
  const actions = [
    ...(replacing ?? []),
    ...appends.flatMap((append) => append.evaluate(row, entry.rowId, report) ?? []),
  ]
  // Only appends that add nothing end here. A replacement that ran and gave an empty list goes on,
  // because it has to remove what the row had.
  if (replacing === undefined && actions.length === 0) return undefined
  return propertyName === undefined
    ? entriesOfActions(entry, actions, replacing !== undefined)
    : [withActionProperty(entry, propertyName, actions, slot)]
}

/** A row that is an action itself is written once for each of its actions. */
function entriesOfActions(
  entry: ExpandedEntry,
  actions: readonly MatchedAction[],
  isReplaced: boolean,
): readonly ExpandedEntry[] {
  const { actionProgram, ...withoutProgram } = entry
  // filledEntries lets an empty list through only for a replacement. The entry then stays, with
  // its bindings but without its program.
  if (actions.length === 0) return [withoutProgram]
  // An entry with a program or bindings already writes something, and appended actions must not
  // displace it. With program P and appended X and Y the result is three entries; an entry with
  // neither gives just X and Y.
  const isKept = !isReplaced && (actionProgram !== undefined || entry.bindings.length > 0)
  return [
    ...(isKept ? [entry] : []),
    ...actions.map((action) => ({ ...withoutProgram, bindings: [], actionProgram: evaluatedProgram(action) })),
  ]
}

/**
 * The group of this property is taken out and its new program put at the end, so an entry never
 * gets a second group for the name. Other groups keep their order, and without a program the group
 * is gone.
 */
function withActionProperty(
  entry: ExpandedEntry,
  propertyName: KvxPropertyName,
  actions: readonly MatchedAction[],
  slot: SlotFilling,
): ExpandedEntry {
  const groups = entry.actionPropertyBindings ?? []
  // A replaced program is not even looked up, so both builders below start from nothing in that
  // case.
  const existing = slot.replace === undefined ? groups.find((group) => group.propertyName === propertyName) : undefined
  const program = slot.takesList
    ? listProgram(propertyName, existing?.program, actions)
    : singleProgram(entry, existing?.program, actions, slot)
  return {
    ...entry,
    actionPropertyBindings: [
      ...groups.filter((group) => group.propertyName !== propertyName),
      ...(program === undefined ? [] : [{ propertyName, program }]),
    ],
  }
}

/** The existing actions, then those of the transforms. */
function listProgram(
  propertyName: KvxPropertyName,
  existing: ExpandedProgram | undefined,
  actions: readonly MatchedAction[],
): ExpandedProgram {
  const { value, runtimePaths = [] } = projectActionGroup({ propertyName, program: existing }, true)
  const kept = isStaticList(value) ? value : []
  const added = listOfActions(actions)
  // The paths of the added actions count from the start of their own list and must move behind the
  // kept ones. With two kept actions, a path that begins with 0 begins with 2 afterwards.
  const shifted = added.runtimePaths.map(([index, ...path]) => [Number(index) + kept.length, ...path])
  return evaluatedProgram({
    value: [...kept, ...actions.map((action) => action.value)],
    runtimePaths: [...runtimePaths, ...shifted],
  })
}

/** None is chosen among several actions; the one that the row has stays. */
function singleProgram(
  { rowId: instanceId }: ExpandedEntry,
  existing: ExpandedProgram | undefined,
  actions: readonly MatchedAction[],
  { replace, appends: [firstAppend], report }: SlotFilling,
): ExpandedProgram | undefined {
  // Several overlays can have contributed, but a warning names one transform: the replacing one,
  // else the first append.
  const primary = replace ?? firstAppend
  const callee = primary?.overlay.transform.invocation.target
  if (callee?.kind !== 'selected') return existing
  const { transformPackageId, transformId } = callee
  const call = { instanceId, parameterName: ACTION_PROGRAM_PATH, transformPackageId, transformId }
  // Reached only by appends, since a replacement passes no existing program. The row's own action
  // is counted too, so one appended action gives a matchedCount of 2.
  if (existing !== undefined) {
    report({ kind: 'transformMultipleOutputsNonList', ...call, matchedCount: actions.length + 1 })
    return existing
  }
  const { action, warning } = selectSingleTransformOutput(actions, call)
  if (warning !== undefined) report(warning)
  // Without a selected action this is undefined, and withActionProperty then drops the group.
  return action && evaluatedProgram(action)
}
