import type { MasterDataElement } from '#core/catalog/models/master-data-format.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ModelTerminal } from '#core/catalog/schema/catalog-type.ts'
import { CatalogRowEvaluation } from '#core/catalog/schema/row-evaluation.ts'
import { type CapturedResourceScope, keysOfRow } from '#core/deploy/reads/source-reads/root-scope.ts'
import {
  type CompositeMetadataTarget,
  resolveCompositeMetadataTarget,
  writeCompositeKeyMetadata,
} from '#core/deploy/rows/composite-metadata.ts'
import { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { cachedCompute, cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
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
import { type ElementResources, findResourcesForElement } from './element-resources.ts'
import { buildResourceRows } from './resource-rows.ts'

/** The rows of an element at the top of the master data. What is wrong with their number or values is a failure. */
export function buildTopLevelElement(element: MasterDataElement, build: ElementBuild): readonly StaticObject[] {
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
  return resourceRows.flatMap(({ resource, rows }) => {
    if (rows.length === 0) return []
    const source: RowSource = {
      model,
      resource,
      resourceRef: resourceRefOf(resource, build),
      metadataTarget: metadataTargetOf(resource, build),
      children: (element.children ?? []).map((child) => ({
        child,
        found: child.modelRef && resourcesFor(child, child.modelRef, build, resource.id),
      })),
    }
    return rows.map((row) => finishRow(element, row, source, build))
  })
}

const resourceRefOf = (resource: MasterDataResource, { state, input }: ElementBuild): string =>
  cachedCompute(state.resourceRefs, resource, () => ExternalResourceRef.masterDataKey(input.scope.pkg.id, resource.id))

/** A resource that shows the rows of its parent is recognised by the parent's record. */
const metadataTargetOf = (resource: MasterDataResource, { state, input }: ElementBuild) =>
  cachedCompute(
    state.metadataTargets,
    resource,
    ({ location, ownMountPath }) =>
      resolveCompositeMetadataTarget(location, ownMountPath, input.instanceResolver) ?? null,
  )

/** Asked again for each row of the parent. */
const resourcesFor = (
  element: MasterDataElement,
  modelRef: ModelTerminal,
  { input, state }: ElementBuild,
  parentId: MasterDataResourceId | undefined,
): ElementResources =>
  cachedComputeTwoLevel(state.elementResources, element, parentId, () =>
    findResourcesForElement(element, modelRef, input, parentId),
  )

export type ElementResourceRows = {
  readonly model: ModelCatalog | undefined
  readonly resourceRows: readonly ResourceRows[]
}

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
  const { resources, mismatch } = resourcesFor(element, modelRef, build, parentResourceId)
  if (mismatch !== undefined) state.report(mismatch)
  else if (resources.length === 0 && minimumItems > 0) {
    state.unfilledElements.add(elementName)
    const parent = parentResourceId === undefined ? {} : { parentResourceId }
    state.report({ kind: 'noResourceForElement', elementName, elementType, ...parent })
  }
  const { service: serviceName, model: modelName } = modelRef
  const model = input.scope.catalog.getModel(serviceName, modelName)
  const resourceRows = resources.map((resource): ResourceRows => {
    if (model === undefined) {
      const site = { resourceId: resource.id, elementName }
      state.report({ kind: 'conditionModelUnresolved', ...site, serviceName, modelName })
    }
    return { resource, rows: buildResourceRows({ element, model, resource }, build) }
  })
  if (model !== undefined) {
    const duplicates = findDuplicateKeys(elementName, model, resourceRows, input.scope.pkg.id)
    for (const duplicate of duplicates) trace.failures.push(duplicate)
  }
  return { model, resourceRows }
}

type BuiltRow = ParentRow & { readonly json: MutableStructuredValue; readonly source: RowSource }

/** An element below the rows, with the resources that fill it; nothing where none can. */
type ChildElement = { readonly child: MasterDataElement; readonly found: ElementResources | undefined }

/** What the rows share that one resource gives to an element. */
type RowSource = Pick<ElementResourceRows, 'model'> &
  Pick<CapturedResourceScope, 'resourceRef'> &
  Pick<ResourceRows, 'resource'> & {
    readonly metadataTarget: CompositeMetadataTarget | null
    readonly children: readonly ChildElement[]
  }

/** The same row stands below several parent rows as an object of its own, by which the trace knows it. */
function finishRow(
  element: MasterDataElement,
  { json: prepared, metadata, invocations }: ElementRow,
  source: RowSource,
  build: ElementBuild,
): StaticObject {
  const { model, resource, resourceRef } = source
  const json: MutableStructuredValue = { ...prepared }
  const keys = keysOfRow(model, json)
  const { id: resourceId, location } = resource
  const scope: CapturedResourceScope = { resourceRef, resourceId, location, keys, origin: metadata }
  if (model !== undefined) completeRow(element, { json, model, resource, metadata, source }, scope, build)
  build.trace.add({ json, scope, ancestors: build.ancestors, invocations })
  return json
}

function completeRow(
  { name: elementName, children = [] }: MasterDataElement,
  row: BuiltRow,
  scope: CapturedResourceScope,
  build: ElementBuild,
): void {
  const isBound = ({ jsonKey }: MasterDataElement) => Object.hasOwn(row.json, jsonKey)
  const unbound = children.some(isBound) ? children.filter((child) => !isBound(child)) : children
  const { metadataTarget } = row.source
  for (const child of row.source.children) buildChildElement(child, row, scope, build)
  if (metadataTarget !== null) writeKeyMetadata(elementName, row, metadataTarget, build)
  reportMissingRequiredFields(elementName, row, unbound, build)
}

function writeKeyMetadata(
  elementName: string,
  { json: instanceJson, model, resource, metadata }: BuiltRow,
  target: CompositeMetadataTarget,
  { input, trace }: ElementBuild,
): void {
  if (metadata.kind !== 'mounted') return
  const { catalog } = input.scope
  const site = { elementName, resourceId: resource.id, instanceId: metadata.instanceId }
  const failure = writeCompositeKeyMetadata({ instanceJson, model, catalog, target, ...site })
  if (failure !== undefined) trace.failures.push(failure)
}

function buildChildElement(
  { child, found }: ChildElement,
  parent: BuiltRow,
  scope: CapturedResourceScope,
  build: ElementBuild,
): void {
  const { json, model, resource } = parent
  const { jsonKey, parsedType, maximumItems } = child
  const isHidden = CatalogRowEvaluation.of(model, json).fieldVisibility(jsonKey) === 'hidden'
  if (!isHidden && parsedType.terminal.kind !== 'model') {
    validatePrimitiveChildElement(child, parent, build)
    return
  }
  const own = json[jsonKey]
  const isFilled = found !== undefined && found.resources.length > 0
  if (isHidden || (own !== undefined && !isFilled)) {
    skipElement(child, resource.id, build)
    if (!isHidden) reportItemCount(child, itemCountOf(own), build, parent)
    return
  }
  const below = isFilled ? ElementBuild.below(build, scope) : build
  // That nothing fills an element is the same for all rows of the parent.
  const isKnownEmpty = found !== undefined && !isFilled && build.state.emptyElements.has(found)
  const rows = keptRows(child, isKnownEmpty ? [] : buildElementWithChildren(child, below, resource.id), below, parent)
  if (found !== undefined && !isFilled) build.state.emptyElements.add(found)
  const [first] = rows
  // What the row binds itself must not be emptied by resources without rows.
  if (first === undefined && own !== undefined) return
  if (maximumItems !== 1) json[jsonKey] = rows
  else if (first !== undefined) json[jsonKey] = first
}

/** Told once for all rows of the parent. */
function skipElement(
  { jsonKey, modelRef }: MasterDataElement,
  parentResourceId: MasterDataResourceId,
  { state, trace }: ElementBuild,
): void {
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
  holder?: ParentRow,
): readonly StaticObject[] {
  const failure = reportItemCount(element, rows.length, build, holder)
  if (failure?.kind !== 'itemCountAboveMaximum') return rows
  untraceDroppedChildren(rows, failure, build.trace)
  return []
}

function reportItemCount(element: MasterDataElement, actual: number, build: ElementBuild, holder?: ParentRow) {
  const failure = validateItemCount(element, actual, build, holder)
  if (failure !== undefined) build.trace.failures.push(failure)
  return failure
}
