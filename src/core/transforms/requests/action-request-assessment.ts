/*
 * Judges the request of an action by the catalog and gives back the issues together with the
 * request, its embedded requests decoded into objects. The outermost request is decoded first.
 * Each request is then walked field by field, and an action met on the way has its own request
 * decoded and queued, so that nested actions need no recursion. At the end the decoded requests
 * are written into those that hold them, from the inside out. The functions share one `Assessing`,
 * to whose lists they add.
 */
import type { ActionRequestIssue, RequestDecodingIssue } from '#core/catalog/actions/action-request-issue.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { actionTypeKindOfTransactionModel } from '#core/catalog/models/transaction-models.ts'
import type { CatalogSchemaSlot, CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { CatalogValue } from '#core/catalog/values/catalog-value.ts'
import { type StaticArgumentIssue, StaticValueIssue } from '#core/catalog/values/static-value-issue.ts'
import { assertNever } from '#core/values/invariant.ts'
import { jsonValueTypeName } from '#core/values/json/json-kind.ts'
import { MAX_NESTING_DEPTH } from '#core/values/json/nested-traversal.ts'
import { parseJson } from '#core/values/json/parse-json.ts'
import { isStaticList, isStaticObject, type StaticObject, StaticValue } from '#core/values/json/static-value.ts'
import { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { ValuePath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { type ActionPropertyKind, PropertyType } from '#core/values/types/property-type.ts'
import { missingRequestPaths } from './missing-request-fields.ts'

/** How the request of an action fits what the catalog says that the action takes. */
export type ActionRequestAssessment = {
  /**
   * Given for each kind of result: an unknown action name is reported even if the body cannot be
   * read. The order is that of the walk, which takes fields from the end, and not that of the
   * request.
   */
  readonly issues: readonly ActionRequestIssue[]
  /** Places of values that don't fit. */
  readonly invalidPaths: readonly ValuePath[]
} & (
  | { readonly kind: 'unknown' | 'unusable' }
  /** The requests of embedded actions are objects here, however they were written. */
  | { readonly kind: 'known'; readonly request: StaticObject }
)

export type ActionRequest = {
  /**
   * Without a name, or with one that the catalog lacks, the body is still decoded, but its fields
   * are not judged.
   */
  readonly actionName?: UnverifiedKvxActionName
  /** The request, or its JSON text. */
  readonly body: StaticValue | undefined
  readonly catalog: Catalog
  /** Places that are filled while the game runs; whatever stands there is not looked at. */
  readonly runtimePaths?: readonly ValuePath[]
}

/** The request of the assessed action, or of one that is embedded in it. */
type RequestBody = {
  /**
   * Counted from the outermost request, as in `readAcquireActions, 0, request`.
   */
  readonly path: ValuePath
  readonly actionName?: UnverifiedKvxActionName
  /** The request that holds the action; absent for the outermost one. */
  readonly holder?: RequestBody
  /** In a request that is text, the requests of embedded actions are texts too. */
  readonly isText: boolean
  /** How many requests hold it. */
  readonly level: number
  /**
   * Not readonly, because it is replaced when the requests inside it are put back.
   */
  request: StaticObject
}

type Assessing = {
  readonly catalog: Catalog
  readonly runtimePaths: readonly ValuePath[]
  /**
   * This list and the next are the very arrays that the result carries.
   */
  readonly issues: ActionRequestIssue[]
  readonly invalidPaths: ValuePath[]
  /** Each after the one that holds it. */
  readonly bodies: RequestBody[]
  /**
   * A body leaves this list when its fields are walked, but stays in `bodies` for the step that
   * puts requests back.
   */
  readonly pending: RequestBody[]
}

type Field = {
  /**
   * Undefined when the request has no such member; the walk then passes over the field.
   */
  readonly value: StaticValue | undefined
  readonly type: CatalogSchemaType
  readonly path: ValuePath
}

const NO_REQUEST: StaticObject = {}

export const ActionRequestAssessment = {
  assess({ actionName, body, catalog, runtimePaths = [] }: ActionRequest): ActionRequestAssessment {
    const assessing: Assessing = { catalog, runtimePaths, issues: [], invalidPaths: [], bodies: [], pending: [] }
    const { issues, invalidPaths, bodies, pending } = assessing
    const isKnownAction = actionName !== undefined && catalog.getTransactionAction(actionName) !== undefined
    // Comes before the checks of the body, so that the name is judged whatever becomes of the
    // body.
    if (actionName !== undefined && !isKnownAction) issues.push({ kind: 'unknownAction', path: [], actionName })
    // The empty path means the whole body. `unknown` says that nothing was looked at, while
    // `unusable` below says that what stood there could not be decoded.
    if (isRuntime([], assessing)) return { kind: 'unknown', issues, invalidPaths }

    const decoded = decodeRequest(body)
    if (decoded.kind === 'failure') {
      issues.push({ ...decoded.error, path: [], ...(actionName === undefined ? {} : { actionName }) })
      return { kind: 'unusable', issues, invalidPaths }
    }
    // An action that the catalog lacks is left out here, and without a name `assessAction` returns
    // at once.
    const outermost: RequestBody = {
      path: [],
      ...(isKnownAction ? { actionName } : {}),
      isText: typeof body === 'string',
      level: 0,
      request: decoded.value,
    }
    addBody(outermost, assessing)
    // `assessAction` may add bodies while this runs, so the end is reached when no embedded
    // request is left. The limit on levels bounds it.
    for (let next = pending.pop(); next !== undefined; next = pending.pop()) assessAction(next, assessing)
    // A holder stands before what it holds, so going backwards finishes an inner request before it
    // is copied into its holder. The other way round the holder would get the inner request with
    // its own embedded requests still as they were written, since `withMember` makes new objects.
    for (const { holder, path, request } of bodies.toReversed()) {
      // Made relative to the holder: for one at `readAcquireActions, 0, request` the first three
      // steps are cut off.
      if (holder !== undefined) holder.request = withMember(holder.request, path.slice(holder.path.length), request)
    }
    return { kind: 'known', issues, invalidPaths, request: outermost.request }
  },

  /** The values of the request, as far as there are any to read. */
  projectKnown: (assessment: ActionRequestAssessment): StaticObject =>
    assessment.kind === 'known' ? assessment.request : NO_REQUEST,
}

/** Text that nests deeper than any value of a project is refused like text that is no JSON. */
function decodeRequest(body: StaticValue | undefined): Result<StaticObject, RequestDecodingIssue> {
  // Only text is parsed. Anything else goes through as it is, so a missing body, a null or a list
  // fails at the test for an object and becomes `unsupportedBody`.
  const parsed = typeof body === 'string' ? StaticValue.normalize(parseJson(body)) : Result.success(body)
  if (parsed.kind === 'failure') return Result.failure({ kind: 'malformedJson' })
  if (isStaticObject(parsed.value)) return Result.success(parsed.value)
  return Result.failure({ kind: 'unsupportedBody', actualType: jsonValueTypeName(parsed.value) })
}

/**
 * Both lists need the body: `pending` to have its fields walked, `bodies` to have it put back into
 * its holder.
 */
function addBody(body: RequestBody, { bodies, pending }: Assessing): void {
  bodies.push(body)
  pending.push(body)
}

function assessAction(body: RequestBody, assessing: Assessing): void {
  const { actionName, path } = body
  const { catalog, issues, runtimePaths } = assessing
  const entry = actionName && catalog.getTransactionActionEntry(actionName)
  // A body that stops here remains in `bodies`, so the request of an unknown action still appears
  // as an object in the result.
  if (actionName === undefined || entry === undefined) return
  const slots = catalog.resolveActionParameters(entry.action, entry.service.serviceName)
  // Only this request stays unjudged; the others that are pending go on.
  if (slots.kind === 'failure') {
    issues.push({ kind: 'schemaUnresolved', path, actionName })
    return
  }
  // Runtime paths count from the outermost request and are turned into paths of this one. The
  // missing paths come back relative as well and get the prefix again: `metadata` becomes
  // `readAcquireActions.0.request.metadata`.
  for (const missing of missingRequestPaths(body.request, slots.value, ValuePath.relativeTo(path, runtimePaths))) {
    issues.push({ kind: 'requiredFieldMissing', path: [...path, ...missing], actionName })
  }
  const fields = membersOf(body.request, slots.value, path)
  // The last field is taken first, and what lies inside it goes before the fields that are still
  // waiting.
  for (let field = fields.pop(); field !== undefined; field = fields.pop()) {
    // A text may hold more elements than a call takes arguments.
    for (const inner of assessField(field, body, assessing)) fields.push(inner)
  }
}

/**
 * Goes by the slots, so a member that the catalog does not list gives no issue. `Object.hasOwn`
 * keeps an inherited name such as `toString` from being read as a value.
 */
const membersOf = (object: StaticObject, slots: readonly CatalogSchemaSlot[], path: ValuePath): Field[] =>
  slots.map(({ name, type }) => ({
    value: Object.hasOwn(object, name) ? object[name] : undefined,
    type,
    path: [...path, name],
  }))

/** Gives the fields inside the field that are to be assessed. */
function assessField({ value, type, path }: Field, body: RequestBody, assessing: Assessing): readonly Field[] {
  // A null in a field means that nothing is given, which the search for missing fields deals with.
  // In a list a null takes up a place and has to be judged, so `[null]` is invalid at index 0.
  const isElement = typeof path.at(-1) === 'number'
  if (value === undefined || (value === null && !isElement) || isRuntime(path, assessing)) return []
  const refuse = (issue: NewIssue) => refuseValue(issue, path, body, assessing)
  // A branch returns the fields to walk next. A plain value or a refused one returns none, so
  // nothing inside a refused container is judged.
  switch (type.kind) {
    case 'primitive':
      return assessPrimitive(value, type.primitiveType, refuse)
    case 'keyRef':
      return assessPrimitive(value, type.targetKeyType, refuse)
    case 'zuqRef':
      return assessPrimitive(value, CatalogValue.referencePrimitive, refuse)
    case 'enum':
      // The backend may have learnt values that the catalog does not list.
      return assessPrimitive(value, 'string', refuse)
    case 'verifyAction':
    case 'consumeAction':
    case 'acquireAction':
      return assessEmbeddedAction({ value, kind: type.kind, path }, body, assessing)
    case 'innerModel': {
      // Some inner models are actions. This has to be asked before the general case, or the
      // request would be walked as an ordinary field instead of being decoded.
      const kind = actionTypeKindOfTransactionModel(type.service, type.modelName)
      if (kind !== undefined) return assessEmbeddedAction({ value, kind, path }, body, assessing)
      return isStaticObject(value) ? membersOf(value, type.properties, path) : refuse(wrongContainer('object', value))
    }
    case 'array': {
      const { elementType } = type
      if (!isStaticList(value)) return refuse(wrongContainer('array', value))
      return value.map((item, index) => ({ value: item, type: elementType, path: [...path, index] }))
    }
    case 'modelArray': {
      if (!isStaticList(value)) return refuse(wrongContainer('array', value))
      const { elementService: service, elementModel: modelName, elementProperties: properties } = type
      // The elements get the type of an inner model, which sends them through the case above with
      // its test for actions.
      const elementType = { kind: 'innerModel', service, modelName, properties, isChildResource: false } as const
      return value.map((item, index) => ({ value: item, type: elementType, path: [...path, index] }))
    }
    default:
      return assertNever(type)
  }
}

/**
 * The condition spreads over the union, so each kind of issue keeps its own fields. `Omit` on the
 * whole union would leave just those that all kinds share.
 */
type WithoutPlace<Issue> = Issue extends unknown ? Omit<Issue, 'path' | 'actionName'> : never
type NewIssue = WithoutPlace<ActionRequestIssue>

const NOTHING_INSIDE: readonly Field[] = []

/**
 * Notes an issue and its place together. Missing fields don't come this way and so are not among
 * the invalid places. `actionName` is that of the request in which the value stands, and the empty
 * list lets a caller refuse and return in one step.
 */
function refuseValue(issue: NewIssue, path: ValuePath, { actionName }: RequestBody, assessing: Assessing) {
  assessing.issues.push({ ...issue, path, ...(actionName === undefined ? {} : { actionName }) })
  assessing.invalidPaths.push(path)
  return NOTHING_INSIDE
}

const wrongContainer = (expected: 'array' | 'object', value: StaticValue): NewIssue => ({
  kind: 'containerInvalid',
  expected,
  actualType: jsonValueTypeName(value),
})

function assessPrimitive(
  value: StaticValue,
  primitiveType: PrimitiveType,
  refuse: (issue: NewIssue) => readonly Field[],
): readonly Field[] {
  // A time that has been made ready for the backend is a number of milliseconds.
  if (primitiveType === 'timestamp' && typeof value === 'number') return NOTHING_INSIDE
  const issue = PrimitiveType.validateValue(value, primitiveType)
  if (issue === undefined) return NOTHING_INSIDE
  // The inner path is empty because `refuse` adds the place.
  return refuse({ kind: 'valueInvalid', issue: { reason: 'primitive', path: [], primitiveType, issue } })
}

/** The action is judged here; its request is decoded here and assessed later. */
function assessEmbeddedAction(
  { value, kind, path }: { readonly value: StaticValue; readonly kind: ActionPropertyKind; readonly path: ValuePath },
  body: RequestBody,
  assessing: Assessing,
): readonly Field[] {
  const isNameRuntime = isRuntime([...path, 'action'], assessing)
  // While the name is still open an object cannot be judged as an action. A value that is no
  // object is wrong whatever the name will be, so it is judged all the same.
  if (!isNameRuntime || !isStaticObject(value)) {
    const issue = actionIssue(value, kind, assessing.catalog)
    if (issue !== undefined) {
      refuseAction(issue, path, body, assessing)
      // A wrong shape ends the work. After an unknown name or a wrong category the request can
      // still be read, so `{` under an action of the wrong category gives `malformedJson` too.
      if (issue.kind === 'shape') return NOTHING_INSIDE
    }
  }
  if (!isStaticObject(value)) return NOTHING_INSIDE
  const requestPath = [...path, 'request']
  // Such a request is not decoded and stays in the result as it stands.
  if (isRuntime(requestPath, assessing)) return NOTHING_INSIDE

  const actionName = typeof value.action === 'string' ? UnverifiedKvxActionName(value.action) : undefined
  // A text in the place of a runtime name does not count as the name, so the request is decoded
  // without being judged by that action.
  const isKnownAction =
    !isNameRuntime && actionName !== undefined && assessing.catalog.getTransactionAction(actionName) !== undefined
  const { request } = value
  // A request that is missing or null goes on to the decoding, which refuses it as an unsupported
  // body and not as a wrong type.
  if (body.isText && typeof request !== 'string' && request !== null && request !== undefined) {
    return assessPrimitive(request, 'string', (issue) => refuseValue(issue, requestPath, body, assessing))
  }
  // The outermost request is level 0, so `MAX_NESTING_DEPTH` embedded levels pass. The next one is
  // refused before it is parsed, with the same issue as broken text.
  const level = body.level + 1
  const decoded =
    level > MAX_NESTING_DEPTH ? Result.failure({ kind: 'malformedJson' } as const) : decodeRequest(request)
  if (decoded.kind === 'failure') return refuseValue(decoded.error, requestPath, body, assessing)
  // `isText` follows the form of this very request: an object may hold a request in text, and from
  // there on the ones inside have to be texts.
  const inner = { path: requestPath, holder: body, isText: typeof request === 'string', level, request: decoded.value }
  addBody(isKnownAction ? { ...inner, actionName } : inner, assessing)
  return NOTHING_INSIDE
}

/** The request is left out of account: it may be text, and has issues of its own. */
function actionIssue(value: StaticValue, kind: ActionPropertyKind, catalog: Catalog): StaticArgumentIssue | undefined {
  // Counts as a wrong shape, so the caller stops and does not look for a request.
  if (value === null) return { kind: 'shape', detail: { reason: 'missingValue', path: [] } }
  return StaticValueIssue.findArgument({
    value: isStaticObject(value) ? { ...value, request: NO_REQUEST } : value,
    parameterType: PropertyType.action(kind),
    resolveActionLiteralCategory: (name) => catalog.getActionCategory(name),
  })
}

function refuseAction(issue: StaticArgumentIssue, path: ValuePath, body: RequestBody, assessing: Assessing): void {
  switch (issue.kind) {
    case 'shape':
      refuseValue({ kind: 'valueInvalid', issue: issue.detail }, path, body, assessing)
      break
    case 'unknownActionName':
      // Written out by hand because the issue names the embedded action, where `refuseValue` would
      // put the name of the one that holds it.
      assessing.issues.push({ kind: 'unknownAction', path, actionName: issue.actionName })
      assessing.invalidPaths.push(path)
      break
    case 'categoryMismatch': {
      const { actionName: literalActionName, actualCategory, expectedCategory } = issue
      // The name goes under `literalActionName`, since `refuseValue` uses `actionName` for the
      // action that holds this one.
      const mismatch = { kind: 'actionCategoryMismatch', literalActionName, actualCategory, expectedCategory } as const
      refuseValue(mismatch, path, body, assessing)
      break
    }
    default:
      assertNever(issue)
  }
}

/**
 * True for a place inside a runtime path as well as for the path itself, so a filled element
 * covers its fields.
 */
const isRuntime = (path: ValuePath, { runtimePaths }: Assessing): boolean => ValuePath.isWithinAny(path, runtimePaths)

/** The object with another value at the path. */
const withMember = (object: StaticObject, [name = '', ...inside]: ValuePath, member: StaticValue): StaticObject => ({
  ...object,
  [name]: replaceInside(object[name], inside, member),
})

/**
 * Goes down one step for each call and copies only the containers on the way. For
 * `readAcquireActions, 0, request` the request is copied, then the list with a new element 0, then
 * that element with a new `request`.
 */
function replaceInside(value: StaticValue | undefined, path: ValuePath, member: StaticValue): StaticValue {
  const [key, ...inside] = path
  if (isStaticList(value)) {
    // The comparison is strict, so the step into a list has to be a number; the text `0` would
    // match no element and leave the values as they were.
    return value.map((item, index) => (index === key ? replaceInside(item, inside, member) : item))
  }
  // At the end of the path, or where the value cannot be entered, the member takes the place of
  // the value.
  return key !== undefined && isStaticObject(value) ? withMember(value, path, member) : member
}
