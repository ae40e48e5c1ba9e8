/*
 * Works out the properties that a namespace, or a resource below one, is created with, by
 * evaluating its bindings down to a single entry. Both exported functions end in propertiesFrom
 * and differ only in whether the expandable resource keeps its effective mount path. There the
 * checks run in a fixed order, and the first failure ends the work: placement, mount path, build
 * blockers, evaluation, number of entries. Only a single entry reaches the assembly, which builds
 * the JSON row and gathers the warnings about it. A success can therefore still carry warnings or
 * lack a name.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { CatalogRowEvaluation } from '#core/catalog/schema/row-evaluation.ts'
import { convertModelTimestampFields, type UnconvertedTimestamp } from '#core/catalog/values/model-timestamps.ts'
import type { ExpandedBindings } from '#core/deploy/expansion/binding-expansion.ts'
import { ExpandableResource } from '#core/deploy/expansion/expansion-context.ts'
import type { RowJsonWarning } from '#core/deploy/expansion/expansion-warnings.ts'
import {
  filterInstanceBindingsByCondition,
  rowValueOf,
  withoutBlankWordsIn,
} from '#core/deploy/expansion/row-json/sent-bindings.ts'
import { unlistedWordsIn } from '#core/deploy/expansion/row-json/unlisted-words.ts'
import { sentSlotIssues } from '#core/deploy/master-data/binding-slot-issues.ts'
import type { BuildRefusalError } from '#core/deploy/master-data/build-errors.ts'
import type { MasterDataBuildWarning } from '#core/deploy/master-data/build-warnings.ts'
import { missingRequiredMembers } from '#core/deploy/master-data/elements/element-checks.ts'
import {
  type EvaluatedResource,
  evaluateResourceBindings,
  writeConflictWarnings,
} from '#core/deploy/master-data/evaluate-bindings.ts'
import { assembleMasterDataResourceBuildGraph } from '#core/deploy/master-data/graph/build-graph.ts'
import type { BuildScope } from '#core/deploy/master-data/graph/build-inputs.ts'
import type { ExpandedBinding } from '#core/deploy/reads/expanded-entry.ts'
import type { DeployInstanceResolver } from '#core/deploy/rows/deploy-row-types.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { MasterDataResourceCollection } from '#core/model/resources/resource-collections.ts'
import {
  type ProgramPlacementRefusal,
  resourceProgramPlacement,
} from '#core/transforms/binding-checks/resources/resource-facts.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import type { StaticObject } from '#core/values/json/static-value.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { upperFirst } from '#core/values/names/letter-case.ts'
import { ValuePath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { atOnce } from '#core/values/steps.ts'
import { isExpansionFailure } from './build-refusals.ts'
import type { NamespaceNotBuiltReason, NamespaceProperties } from './namespace-judgement.ts'

export type NamespaceReader = { readonly scope: BuildScope; readonly instanceResolver: DeployInstanceResolver }

/**
 * The `kind` field tells the members apart, so a caller can pass on a placement refusal separately
 * from the reasons for a namespace that is not built.
 */
export type NamespaceRefusal = ProgramPlacementRefusal | NamespaceNotBuiltReason

/** The field of a namespace, and of a resource beside its master data, that names it. */
export const NAME_FIELD = KvxPropertyName.trusted('name')

/** What a namespace is created with. Its own rows may fill it, when there is exactly one. */
export const namespacePropertiesOf = (
  resource: MasterDataResource,
  reader: NamespaceReader,
): Result<NamespaceProperties, NamespaceRefusal> =>
  propertiesFrom(resource, reader, ExpandableResource.of(resource, reader.scope))

/** The same for a resource below a namespace, which reads no rows. */
export function staticPropertiesOf(
  resource: MasterDataResource,
  reader: NamespaceReader,
): Result<NamespaceProperties, NamespaceRefusal> {
  // A resource with a mount path of its own then fails in propertiesFrom as `nonStaticBindings`,
  // unless its placement is refused first. One without a path of its own goes on as unmounted.
  const { effectiveMountPath: _, ...unmounted } = ExpandableResource.of(resource, reader.scope)
  return propertiesFrom(resource, reader, unmounted)
}

/**
 * Nothing is thrown for the refusals found here; each comes back as a failure. Callers must pass a
 * reader whose scope is the one that the expandable resource was made with.
 */
function propertiesFrom(
  resource: MasterDataResource,
  reader: NamespaceReader,
  expandable: ExpandableResource,
): Result<NamespaceProperties, NamespaceRefusal> {
  const { scope } = reader
  const { catalog, pkg, project } = scope
  // Asked before anything is expanded, so a placement refusal wins over every other reason that
  // the resource may also have.
  const placement = resourceProgramPlacement({ catalog, pkg, project, resource })
  if (placement !== undefined) return Result.failure(placement)
  // The resource declares a mount, but there is no path to read it by, so its bindings have no row
  // to take values from.
  if (resource.ownMountPath !== undefined && expandable.effectiveMountPath === undefined) {
    return Result.failure({ kind: 'nonStaticBindings' })
  }
  // The graph gets a collection of this one resource, whereas the evaluation below gets all
  // resources of the package as its subtree.
  const alone = Result.unwrapInvariant(MasterDataResourceCollection.from([resource]), 'one resource has one id')
  const { buildBlockers: blockers } = assembleMasterDataResourceBuildGraph(scope, alone)
  // Blockers end the work before any binding is evaluated. This failure has blockers and no
  // `cause`; an expansion that fails later has a `cause` and an empty list of blockers.
  if (blockers.length > 0) return Result.failure({ kind: 'expansionFailed', blockers })
  const evaluated = atOnce(evaluateResourceBindings(expandable, { ...reader, subtree: pkg.masterDataResources }))
  if (evaluated.kind === 'failure') return Result.failure(namespaceExpansionFailureFromError(evaluated.error))
  // The assembly runs only when one entry was selected; the failures for zero or several entries
  // pass through unchanged.
  return Result.map(selectSingleNamespaceEntry(evaluated.value.expandedBindings), (bindings) =>
    assembleProperties(resource, bindings, evaluated.value, scope),
  )
}

/** Everything else that can be wrong is a value that only a row could give. */
const namespaceExpansionFailureFromError = (error: BuildRefusalError | ApplicationError): NamespaceNotBuiltReason =>
  isExpansionFailure(error) ? { kind: 'expansionFailed', blockers: [], cause: error } : { kind: 'nonStaticBindings' }

/**
 * An unmounted resource has its entry by its kind, so only mounted ones are counted. No rows give
 * `zeroEntries`, one row gives its bindings, and three rows give `multipleEntries` with a count of
 * 3.
 */
function selectSingleNamespaceEntry(
  expanded: ExpandedBindings,
): Result<readonly ExpandedBinding[], NamespaceNotBuiltReason> {
  if (expanded.kind === 'unmountedSingleEntry') return Result.success(expanded.singleEntry.bindings)
  const { entries } = expanded
  const [entry, ...others] = entries
  if (entry === undefined) return Result.failure({ kind: 'zeroEntries' })
  return others.length === 0
    ? Result.success(entry.bindings)
    : Result.failure({ kind: 'multipleEntries', count: entries.length })
}

/**
 * The order of steps matters: blank words go first, then bindings whose condition does not hold,
 * then the row is built and its timestamps are converted. Without a model in the catalog these
 * steps are skipped, the bindings are used as given, and the checks that need a model add no
 * warnings.
 */
function assembleProperties(
  resource: MasterDataResource,
  given: readonly ExpandedBinding[],
  { expandedBindings, warnings: stepWarnings }: EvaluatedResource,
  scope: BuildScope,
): NamespaceProperties {
  const { id: resourceId, location } = resource
  const { catalog } = scope
  const model = catalog.getModelFor(location)
  const bindings = model === undefined ? given : withoutBlankWordsIn(given, model, catalog)
  // Keyed by service and model, so a model that is reported repeatedly gives one warning. The
  // filter below fills the map through the callback, which is why it is read only after the filter
  // has run.
  const unresolved = new Map<string, RowJsonWarning>()
  const reportUnresolvedModel = (serviceName: typeof location.service, modelName: typeof location.modelName) =>
    unresolved.set(`${serviceName}/${modelName}`, {
      kind: 'conditionModelUnresolved',
      resourceId,
      serviceName,
      modelName,
    })
  if (model === undefined) reportUnresolvedModel(location.service, location.modelName)
  const sent =
    model === undefined
      ? bindings
      : filterInstanceBindingsByCondition(bindings, model, { catalog, reportUnresolvedModel })
  const built = rowValueOf(sent)
  const { row: json, unconverted } =
    model === undefined ? { row: built, unconverted: [] } : convertModelTimestampFields(built, model, catalog)
  // Holds the values as they were bound, before timestamps are converted, while `json` holds the
  // converted ones. If a parameter name occurs twice, the later binding wins.
  const emittedStaticBindings = new Map(sent.map(({ parameterName, value }) => [parameterName, value]))
  // Unlisted words are looked up in the bindings before the condition filter, so a word is
  // reported even if its binding is not sent. Missing fields are judged by the final `json`
  // instead.
  const warnings: readonly MasterDataBuildWarning[] = [
    ...writeConflictWarnings(resource),
    ...expandedBindings.warnings.map((warning) => ({ ...warning, resourceId })),
    ...stepWarnings,
    ...unresolved.values(),
    ...unconverted.map((timestamp) => unconvertedTimestamp(resource, timestamp)),
    ...sentSlotIssues(resource, { json, emittedStaticBindings }, scope),
    ...(model === undefined
      ? []
      : [
          ...unlistedWordsIn(rowValueOf(bindings), model, catalog).map(({ path, ...found }) => ({
            kind: 'valueNotListed' as const,
            resourceId,
            fieldPath: ValuePath.format(path),
            ...found,
          })),
          ...missingFields(resourceId, json, model, catalog),
        ]),
  ]
  // Read before the names get their capital letter. A value that is not a string stays among the
  // properties as `Name` but gives no `nameValue`; an empty string is kept.
  const nameValue = json[NAME_FIELD]
  return {
    // Templates write the names of fields with a capital first letter.
    properties: new Map(Object.entries(json).map(([name, value]) => [upperFirst(name), value])),
    ...(typeof nameValue === 'string' ? { nameValue } : {}),
    warnings,
  }
}

/**
 * Gives at most one warning, which lists all missing paths together, and none when nothing is
 * missing.
 */
function missingFields(
  resourceId: MasterDataResource['id'],
  json: StaticObject,
  model: ModelCatalog,
  catalog: Catalog,
): readonly MasterDataBuildWarning[] {
  const fields = CatalogRowEvaluation.of(model, json).missingRequiredFields()
  // A missing name is left out here, since the absent `nameValue` already tells it. The filter
  // covers only top-level fields; paths of members inside objects are added as they are found.
  const fieldPaths = [
    ...fields.filter((name) => name !== NAME_FIELD && !isFilledWithoutMembers(model, name, catalog)),
    ...missingRequiredMembers(json, model, catalog).map(({ path }) => ValuePath.format(path)),
  ]
  return fieldPaths.length === 0 ? [] : [{ kind: 'requiredPropertiesMissing', resourceId, fieldPaths }]
}

/** An object that needs no members says the same when it is left out. */
function isFilledWithoutMembers(model: ModelCatalog, fieldName: KvxPropertyName, catalog: Catalog): boolean {
  // A field without a model reference, or with one that the catalog cannot resolve, counts as not
  // filled and stays in the warning. Otherwise the inner model is tested against an empty object.
  const found = model.getModelRef(fieldName)
  const inner = found && catalog.getModel(found.ref.targetService, found.ref.targetModel)
  return inner !== undefined && CatalogRowEvaluation.of(inner, {}).missingRequiredFields().length === 0
}

/**
 * When the path is just the field name, the whole field is meant and `fieldFill` is set; a path
 * that leads deeper is given as `fieldPath`. The warning has one or the other.
 */
const unconvertedTimestamp = (
  { id: resourceId, location: model }: MasterDataResource,
  { fieldName, path }: UnconvertedTimestamp,
): RowJsonWarning => ({
  kind: 'timestampValueUnconverted',
  resourceId,
  model,
  fieldName,
  ...(path === fieldName ? { fieldFill: 'sameForEveryRow' } : { fieldPath: path }),
})
