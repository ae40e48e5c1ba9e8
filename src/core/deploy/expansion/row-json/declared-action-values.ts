import type { Catalog } from '#core/catalog/catalog.ts'
import { isActionFieldsModel } from '#core/catalog/catalog-queries.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { actionTypeKindOfTransactionModel } from '#core/catalog/models/transaction-models.ts'
import { CatalogTypeParser, type ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import { withoutBlankMembers } from '#core/catalog/values/blank-words.ts'
import { CatalogTypedField } from '#core/catalog/values/catalog-value.ts'
import { lowerModelTimestampValue } from '#core/catalog/values/model-timestamps.ts'
import { ACTION_REQUEST_FIELD } from '#core/model/bindings/action-program.ts'
import { assessActionValue } from '#core/transforms/requests/action-values.ts'
import type { ActionValueIssue } from '#core/transforms/requests/request-issues.ts'
import { mapIfChanged } from '#core/values/collections/collection.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { isStaticList, isStaticObject, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { createMutableStructuredValue, setOwnValue } from '#core/values/json/structured-value.ts'
import { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { ValuePath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import type { ActionPropertyKind } from '#core/values/types/property-type.ts'

/** An action inside a built row. */
export type DeclaredAction = {
  /** Absent when the client fills it in, or when the row names none. */
  readonly actionName?: UnverifiedKvxActionName
  /** The requests of actions inside it are text already. */
  readonly request: StaticValue | undefined
  /** What the field takes. */
  readonly kind?: ActionPropertyKind
  /** Place in the row. */
  readonly path: ValuePath
  /** Places inside the request that the client fills in. */
  readonly runtimePaths: readonly ValuePath[]
  /** It stands inside the request of another action. */
  readonly isEmbedded: boolean
}

type DeclaredActions = {
  readonly catalog: Catalog
  /** Places of the row that the client fills in. Nothing there is looked at. */
  readonly runtimePaths: readonly ValuePath[]
  readonly onAction?: (action: DeclaredAction) => void
  readonly onInvalid?: (issue: ActionValueIssue) => void
}

type Place = { readonly path: ValuePath; readonly isEmbedded: boolean }

/** The row with the requests of its actions as JSON text, as the backend takes them; inner requests first. */
export function serializeDeclaredActionValues(
  row: StaticObject,
  model: ModelCatalog,
  declared: DeclaredActions,
): StaticObject {
  if (isActionFieldsModel(model)) {
    const { runtimePaths } = declared
    reportInvalid({ value: row.action, path: ['action'], runtimePaths, representation: 'binding' }, declared)
  }
  return serializeModel(row, model, { path: [], isEmbedded: false }, declared)
}

const reportInvalid = (value: Parameters<typeof assessActionValue>[0], { onInvalid }: DeclaredActions): void => {
  for (const member of assessActionValue(value)) if (member.kind === 'invalid') onInvalid?.(member.issue)
}

function serializeModel(
  object: StaticObject,
  model: ModelCatalog,
  place: Place,
  declared: DeclaredActions,
): StaticObject {
  const members = serializeMembers(object, model.properties, place, declared)
  return isActionFieldsModel(model) ? serializeAction(members, model, place, declared) : members
}

type TypedFields = ReadonlyMap<string, CatalogTypedField>

const modelFields = new WeakMap<TypedFields, readonly (readonly [string, ParsedCatalogType])[]>()

/** Only fields that hold other models can hold actions. */
const modelFieldsOf = (fields: TypedFields) => cachedCompute(modelFields, fields, fieldsOfModels)

const fieldsOfModels = (fields: TypedFields) =>
  Array.from(fields, ([name, { parsedType }]) => [name, parsedType] as const).filter(
    ([, { terminal }]) => terminal.kind === 'model',
  )

/** Whether the row is an action or fills a field that takes one. Where the row of a type has no action, it is empty. */
export const mayHoldActions = (row: StaticObject, model: ModelCatalog): boolean =>
  isActionFieldsModel(model)
    ? Object.keys(row).length > 0
    : modelFieldsOf(model.properties).some(([name]) => Object.hasOwn(row, name))

function serializeMembers(
  object: StaticObject,
  fields: TypedFields,
  { path, isEmbedded }: Place,
  declared: DeclaredActions,
): StaticObject {
  const holders = modelFieldsOf(fields)
  if (holders.length === 0) return object
  const changed: [string, StaticValue][] = []
  for (const [name, parsedType] of holders) {
    const value = Object.hasOwn(object, name) ? object[name] : undefined
    if (value === undefined) continue
    const serialized = serializeField(value, parsedType, { path: [...path, name], isEmbedded }, declared)
    if (serialized !== value) changed.push([name, serialized])
  }
  return changed.length === 0 ? object : { ...object, ...Object.fromEntries(changed) }
}

function serializeField(
  value: StaticValue,
  type: ParsedCatalogType,
  place: Place,
  declared: DeclaredActions,
): StaticValue {
  const { terminal, depth } = type
  const { catalog, runtimePaths } = declared
  const { path } = place
  const model = terminal.kind === 'model' ? catalog.getModel(terminal.service, terminal.model) : undefined
  if (model === undefined || ValuePath.isWithinAny(path, runtimePaths)) return value
  if (depth > 0 && isStaticList(value)) {
    const elementType = CatalogTypeParser.atDepth(type, depth - 1)
    return value.map((item, index) => serializeField(item, elementType, { ...place, path: [...path, index] }, declared))
  }
  if (isActionFieldsModel(model)) {
    // A property without an action holds an empty object, which the backend would take for one.
    if (depth === 0 && isStaticObject(value) && Object.keys(value).length === 0) return null
    reportInvalid({ value, path, runtimePaths, representation: 'model', list: depth > 0 }, declared)
  }
  return depth === 0 && isStaticObject(value) ? serializeModel(value, model, place, declared) : value
}

function serializeAction(
  action: StaticObject,
  { serviceName, name }: ModelCatalog,
  place: Place,
  declared: DeclaredActions,
): StaticObject {
  const { runtimeHeader, bodyPath, selectedRuntime } = actionSiteSources(place.path, declared.runtimePaths)
  const actionName =
    !runtimeHeader && typeof action.action === 'string' ? UnverifiedKvxActionName(action.action) : undefined
  const body = action[ACTION_REQUEST_FIELD]
  const isRuntime = selectedRuntime.some(({ length }) => length === 0)
  const request =
    isStaticObject(body) && !isRuntime
      ? preparedRequest(body, actionName, { path: bodyPath, isEmbedded: true }, declared)
      : body
  declared.onAction?.({
    ...(actionName === undefined ? {} : { actionName }),
    request,
    kind: actionTypeKindOfTransactionModel(serviceName, name),
    path: place.path,
    runtimePaths: selectedRuntime,
    isEmbedded: place.isEmbedded,
  })
  return isStaticObject(request) ? { ...action, [ACTION_REQUEST_FIELD]: serializeActionRequest(request) } : action
}

/** What the client fills in of an action at a place of the row. */
function actionSiteSources(path: ValuePath, runtimePaths: readonly ValuePath[]) {
  const bodyPath = [...path, ACTION_REQUEST_FIELD]
  return {
    /** The name of the action is filled in, or the action as a whole. */
    runtimeHeader: ValuePath.isWithinAny([...path, 'action'], runtimePaths),
    bodyPath,
    /** Places inside the request; the empty path is the whole request. */
    selectedRuntime: runtimePaths.flatMap((runtime): readonly ValuePath[] =>
      ValuePath.isWithin(bodyPath, runtime) ? [[]] : ValuePath.relativeTo(bodyPath, [runtime]),
    ),
  }
}

/** Times are lowered by the parameters of the action itself: in text nobody recognises them any more. */
function preparedRequest(
  given: StaticObject,
  actionName: UnverifiedKvxActionName | undefined,
  place: Place,
  declared: DeclaredActions,
): StaticObject {
  const action = actionName ? declared.catalog.getTransactionAction(actionName) : undefined
  if (action === undefined) return given
  const parameters: ReadonlyMap<string, CatalogTypedField> = action.parameters
  const runtimePaths = ValuePath.relativeTo(place.path, declared.runtimePaths)
  const request = withoutBlankMembers(given, parameters, { catalog: declared.catalog, runtimePaths })
  const serialized = serializeMembers(request, parameters, place, declared)
  return Object.fromEntries(
    Object.entries(serialized).map(([name, value]): [string, StaticValue] => {
      const parameter = parameters.get(name)
      if (parameter === undefined || CatalogTypedField.declaresEnumValues(parameter)) return [name, value]
      const lowered = lowerModelTimestampValue({
        value,
        type: parameter.parsedType,
        catalog: declared.catalog,
        runtimePaths: ValuePath.relativeTo([name], runtimePaths),
      })
      // What is no time is told with the request as a whole.
      return [name, Result.valueOrUndefined(lowered) ?? value]
    }),
  )
}

/** Members without a value are left out: in text nobody removes them any more. */
const serializeActionRequest = (request: StaticObject): string => JSON.stringify(withoutNulls(request, 'members'))

type RemovedNulls = 'members' | 'membersAndElements'

/** Elements of a request keep their places, which others may count. */
export function withoutNulls(object: StaticObject, removed: RemovedNulls): StaticObject {
  const members = Object.values(object)
  return members.some(mayHoldNull) ? withoutNullMembers(object, members, removed) : object
}

const mayHoldNull = (value: StaticValue): boolean => value === null || typeof value === 'object'

function withoutNullMembers(
  object: StaticObject,
  members: readonly StaticValue[],
  removed: RemovedNulls,
): StaticObject {
  const clean = (value: StaticValue): StaticValue => {
    if (isStaticObject(value)) return withoutNulls(value, removed)
    if (!isStaticList(value)) return value
    const isShortened = removed === 'membersAndElements' && value.includes(null)
    return mapIfChanged(isShortened ? value.filter((item) => item !== null) : value, clean)
  }
  const cleaned = mapIfChanged(members, clean)
  if (cleaned === members && !members.includes(null)) return object
  const row = createMutableStructuredValue()
  for (const [index, name] of Object.keys(object).entries()) {
    const member = cleaned[index]
    if (member !== undefined && member !== null) setOwnValue(row, name, member)
  }
  return row
}
