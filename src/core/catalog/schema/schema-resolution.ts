/*
 * Turns the fields of a catalog model into schema slots, or reports a model that a field names but
 * the catalog lacks. `resolveModelProperties` handles a whole model: it caches the result, leaves
 * out lists that master data does not take from bindings, and resolves the type of each remaining
 * field. `resolveType` handles one field, finding the innermost type first and then wrapping it in
 * arrays. Both descend into nested models through `resolveInnerModelProperties`, and the chain of
 * models handed down keeps that descent finite. The mode shapes only the outermost fields, because
 * nested models are resolved without one.
 */
import type { CatalogReading } from '#core/catalog/catalog-reading.ts'
import type { CatalogDefaultValue, ModelCatalog, ModelProperty } from '#core/catalog/models/model-catalog.ts'
import {
  actionTypeKindOfTransactionModel,
  isTransactionActionModelRef,
} from '#core/catalog/models/transaction-models.ts'
import { CatalogTypedField } from '#core/catalog/values/catalog-value.ts'
import { cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'
import type { Requirement } from '#core/values/conditions/requirement.ts'
import type { KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import type { ZuqFormat } from '#core/values/names/zuq-format.ts'
import { Result } from '#core/values/result.ts'
import type { ModelTerminal } from './catalog-type.ts'
import { CatalogSchemaError, type CatalogSchemaSlot, CatalogSchemaType } from './schema-type.ts'

/** What kind of resource the schema is for. */
export type SchemaMode = 'masterData' | 'userData'

/** The models whose properties are being resolved, outermost first. */
type SchemaResolutionContext = readonly ModelCatalog[]

export type ResolvableField = CatalogTypedField & { readonly zuqFormat?: ZuqFormat }

/**
 * A failure is cached like a success, so a model with a missing reference is not resolved again
 * either.
 */
type Slots = Result<readonly CatalogSchemaSlot[], CatalogSchemaError>

type Place = {
  readonly catalog: CatalogReading
  readonly context?: SchemaResolutionContext
  readonly mode?: SchemaMode
}

/**
 * One cache for each mode, as the same model gives different slots in each; `none` stands for a
 * call without a mode. The keys are held weakly, so the cache alone does not keep a catalog or
 * model alive.
 */
const slotsByMode: Readonly<Record<SchemaMode | 'none', WeakMap<CatalogReading, WeakMap<ModelCatalog, Slots>>>> = {
  masterData: new WeakMap(),
  userData: new WeakMap(),
  none: new WeakMap(),
}

/** The fields that a resource of the model has. Resolved once for each catalog, model and mode. */
export function resolveModelProperties(input: Place & { readonly model: ModelCatalog }): Slots {
  const { catalog, model, context = [], mode } = input
  // Within a chain of models the result depends on that chain, because a model already in it ends
  // without properties. Caching such a shortened schema would hand it to callers that start from
  // the model itself.
  if (context.length > 0) return computeModelProperties({ catalog, model, context, mode })
  return cachedComputeWeakPair(slotsByMode[mode ?? 'none'], catalog, model, () =>
    computeModelProperties({ catalog, model, context, mode }),
  )
}

function computeModelProperties({
  catalog,
  model,
  context,
  mode,
}: Place & { readonly model: ModelCatalog; readonly context: SchemaResolutionContext }): Slots {
  // The model joins the chain before its fields are resolved, so that a field which leads back to
  // it finds it there.
  const place = { catalog, context: [...context, model], mode }
  const included = model
    .getPropertyEntries()
    .filter(([, property]) => !rootFieldExclusion({ catalog, model, property, mode }))
  return Result.traverse(included, ([name, property]) => {
    // Lists of models get a type of their own in user data only. Lists of actions yield nothing
    // here and go through `resolveType`, which makes them arrays of actions.
    const terminal = mode === 'userData' ? modelArrayElement(property) : undefined
    const type = terminal
      ? resolveModelArrayType({ ...place, terminal })
      : resolveType({ ...place, field: property, serviceName: model.serviceName })
    return Result.map(type, (resolved) => buildSchemaProperty(name, resolved, property))
  })
}

/** Why a field of a model's own is no field of its resources. */
export type RootFieldExclusion = 'actionList' | 'childResources'

/** Elements of master data get their lists of models from the resources below them, never from bindings. */
export function rootFieldExclusion({
  catalog,
  model,
  property: { parsedType },
  mode,
}: {
  readonly catalog: CatalogReading
  readonly model: ModelCatalog
  readonly property: ModelProperty
  readonly mode?: SchemaMode
}): RootFieldExclusion | undefined {
  // Only a list whose elements are models can be left out: a single model or a list of numbers
  // remains a field in every mode.
  if (mode !== 'masterData' || parsedType.depth === 0 || parsedType.terminal.kind !== 'model') return undefined
  // Neither user data nor a namespace is an element.
  if (model.dataKind === 'userData' || catalog.getService(model.serviceName)?.isRootModel(model.name)) return undefined
  // Both answers exclude the field; they differ so that a caller can tell why.
  const { service, model: element } = parsedType.terminal
  return isTransactionActionModelRef(service, element) ? 'actionList' : 'childResources'
}

/**
 * The element model of a list, or nothing for a field that is no list of models or is a list of
 * actions.
 */
function modelArrayElement({ parsedType: { depth, terminal } }: ModelProperty): ModelTerminal | undefined {
  if (depth === 0 || terminal.kind !== 'model') return undefined
  return isTransactionActionModelRef(terminal.service, terminal.model) ? undefined : terminal
}

function resolveModelArrayType({
  terminal,
  ...place
}: Place & { readonly terminal: ModelTerminal }): Result<CatalogSchemaType, CatalogSchemaError> {
  const { service, model } = terminal
  const element = place.catalog.getModel(service, model)
  if (element === undefined) return Result.failure(CatalogSchemaError.missingModel('modelArrayElement', terminal))
  // The elements are resolved as inner models, so `place.mode` has no effect on their properties.
  return Result.map(resolveInnerModelProperties(element, place), (elementProperties) => ({
    kind: 'modelArray',
    elementService: service,
    elementModel: model,
    elementProperties,
  }))
}

/** `serviceName` is the service of the model or action that holds the field. */
export function resolveType({
  field,
  serviceName,
  ...place
}: Place & { readonly field: ResolvableField; readonly serviceName: KvxServiceName }): Result<
  CatalogSchemaType,
  CatalogSchemaError
> {
  return Result.map(resolveElementType(field, serviceName, place), (element) => {
    let type = element
    // Wraps from the inside out: depth 0 leaves the element as it is, and depth 2 over `int32`
    // gives an array of arrays of `int32`.
    for (let level = 0; level < field.parsedType.depth; level += 1) type = { kind: 'array', elementType: type }
    return type
  })
}

function resolveElementType(
  field: ResolvableField,
  serviceName: KvxServiceName,
  place: Place,
): Result<CatalogSchemaType, CatalogSchemaError> {
  // Enumerated values take precedence over the declared type, which is then not looked at, so a
  // reference in it cannot fail.
  if (CatalogTypedField.declaresEnumValues(field)) {
    return Result.success({ kind: 'enum', values: Array.from(field.values, ([value, label]) => ({ value, label })) })
  }
  const { terminal } = field.parsedType
  switch (terminal.kind) {
    case 'primitive':
      return Result.success(CatalogSchemaType.primitive(terminal.primitiveType))
    case 'keyRef': {
      const { targetModel } = terminal
      // A key reference names only a model, so it is sought in the service of the field's holder.
      // For nested fields that is the service of the nested model, not of the outermost one.
      const target = place.catalog.getModel(serviceName, targetModel)
      if (target === undefined) {
        const missing = { service: serviceName, model: targetModel }
        return Result.failure(CatalogSchemaError.missingModel('keyRefTarget', missing))
      }
      return Result.success({ kind: 'keyRef', targetModel, targetKeyType: target.keyChain.getReferenceValueType() })
    }
    case 'zuqRef':
      return Result.success({ ...terminal, zuqFormat: field.zuqFormat })
    case 'model':
      return resolveModelTerminal(terminal, place)
  }
}

function resolveModelTerminal(terminal: ModelTerminal, place: Place): Result<CatalogSchemaType, CatalogSchemaError> {
  const { service, model: modelName } = terminal
  // Decided before the catalog is asked, so in user data an action resolves even where the catalog
  // has no such model. In the other modes it is an inner model like any other.
  const actionKind = place.mode === 'userData' ? actionTypeKindOfTransactionModel(service, modelName) : undefined
  if (actionKind !== undefined) return Result.success(CatalogSchemaType.action(actionKind))
  const model = place.catalog.getModel(service, modelName)
  if (model === undefined) return Result.failure(CatalogSchemaError.missingModel('innerModel', terminal))
  return Result.map(resolveInnerModelProperties(model, place), (properties) => ({
    kind: 'innerModel',
    service,
    modelName,
    properties,
    isChildResource: model.dataKind === 'masterData',
  }))
}

/** A model that holds itself, directly or through others, has no properties where it comes again. */
function resolveInnerModelProperties(model: ModelCatalog, { catalog, context = [] }: Place): Slots {
  // For a `Node` whose `next` is a `Node`, the schema of the outer one lists `next` with an empty
  // list of properties. Without this check the two functions would call each other forever.
  if (context.includes(model)) return Result.success([])
  // The mode is left out on purpose of the nested level: below this point lists of models are
  // plain arrays, actions are inner models, and no field is excluded.
  const place = { catalog, context: [...context, model] }
  return Result.traverse(model.getPropertyEntries(), ([name, property]) =>
    Result.map(resolveType({ ...place, field: property, serviceName: model.serviceName }), (type) =>
      buildSchemaProperty(name, type, property),
    ),
  )
}

/** The slot of a model's property or an action's parameter. */
export function buildSchemaProperty(
  name: KvxPropertyName,
  type: CatalogSchemaType,
  field: {
    readonly requirement: Requirement
    readonly defaultValue?: CatalogDefaultValue
    readonly isCurrentUser?: boolean
  },
): CatalogSchemaSlot {
  // A field that does not say whether it holds the current user counts as one that does not, so
  // the slot always has a definite answer.
  const { requirement, defaultValue, isCurrentUser = false } = field
  return { name, type, requirement, defaultValue, isCurrentUser }
}
