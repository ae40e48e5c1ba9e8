import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { convertModelTimestampFields, type UnconvertedTimestamp } from '#core/catalog/values/model-timestamps.ts'
import type { WarnedRequest } from '#core/deploy/expansion/expansion-warnings.ts'
import type { ExpandedBinding } from '#core/deploy/reads/expanded-entry.ts'
import type { MountedRowId } from '#core/rows/identity/row-selection.ts'
import type { ActionValueIssue } from '#core/transforms/requests/request-issues.ts'
import { storedActionIssues } from '#core/transforms/requests/stored-actions.ts'
import { ResourceFieldSources } from '#core/transforms/resource-facts/field-sources/resource-field-sources.ts'
import { isStaticList, isStaticObject, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { isSameOrDescendantPropertyPath, ValuePath } from '#core/values/paths/property-path.ts'
import { runtimePathsOf } from './action-values.ts'
import type { BuildWarningLog, ElementSite } from './build-warning-log.ts'
import {
  type DeclaredAction,
  mayHoldActions,
  serializeDeclaredActionValues,
  withoutNulls,
} from './declared-action-values.ts'
import {
  areUnconditional,
  filterInstanceBindingsByCondition,
  rowValueOf,
  withoutBlankWordsIn,
} from './sent-bindings.ts'
import { type UnlistedWord, unlistedWordsIn, unlistedWordsOfRequest } from './unlisted-words.ts'

/** The row that is built, and where its faults are told. */
export type InstanceJsonContext = ElementSite & {
  readonly elementName: string
  /** Absent for a resource that reads no rows. */
  readonly instanceId?: MountedRowId | undefined
  readonly warningLog: Pick<BuildWarningLog, 'record' | 'recordOnce'>
  /** Asked only when a value is no time. */
  fieldSources?(): ResourceFieldSources | undefined
  /** Told of every action of the row, inner ones first. */
  onAction?(action: DeclaredAction): void
  onInvalidAction?(issue: ActionValueIssue): void
}

export type PreparedInstanceJson = {
  readonly json: StaticObject
  /** What the bindings gave, as far as it is sent; before times and actions took the backend's form. */
  readonly sent: readonly ExpandedBinding[]
}

/** A row as the backend takes it, apart from its child elements. */
export function buildPreparedInstanceJson(
  given: readonly ExpandedBinding[],
  model: ModelCatalog | undefined,
  catalog: Catalog,
  context: InstanceJsonContext,
): PreparedInstanceJson {
  const bindings = model === undefined ? given : withoutBlankWordsIn(given, model, catalog)
  const applicable =
    model === undefined || areUnconditional(bindings, model)
      ? bindings
      : applicableBindings(bindings, model, catalog, context)
  const sent = applicable.some(isResourceNameKey)
    ? applicable.filter((binding) => !isResourceNameKey(binding))
    : applicable
  const built = rowValueOf(sent)
  if (model === undefined) return { json: withoutGaps(built, context), sent }

  reportWords(unlistedWordsIn(applicable === bindings ? built : rowValueOf(bindings), model, catalog), context)
  const { row, unconverted } = convertModelTimestampFields(built, model, catalog)
  const isFinished = unconverted.length === 0 && !mayHoldActions(row, model)
  const wire = isFinished ? row : withWireActions({ row, unconverted, sent }, model, catalog, context)
  return { json: withoutGaps(wire, context), sent }
}

/** The row without empty members and elements; what is missing in the middle of a list is told. */
function withoutGaps(row: StaticObject, context: InstanceJsonContext): StaticObject {
  const json = withoutNulls(row, 'membersAndElements')
  if (json === row) return json
  for (const [fieldName, value] of Object.entries(row)) {
    for (const path of missingElements(value, [fieldName])) {
      const { warningLog, resourceId, elementName, instanceId } = context
      const fieldFill = ResourceFieldSources.fillOf(context.fieldSources?.(), KvxPropertyName.trusted(fieldName))
      const ofRow = instanceId === undefined ? {} : { instanceId }
      const fieldPath = ValuePath.format(path)
      warningLog.recordOnce({ kind: 'listElementMissing', resourceId, elementName, ...ofRow, fieldPath, fieldFill })
    }
  }
  return json
}

const missingElements = (value: StaticValue, path: ValuePath): readonly ValuePath[] => {
  if (isStaticList(value)) {
    return value.flatMap((item, index) =>
      item === null ? [[...path, index]] : missingElements(item, [...path, index]),
    )
  }
  if (!isStaticObject(value)) return []
  return Object.entries(value).flatMap(([name, member]) => missingElements(member, [...path, name]))
}

function reportWords(
  words: readonly UnlistedWord[],
  { warningLog, resourceId, elementName, instanceId }: InstanceJsonContext,
  request?: WarnedRequest,
): void {
  const ofRequest = request === undefined ? {} : { request }
  for (const { path, ...found } of words) {
    const ofRow = instanceId === undefined ? {} : { instanceId }
    const fieldPath = ValuePath.format(path)
    warningLog.recordOnce({
      kind: 'valueNotListed',
      resourceId,
      elementName,
      ...ofRow,
      ...ofRequest,
      fieldPath,
      ...found,
    })
  }
}

const requestOf = ({ actionName, path: [holder] }: DeclaredAction): WarnedRequest => ({
  ...(actionName === undefined ? {} : { actionName }),
  ...(holder === undefined ? {} : { holder: `${holder}` }),
})

const applicableBindings = (
  bindings: readonly ExpandedBinding[],
  model: ModelCatalog,
  catalog: Catalog,
  { warningLog, resourceId, elementName }: InstanceJsonContext,
): readonly ExpandedBinding[] =>
  filterInstanceBindingsByCondition(bindings, model, {
    catalog,
    reportUnresolvedModel: (serviceName, modelName) =>
      warningLog.recordOnce({ kind: 'conditionModelUnresolved', resourceId, elementName, serviceName, modelName }),
  })

type ConvertedRow = Pick<PreparedInstanceJson, 'sent'> & ReturnType<typeof convertModelTimestampFields>

/** The row with its actions in the backend's form. Tells which times are none, unless the client fills them in. */
function withWireActions(
  { row, unconverted, sent }: ConvertedRow,
  model: ModelCatalog,
  catalog: Catalog,
  context: InstanceJsonContext,
): StaticObject {
  const runtimePaths = sent.flatMap(runtimePathsOf)
  const runtimePlaces = runtimePaths.map(ValuePath.format)
  for (const timestamp of unconverted) {
    const isRuntime = runtimePlaces.some((place) => isSameOrDescendantPropertyPath(timestamp.path, place))
    if (!isRuntime) reportUnconvertedTimestamp(timestamp, model, context)
  }
  return serializeDeclaredActionValues(row, model, {
    catalog,
    runtimePaths,
    onAction(action) {
      if (!action.isEmbedded) reportActionRequest(action, catalog, context)
      reportWords(unlistedWordsOfRequest(action, catalog), context, requestOf(action))
      context.onAction?.(action)
    },
    onInvalid: (issue) => context.onInvalidAction?.(issue),
  })
}

/** A key of a resource name that could not be put together. What is wrong with the name is told with it. */
const isResourceNameKey = ({ parameterName }: ExpandedBinding): boolean => parameterName.endsWith('}')

function reportUnconvertedTimestamp(
  { fieldName, path }: UnconvertedTimestamp,
  { serviceName: service, name: modelName }: ModelCatalog,
  context: Omit<InstanceJsonContext, 'onAction'>,
): void {
  const { warningLog, resourceId, elementName, instanceId } = context
  const warning = {
    kind: 'timestampValueUnconverted' as const,
    resourceId,
    model: { service, modelName },
    elementName,
    fieldName,
  }
  const ofRow = instanceId === undefined ? {} : { instanceId }
  const fieldFill = ResourceFieldSources.fillOf(context.fieldSources?.(), fieldName)
  if (path !== fieldName) warningLog.record({ ...warning, ...ofRow, fieldPath: path })
  else if (fieldFill === 'sameForEveryRow') warningLog.recordOnce({ ...warning, fieldFill })
  else warningLog.record({ ...warning, ...ofRow, fieldFill })
}

/** Nothing else looks into actions that are fixed or stored in rows. */
function reportActionRequest(
  { actionName, request: body, kind, path: [holder], runtimePaths }: DeclaredAction,
  catalog: Catalog,
  { warningLog, resourceId, elementName, instanceId }: InstanceJsonContext,
): void {
  const name = actionName === undefined ? {} : { actionName }
  const ofRow = instanceId === undefined ? {} : { instanceId }
  const ofField = holder === undefined ? {} : { actionProperty: `${holder}` }
  for (const issue of storedActionIssues({ ...name, body, kind, catalog, runtimePaths })) {
    warningLog.recordOnce({ kind: 'actionRequestIssue', resourceId, elementName, ...ofRow, ...ofField, issue })
  }
}
