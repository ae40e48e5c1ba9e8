/*
 * Builds the JSON objects of a master data element and, by recursion, of the elements below it.
 * Resources are found first and their rows prepared; then each row is copied, its children are
 * built with its resource as their parent, and the finished object enters the trace. The functions
 * hand rows back as return values, while failures, reports and trace entries gather in the `build`
 * that is passed down. A problem is noted there and the work goes on, so one run can bring several
 * to light.
 */
import type { MasterDataElement } from '#core/catalog/models/master-data-format.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { CatalogRowEvaluation } from '#core/catalog/schema/row-evaluation.ts'
import { builtKeys, captureResourceScope } from '#core/deploy/reads/source-reads/root-scope.ts'
import { resolveCompositeMetadataTarget, writeCompositeKeyMetadata } from '#core/deploy/rows/composite-metadata.ts'
import { isStaticList, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import type { MutableStructuredValue } from '#core/values/json/structured-value.ts'
import type { MasterDataResourceId } from '#core/values/names/identifiers.ts'
import { findDuplicateKeys } from './duplicate-keys.ts'
import { ElementBuild, type ElementRow, type ParentRow, type ResourceRows } from './element-build.ts'
import {
  reportMissingRequiredFields,
  untraceDroppedChildren,
  validateElementNumericRange,
  validateItemCount,
  validatePrimitiveChildElement,
} from './element-checks.ts'
import { findResourcesForElement } from './element-resources.ts'
import { buildResourceRows } from './resource-rows.ts'

/** The rows of an element at the top of the master data. What is wrong with their number or values is a failure. */
export function buildTopLevelElement(element: MasterDataElement, build: ElementBuild): readonly StaticObject[] {
  // The number is judged before the values: with too many rows `keptRows` returns an empty list,
  // and the range check then has no rows to look at.
  const rows = keptRows(element, buildElementWithChildren(element, build, build.input.topLevelParentId), build)
  const outOfRange = validateElementNumericRange(element, rows, element.jsonKey)
  if (outOfRange !== undefined) build.trace.failures.push(outOfRange)
  return rows
}

/** Rows with all that stands below them, in the order of their resources and entries. */
export function buildElementWithChildren(
  element: MasterDataElement,
  build: ElementBuild,
  parentResourceId: MasterDataResourceId | undefined,
): readonly StaticObject[] {
  const { model, resourceRows } = collectElementResourceRows(element, build, parentResourceId)
  return resourceRows.flatMap(({ resource, rows }) =>
    rows.map((row) => finishRow(element, row, { model, resource }, build)),
  )
}

/**
 * `model` is undefined when the element names no model and also when the catalog lacks it. In the
 * second case there can still be rows.
 */
export type ElementResourceRows = {
  readonly model: ModelCatalog | undefined
  readonly resourceRows: readonly ResourceRows[]
}

/**
 * Stops short of the children: the rows are prepared but not yet copied or traced, which
 * `finishRow` does.
 */
export function collectElementResourceRows(
  element: MasterDataElement,
  build: ElementBuild,
  parentResourceId: MasterDataResourceId | undefined,
): ElementResourceRows {
  const { input, state, trace } = build
  const { name: elementName, modelRef, parsedType, minimumItems } = element
  const elementType = parsedType.typeString
  if (modelRef === undefined) {
    trace.failures.push({ kind: 'parseElementTypeFailed', elementName, elementType })
    return { model: undefined, resourceRows: [] }
  }
  const { resources, mismatch } = findResourcesForElement(element, modelRef, input, parentResourceId)
  // A mismatch takes the place of the report of a missing resource, so the two are not told
  // together. An element with a minimum of 0 may go without resources.
  if (mismatch !== undefined) state.report(mismatch)
  else if (resources.length === 0 && minimumItems > 0) {
    state.report({ kind: 'noResourceForElement', elementName, elementType })
  }
  const { service: serviceName, model: modelName } = modelRef
  const model = input.scope.catalog.getModel(serviceName, modelName)
  const resourceRows = resources.map((resource): ResourceRows => {
    // Told for each resource found, so an unknown model that no resource uses goes unmentioned
    // here. The rows are built nevertheless.
    if (model === undefined) {
      const site = { resourceId: resource.id, elementName }
      state.report({ kind: 'conditionModelUnresolved', ...site, serviceName, modelName })
    }
    return { resource, rows: buildResourceRows({ element, model, resource }, build) }
  })
  if (model !== undefined) {
    // Takes the rows of all resources together, since two resources can each supply a row with the
    // same key.
    trace.failures.push(...findDuplicateKeys(elementName, model, resourceRows, input.scope.pkg.id))
  }
  return { model, resourceRows }
}

/** The same row stands below several parent rows as an object of its own, by which the trace knows it. */
function finishRow(
  element: MasterDataElement,
  { json: prepared, metadata, invocations }: ElementRow,
  { model, resource }: Pick<ElementResourceRows, 'model'> & Pick<ResourceRows, 'resource'>,
  build: ElementBuild,
): StaticObject {
  const { input, trace, ancestors } = build
  const { scope, instanceResolver } = input
  const { name: elementName, children = [] } = element
  // Children and key metadata are written to this copy, so the prepared row does not gain them and
  // can serve the next parent row.
  const json: MutableStructuredValue = { ...prepared }
  const captured = captureResourceScope(scope.pkg.id, resource, {
    keys: builtKeys(model, (fieldName) => json[fieldName]),
    origin: metadata,
  })
  // Without a model the row gets no children and no check of required fields, but it is still
  // traced and returned.
  if (model !== undefined) {
    const row: ParentRow & { readonly json: MutableStructuredValue } = { json, model, resource, metadata }
    const below = ElementBuild.below(build, captured)
    // Has to be taken before the loop below, which sets children on `json`. Afterwards a child
    // built from resources would look like a value that the row brought along.
    const open = children.filter(({ jsonKey }) => !Object.hasOwn(json, jsonKey))
    for (const child of children) buildChildElement(child, row, below)
    if (metadata.kind === 'mounted') {
      const { instanceId } = metadata
      const target = resolveCompositeMetadataTarget(resource.location, resource.ownMountPath, instanceResolver)
      const site = { elementName, resourceId: resource.id, instanceId }
      const { catalog } = scope
      const failure = writeCompositeKeyMetadata({ instanceJson: json, model, catalog, target, ...site })
      if (failure !== undefined) trace.failures.push(failure)
    }
    // With open children `a` (minimum 1) and `b` (minimum 0), `absent` holds `a`, and `nested`
    // holds `a` and `b`.
    const skipped = {
      // An element that must have items is missed as such.
      absent: new Set<string>(open.filter(({ minimumItems }) => minimumItems > 0).map(({ jsonKey }) => jsonKey)),
      nested: new Set<string>(open.map(({ jsonKey }) => jsonKey)),
    }
    reportMissingRequiredFields(elementName, row, skipped, build)
  }
  // The trace gets the very object that is returned, not a copy. Whoever looks up a row in the
  // finished JSON relies on that identity.
  trace.add({ json, scope: captured, ancestors, invocations })
  return json
}

/**
 * Decides between the value the row has itself and the rows of resources below it. Resources with
 * rows win, the row's own value comes next, and a hidden field gets neither built nor counted.
 */
function buildChildElement(
  child: MasterDataElement,
  parent: ParentRow & { readonly json: MutableStructuredValue },
  build: ElementBuild,
): void {
  const { json, model, resource } = parent
  const { jsonKey, modelRef, parsedType, maximumItems } = child
  // Judged by the row as it stands now, with the children that were set before this one, so the
  // order of the children can matter.
  const isHidden = CatalogRowEvaluation.of(model, json).fieldVisibility(jsonKey) === 'hidden'
  // A child that is no model has nothing to build; its value on the row is checked and left in
  // place. A hidden one goes on to be skipped below.
  if (!isHidden && parsedType.terminal.kind !== 'model') {
    validatePrimitiveChildElement(child, parent, build)
    return
  }
  const own = json[jsonKey]
  const isFilled =
    modelRef !== undefined && findResourcesForElement(child, modelRef, build.input, resource.id).resources.length > 0
  if (isHidden || (own !== undefined && !isFilled)) {
    skipElement(child, resource.id, build)
    // The row's own value stays, yet its number must fit too: a list of three counts as 3, a
    // single object as 1.
    if (!isHidden) reportItemCount(child, itemCountOf(own), build)
    return
  }
  const rows = keptRows(child, buildElementWithChildren(child, build, resource.id), build)
  const [first] = rows
  // What the row binds itself must not be emptied by resources without rows.
  if (first === undefined && own !== undefined) return
  // With a maximum of 1 the field holds the object itself, and is left unset when there is no row.
  // Otherwise it holds a list, even an empty one.
  if (maximumItems !== 1) json[jsonKey] = rows
  else if (first !== undefined) json[jsonKey] = first
}

/** Told once for all rows of the parent. */
function skipElement(
  { jsonKey, modelRef }: MasterDataElement,
  parentResourceId: MasterDataResourceId,
  { state, trace }: ElementBuild,
): void {
  // JSON quotes the parts, so that no two pairs of parent and field give the same text.
  if (!state.isFirst(JSON.stringify(['skipped', parentResourceId, jsonKey]))) return
  const model = modelRef && { service: modelRef.service, modelName: modelRef.model }
  trace.skippedElements.push({ parentResourceId, jsonKey, ...(model && { model }) })
}

const itemCountOf = (value: StaticValue | undefined): number => {
  if (isStaticList(value)) return value.length
  return CatalogRowEvaluation.isAbsentValue(value) ? 0 : 1
}

/** The backend takes none of too many rows. */
function keptRows(
  element: MasterDataElement,
  rows: readonly StaticObject[],
  build: ElementBuild,
): readonly StaticObject[] {
  const failure = reportItemCount(element, rows.length, build)
  // Too few rows are a failure as well, but they stay in the result.
  if (failure?.kind !== 'itemCountAboveMaximum') return rows
  // `finishRow` has already traced these rows, so they must leave the trace when they leave the
  // JSON.
  untraceDroppedChildren(rows, failure, build.trace)
  return []
}

/**
 * Records the failure and also returns it, because `keptRows` has to know which kind it was.
 */
function reportItemCount(element: MasterDataElement, actual: number, build: ElementBuild) {
  const failure = validateItemCount(element, actual, build)
  if (failure !== undefined) build.trace.failures.push(failure)
  return failure
}
