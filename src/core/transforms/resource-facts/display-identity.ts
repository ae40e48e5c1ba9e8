import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { ModelKey } from '#core/catalog/models/model-key-chain.ts'
import { isTransactionActionModelRef } from '#core/catalog/models/transaction-models.ts'
import { CatalogTypeParser } from '#core/catalog/schema/catalog-type.ts'
import type { CatalogEnumValues } from '#core/catalog/values/catalog-value.ts'
import { ActionProgram } from '#core/model/bindings/action-program.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { SelectedTransformTarget } from '#core/model/bindings/transform-invocation.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import type { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { KvxActionName, type KvxModelName, type KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { PrimitiveType } from '#core/values/types/primitive-type.ts'

/** What tells a resource from others in lists, trees and labels. */
type ResourceDisplayIdentity =
  /** All keys are fixed, or at least one comes from a property of the row. */
  | { readonly labelSource: 'staticKeys' | 'boundKeys'; readonly keys: readonly DisplayedKey[] }
  | ActionDisplayIdentity
  | { readonly labelSource: 'enumQualifier'; readonly modelName: KvxModelName; readonly qualifier: EnumQualifier }
  | { readonly labelSource: 'modelName'; readonly modelName: KvxModelName }

export type EnumQualifier = { readonly fieldName: KvxPropertyName; readonly value: string }

export type ActionDisplayIdentity = {
  readonly labelSource: 'action'
  readonly selection:
    | { readonly kind: 'concrete'; readonly value: KvxActionName }
    | ({ readonly kind: 'transform' } & Omit<SelectedTransformTarget, 'kind'>)
}

type StaticKey = { readonly kind: 'static'; readonly value: string | number | boolean }

/** In the order of the model's own keys; those of its parents are told by the parent resource. */
export type DisplayedKey = { readonly fieldName: KvxPropertyName } & (
  | StaticKey
  /** The suffix is a fixed text that follows the value of the property. */
  | { readonly kind: 'property'; readonly source: BindingSource; readonly suffix?: string }
)

type DisplayedResource = {
  readonly catalog: Catalog
  readonly location: KvxResourceLocation
  readonly bindings: ValueBindingCollection
  readonly program?: ActionProgram | undefined
}

export function resolveResourceDisplayIdentity({
  catalog,
  location,
  bindings,
  program,
}: DisplayedResource): ResourceDisplayIdentity {
  const { service, modelName } = location
  const model = catalog.getModelFor(location)
  if (model === undefined) return { labelSource: 'modelName', modelName }
  const keys = displayedKeys(model, bindings)
  if (keys !== undefined) {
    const isBound = keys.some(({ kind }) => kind === 'property')
    return { labelSource: isBound ? 'boundKeys' : 'staticKeys', keys }
  }
  const action = isTransactionActionModelRef(service, modelName) ? actionIdentity(program) : undefined
  if (action !== undefined) return action
  const qualifier = enumQualifier(model, bindings)
  return qualifier === undefined
    ? { labelSource: 'modelName', modelName }
    : { labelSource: 'enumQualifier', modelName, qualifier }
}

/** Nothing unless the model has keys and each of them gets a value. */
function displayedKeys(model: ModelCatalog, bindings: ValueBindingCollection): readonly DisplayedKey[] | undefined {
  const keys = model.keys.flatMap((key) => {
    const shown = displayedKey(key, model, bindings.getPreferredByParameterName(key.fieldName))
    return shown === undefined ? [] : [shown]
  })
  return keys.length > 0 && keys.length === model.keys.length ? keys : undefined
}

function displayedKey(key: ModelKey, model: ModelCatalog, binding: ValueBinding | undefined): DisplayedKey | undefined {
  const { fieldName } = key
  switch (binding?.kind) {
    case 'static': {
      const selected = selectStaticKey(binding.value, { key, enumValues: model.getProperty(fieldName)?.values })
      return selected && { fieldName, ...selected }
    }
    case 'domainProperty':
      return { fieldName, kind: 'property', source: binding.source }
    case 'domainPropertyKey':
      return { fieldName, kind: 'property', source: binding.source, suffix: binding.suffix }
    default:
      return undefined
  }
}

/** A fixed value that can stand for the key in a label. */
function selectStaticKey(
  value: StaticValue,
  { key, enumValues }: { readonly key: ModelKey; readonly enumValues?: CatalogEnumValues | undefined },
): StaticKey | undefined {
  if (value === '' || (typeof value !== 'string' && typeof value !== 'number' && typeof value !== 'boolean')) {
    return undefined
  }
  const isFit =
    enumValues === undefined
      ? PrimitiveType.validateValue(value, CatalogTypeParser.scalarPrimitive(key.parsedType) ?? 'string') === undefined
      : typeof value === 'string' && enumValues.has(value)
  return isFit ? { kind: 'static', value } : undefined
}

/** Nothing while neither an action nor a transform is chosen. Of several calls the first one gives the name. */
function actionIdentity(program: ActionProgram | undefined): ActionDisplayIdentity | undefined {
  if (program?.kind === 'concrete') {
    const name = KvxActionName.verify(program.actionName)
    return name.kind === 'success'
      ? { labelSource: 'action', selection: { kind: 'concrete', value: name.value } }
      : undefined
  }
  const [call] = program === undefined ? [] : ActionProgram.transformInvocations(program)
  if (call?.target.kind !== 'selected') return undefined
  const { transformPackageId, transformId } = call.target
  return { labelSource: 'action', selection: { kind: 'transform', transformPackageId, transformId } }
}

/** The first enumeration that is set decides; where a model offers the empty value, that says nothing. */
function enumQualifier(model: ModelCatalog, bindings: ValueBindingCollection): EnumQualifier | undefined {
  for (const [fieldName, { values }] of model.properties) {
    const binding = bindings.getPreferredByParameterName(fieldName)
    if (values === undefined || binding?.kind !== 'static') continue
    const { value } = binding
    if (typeof value === 'string' && values.has(value)) return value === '' ? undefined : { fieldName, value }
  }
  return undefined
}
