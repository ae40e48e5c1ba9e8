import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { CatalogSchemaSlot } from '#core/catalog/schema/schema-type.ts'
import { type JsonValueTypeName, jsonValueTypeName } from '#core/values/json/json-kind.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import type { LoaderDefaultValue } from './bind-surface.ts'
import type { LoaderCtorLiteralSlots, PartialDefault } from './loader-defaults.ts'

export type LoaderCtorLiteralProblem =
  /** Only some of the model's loaders would take the value. */
  | ({ readonly kind: 'partialDefault' } & PartialDefault)
  | { readonly kind: 'typeMismatch'; readonly expectedType: JsonValueTypeName; readonly actualType: JsonValueTypeName }

type LoaderCtorLiteralJudgement =
  | { readonly kind: 'valid'; readonly value: Exclude<LoaderDefaultValue, null> }
  /** No loader gives the parameter a default, so a fixed value for it is dropped. */
  | { readonly kind: 'undefaulted' }
  | { readonly kind: 'invalid'; readonly problem: LoaderCtorLiteralProblem }

/** Whether a fixed value can be passed to the constructors of a model's loaders. */
export function judgeLoaderCtorLiteral(
  { slots, partial }: LoaderCtorLiteralSlots,
  { parameterName, value }: { readonly parameterName: KvxActionParameterName; readonly value: StaticValue },
): LoaderCtorLiteralJudgement {
  const partialDefault = partial.get(parameterName)
  if (partialDefault !== undefined) return { kind: 'invalid', problem: { kind: 'partialDefault', ...partialDefault } }
  const defaultValue = slots.get(parameterName)
  if (defaultValue === undefined) return { kind: 'undefaulted' }
  // What the parameter takes is known only by its default; null tells nothing.
  const isScalar = typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean'
  if (isScalar && (defaultValue === null || typeof value === typeof defaultValue)) return { kind: 'valid', value }
  const [expectedType, actualType] = [jsonValueTypeName(defaultValue), jsonValueTypeName(value)]
  return { kind: 'invalid', problem: { kind: 'typeMismatch', expectedType, actualType } }
}

type FixedBinding<Binding> = Extract<Binding, { readonly kind: 'static' }>

export type LoaderCtorLiteralPartition<Binding> = {
  readonly slotSet: LoaderCtorLiteralSlots
  /** Fixed values for the constructors of the model's loaders. */
  readonly ctorLiteralBindings: readonly FixedBinding<Binding>[]
  /** Bindings of the model's own fields. */
  readonly schemaBindings: readonly Binding[]
}

/** A name that only some loaders know belongs to them where the model has no such field. */
export function partitionLoaderCtorLiteralBindings<
  Binding extends { readonly kind: string; readonly parameterName: string },
>({
  model,
  catalog,
  properties,
  bindings,
}: {
  readonly model: ModelCatalog
  readonly catalog: Catalog
  readonly properties: readonly CatalogSchemaSlot[]
  readonly bindings: Iterable<Binding>
}): LoaderCtorLiteralPartition<Binding> {
  const slotSet = catalog.bind.getLoaderCtorLiteralSlots(model)
  const fields = new Set<string>(properties.map(({ name }) => name))
  const isLiteral = (binding: Binding): binding is FixedBinding<Binding> => {
    const name = KvxActionParameterName.create(binding.parameterName)
    if (binding.kind !== 'static' || name.kind === 'failure') return false
    if (slotSet.slots.has(name.value)) return true
    const isLoaderOnly = slotSet.partial.has(name.value) || catalog.bind.isLoaderCtorKeyParameter(model, name.value)
    return isLoaderOnly && !fields.has(binding.parameterName)
  }
  const ctorLiteralBindings: FixedBinding<Binding>[] = []
  const schemaBindings: Binding[] = []
  for (const binding of bindings) {
    if (isLiteral(binding)) ctorLiteralBindings.push(binding)
    else schemaBindings.push(binding)
  }
  return { slotSet, ctorLiteralBindings, schemaBindings }
}
