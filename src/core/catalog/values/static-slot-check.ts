/*
 * Checks a static value against the type of a catalog slot and reports each misfit with the path
 * of the place where it occurs. The context fixes the mode once; each call then walks the value
 * and its type together, through objects, lists and actions, and sorts what it meets into errors
 * and warnings. The walk does not stop at the first misfit: one bad member leaves its siblings
 * still to be checked. The place, meaning path and mode, is handed down at each step, and only the
 * path changes on the way.
 */
import { isTransactionActionModelRef } from '#core/catalog/models/transaction-models.ts'
import type { SchemaPathFailure } from '#core/catalog/schema/schema-path.ts'
import { acceptsNull } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaSlot, CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { assertNever } from '#core/values/invariant.ts'
import { type JsonValueTypeName, jsonValueTypeName } from '#core/values/json/json-kind.ts'
import { isStaticList, isStaticObject, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { PrimitiveType, type PrimitiveValueIssue } from '#core/values/types/primitive-type.ts'
import { classifyZuqRefValue, type ZuqRefValueIssue } from './zuq-keys.ts'

/** A value as a person writes it, or as the built master data holds it: there times are numbers. */
export type StaticValueMode = 'authored' | 'modelWire'

/**
 * A primitive mismatch carries the issue of the primitive check; the others carry the JSON type
 * that was found instead.
 */
export type ValueTypeMismatch =
  | {
      readonly expected:
        | 'array'
        | 'innerModel'
        | 'enumString'
        | 'zuqString'
        | 'actionValue'
        | 'actionRequest'
        | 'actionName'
      /**
       * For `actionName` and `actionRequest` this is the type of that member, not of the whole
       * action: `{ action: 3, request: {} }` reports a number.
       */
      readonly actualType: JsonValueTypeName
    }
  | { readonly expected: 'primitive'; readonly primitiveType: PrimitiveType; readonly issue: PrimitiveValueIssue }

/** The value does not fit its field. The parameter name leads to the place inside the value. */
export type StaticSlotError = { readonly kind: 'perParameter'; readonly parameterName: BindingParameterPath } & (
  | { readonly code: 'valueTypeMismatch'; readonly mismatch: ValueTypeMismatch }
  | { readonly code: 'invalidPropertyKey'; readonly key: string }
  | { readonly code: 'unknownProperty'; readonly issue: SchemaPathFailure }
)

/** The value may be right, but does not look like it. */
type StaticSlotWarning = {
  readonly kind: 'sourceStateWarning'
  readonly code: 'zuqFormatMismatch'
  readonly parameterName: BindingParameterPath
} & ZuqRefValueIssue

type StaticSlotFindings = {
  readonly errors: readonly StaticSlotError[]
  readonly warnings: readonly StaticSlotWarning[]
}

/**
 * The parameter name is the root of the paths in the findings, so a caller can tell later how deep
 * inside the value an issue lies.
 */
export type StaticSlotValue = {
  readonly parameterName: BindingParameterPath
  readonly value: StaticValue
  readonly slot: Pick<CatalogSchemaSlot, 'type' | 'requirement'>
  /** An element of a list is never null; a field is, where it may be left out. */
  readonly owner: 'binding' | 'arrayElement'
}

type StaticValueValidationContext = { findSlotIssues(input: StaticSlotValue): StaticSlotFindings }

export const createStaticValueValidationContext = (mode: StaticValueMode): StaticValueValidationContext => ({
  findSlotIssues({ parameterName, value, slot, owner }) {
    // Null in an array element skips this exit and is judged by the type like another value, so a
    // text element reports a primitive mismatch.
    if (value === null && owner === 'binding' && acceptsNull(slot)) return NO_FINDINGS
    const errors: StaticSlotError[] = []
    const warnings: StaticSlotWarning[] = []
    // The findings may come from a generator, so the checks below run only as this loop draws
    // them.
    for (const finding of findingsOf({ value, type: slot.type, parameterName, mode })) {
      if (finding.kind === 'perParameter') errors.push(finding)
      else warnings.push(finding)
    }
    return { errors, warnings }
  },
})

/**
 * One object serves each call that ends early, so it must not be changed; the readonly types guard
 * that.
 */
const NO_FINDINGS: StaticSlotFindings = { errors: [], warnings: [] }

/**
 * What a check needs to report a finding. The mode travels along because times and actions can lie
 * deep inside a value.
 */
type Place = { readonly parameterName: BindingParameterPath; readonly mode: StaticValueMode }
type TypedValue = Place & { readonly value: StaticValue; readonly type: CatalogSchemaType }
type Findings = Iterable<StaticSlotError | StaticSlotWarning>

/**
 * Picks the check by the kind of the type and calls itself through lists and inner models. Except
 * in the case of a transaction action, an inner model is checked member by member.
 */
function findingsOf({ value, type, ...place }: TypedValue): Findings {
  switch (type.kind) {
    case 'primitive':
      return primitiveFindings(value, type.primitiveType, place)
    case 'keyRef':
      return primitiveFindings(value, type.targetKeyType, place)
    case 'enum':
      // A text that the catalog does not list may be one that the backend has learnt since.
      return typeof value === 'string' ? [] : [mismatch('enumString', value, place)]
    case 'zuqRef': {
      if (typeof value !== 'string') return [mismatch('zuqString', value, place)]
      // A type without a format gives no issue. Where there is one, text that does not match it is
      // only a warning, while a value that is not text is an error.
      const issue = type.zuqFormat && classifyZuqRefValue(type.zuqFormat, value)
      const { parameterName } = place
      return issue ? [{ kind: 'sourceStateWarning', code: 'zuqFormatMismatch', parameterName, ...issue }] : []
    }
    case 'verifyAction':
    case 'consumeAction':
    case 'acquireAction':
      return actionFindings(value, place)
    case 'innerModel':
      // This test must come before the member check: an action may be written as its bare name,
      // which the member check would refuse as no object.
      if (isTransactionActionModelRef(type.service, type.modelName)) return actionFindings(value, place)
      return memberFindings(value, type.properties, place)
    case 'array':
      // The element brings its own value, path and mode, so only the type is added. A list of
      // lists comes back to this case one level down.
      return elementFindings(value, place, (element) => findingsOf({ ...element, type: type.elementType }))
    case 'modelArray':
      return elementFindings(value, place, (element) => memberFindings(element.value, type.elementProperties, element))
    default:
      return assertNever(type)
  }
}

const mismatch = (
  expected: Exclude<ValueTypeMismatch['expected'], 'primitive'>,
  value: unknown,
  { parameterName }: Place,
): StaticSlotError => ({
  kind: 'perParameter',
  code: 'valueTypeMismatch',
  parameterName,
  mismatch: { expected, actualType: jsonValueTypeName(value) },
})

/**
 * Gives at most one finding, since the primitive check returns a single issue or undefined.
 */
function primitiveFindings(value: StaticValue, primitiveType: PrimitiveType, { parameterName, mode }: Place): Findings {
  // The built master data holds a time as its milliseconds since 1970.
  const isWireTime = mode === 'modelWire' && primitiveType === 'timestamp' && typeof value === 'number'
  // Only a number skips the check. A timestamp of another JSON type is still validated as
  // authored, in the built data too.
  const issue = isWireTime ? undefined : PrimitiveType.validateValue(value, primitiveType)
  if (issue === undefined) return []
  const found = { expected: 'primitive', primitiveType, issue } as const
  return [{ kind: 'perParameter', code: 'valueTypeMismatch', parameterName, mismatch: found }]
}

/** A person may write only the name of an action; a request is an object or its JSON text. */
function actionFindings(value: StaticValue, place: Place): Findings {
  // In the built data a bare name falls through to the next line and is reported as `actionValue`.
  if (typeof value === 'string' && place.mode === 'authored') return []
  if (!isStaticObject(value)) return [mismatch('actionValue', value, place)]
  const { action, request } = value
  if (typeof action !== 'string') return [mismatch('actionName', action, place)]
  const isRequest = typeof request === 'string' || isStaticObject(request)
  // An empty action name needs no request, so `{ action: '' }` passes, while `{ action:
  // 'KvxLimit:CountUp' }` alone reports `actionRequest`. Request text is accepted as it is and not
  // parsed here.
  return isRequest || action === '' ? [] : [mismatch('actionRequest', request, place)]
}

/**
 * Yields the unknown keys first, then the findings of the known members in slot order. A value
 * that is no object gives one mismatch and nothing more.
 */
function* memberFindings(value: StaticValue, slots: readonly CatalogSchemaSlot[], place: Place): Findings {
  if (!isStaticObject(value)) {
    yield mismatch('innerModel', value, place)
    return
  }
  yield* unknownKeyFindings(value, slots, place)
  for (const slot of slots) {
    // The own-property test keeps a slot named like an inherited member, such as `toString`, from
    // reading the prototype.
    const member = Object.hasOwn(value, slot.name) ? value[slot.name] : undefined
    // An absent member gives no finding, whatever its slot requires; null passes only where the
    // slot accepts it.
    if (member === undefined || (member === null && acceptsNull(slot))) continue
    const parameterName = BindingParameterPath.child(place.parameterName, slot.name)
    yield* findingsOf({ ...place, value: member, type: slot.type, parameterName })
  }
}

function* unknownKeyFindings(value: StaticObject, slots: readonly CatalogSchemaSlot[], place: Place): Findings {
  const known = new Set<string>(slots.map(({ name }) => name))
  const { parameterName: parent } = place
  for (const key of Object.keys(value)) {
    if (known.has(key)) continue
    const name = KvxPropertyName.create(key)
    // A key that is no valid property name cannot become a step of a path. The finding stands at
    // the parent and carries the key: `a b` in `repeatSetting` is reported at `repeatSetting`.
    if (name.kind === 'failure') {
      yield { kind: 'perParameter', code: 'invalidPropertyKey', parameterName: parent, key }
    } else {
      // A valid but unlisted name gets a path of its own, one step below the parent, such as
      // `repeatSetting.hour`.
      const parameterName = BindingParameterPath.child(parent, name.value)
      const issue = { kind: 'propertyNotFound', stepName: key, parentPath: parent } as const
      yield { kind: 'perParameter', code: 'unknownProperty', parameterName, issue }
    }
  }
}

/**
 * Applies the given check to each element under an indexed path, so `['a', null]` for a list of
 * texts reports only `[1]`. An empty list gives no findings.
 */
function* elementFindings(
  value: StaticValue,
  place: Place,
  findingsOfElement: (element: Place & { readonly value: StaticValue }) => Findings,
): Findings {
  if (!isStaticList(value)) {
    yield mismatch('array', value, place)
    return
  }
  const { parameterName: list } = place
  for (const [index, item] of value.entries()) {
    // A path cannot name the elements of a list inside a list, so their findings stand at the list.
    const parameterName = BindingParameterPath.canIndex(list, index) ? BindingParameterPath.element(list, index) : list
    yield* findingsOfElement({ ...place, value: item, parameterName })
  }
}
