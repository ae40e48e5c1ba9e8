import type { Catalog } from '#core/catalog/catalog.ts'
import { isTransactionActionModelRef } from '#core/catalog/models/transaction-models.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { jsonValueTypeName } from '#core/values/json/json-kind.ts'
import { isStaticList, isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { type KvxPropertyName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { ValuePath } from '#core/values/paths/property-path.ts'
import type { ActionValueIssue } from './request-issues.ts'

/** One of the actions that a value holds. Whether the catalog knows a valid one is judged elsewhere. */
export type ActionValueMember = { readonly value: StaticValue } & (
  | { readonly kind: 'runtime' }
  | { readonly kind: 'valid'; readonly actionName: UnverifiedKvxActionName }
  | { readonly kind: 'invalid'; readonly issue: ActionValueIssue }
)

/** A binding may give only the name of an action; the model of a built row holds an object with name and request. */
type ActionValueRepresentation = 'binding' | 'model'

export type ActionValue = {
  readonly value: StaticValue | undefined
  readonly path?: ValuePath
  readonly runtimePaths?: readonly ValuePath[]
  readonly representation: ActionValueRepresentation
  /** Whether the field takes several actions. */
  readonly list?: boolean
}

type Place = Required<Pick<ActionValue, 'path' | 'runtimePaths' | 'representation'>>

export function assessActionValue({
  value,
  path = [],
  runtimePaths = [],
  representation,
  list = false,
}: ActionValue): readonly ActionValueMember[] {
  const place = { path, runtimePaths, representation }
  if (value === undefined) return []
  if (ValuePath.isWithinAny(path, runtimePaths)) return [{ kind: 'runtime', value }]
  const isBinding = representation === 'binding'
  if (value === null || (isBinding && value === '')) return []
  if (isStaticList(value) && (isBinding || list)) {
    return value.map((item, index) => memberOf(item, { ...place, path: [...path, index] }))
  }
  return [list && !isBinding ? unsupported(value, 'array', path) : memberOf(value, place)]
}

function memberOf(value: StaticValue, { path, runtimePaths, representation }: Place): ActionValueMember {
  const namePath = [...path, 'action']
  if (ValuePath.isWithinAny(path, runtimePaths)) return { kind: 'runtime', value }
  if (representation === 'binding' && typeof value === 'string') return named(value, value, path)
  if (!isStaticObject(value)) return unsupported(value, representation === 'binding' ? 'action' : 'object', path)
  if (ValuePath.isWithinAny(namePath, runtimePaths)) return { kind: 'runtime', value }
  const { action } = value
  if (typeof action === 'string') return named(value, action, namePath)
  return {
    kind: 'invalid',
    value,
    issue: { kind: 'invalidName', actualType: jsonValueTypeName(action), path: namePath },
  }
}

const named = (value: StaticValue, name: string, path: ValuePath): ActionValueMember =>
  name === ''
    ? { kind: 'invalid', value, issue: { kind: 'emptyName', path } }
    : { kind: 'valid', value, actionName: UnverifiedKvxActionName(name) }

const unsupported = (
  value: StaticValue,
  expected: 'array' | 'action' | 'object',
  path: ValuePath,
): ActionValueMember => ({
  kind: 'invalid',
  value,
  issue: { kind: 'unsupportedValue', expected, actualType: jsonValueTypeName(value), path },
})

export type ActionProgramTargetShape =
  | { readonly kind: 'single' | 'list' }
  | { readonly kind: 'unknown'; readonly reason: 'modelMissing' | 'propertyMissing' | 'propertyNotAction' }

/** Whether a program fills one action or a list of them. Without a property the resource itself is the action. */
export function resolveActionProgramTargetShape(
  { location }: Pick<MasterDataResource, 'location'>,
  catalog: Catalog,
  propertyName?: KvxPropertyName,
): ActionProgramTargetShape {
  const model = catalog.getModelFor(location)
  if (model === undefined) return { kind: 'unknown', reason: 'modelMissing' }
  if (propertyName === undefined) {
    return isTransactionActionModelRef(model.serviceName, model.name) ? { kind: 'single' } : NOT_ACTION
  }
  const type = model.getProperty(propertyName)?.parsedType
  if (type === undefined) return { kind: 'unknown', reason: 'propertyMissing' }
  const { terminal, depth } = type
  if (terminal.kind !== 'model' || !isTransactionActionModelRef(terminal.service, terminal.model)) return NOT_ACTION
  return { kind: depth > 0 ? 'list' : 'single' }
}

const NOT_ACTION: ActionProgramTargetShape = { kind: 'unknown', reason: 'propertyNotAction' }
