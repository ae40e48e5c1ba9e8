import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { CatalogRowEvaluation } from '#core/catalog/schema/row-evaluation.ts'
import { takesWords, withoutBlankWords } from '#core/catalog/values/blank-words.ts'
import type { CatalogTypedField } from '#core/catalog/values/catalog-value.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { StaticObject } from '#core/values/json/static-value.ts'
import { createMutableStructuredValue, setNestedValue, setOwnValue } from '#core/values/json/structured-value.ts'
import type { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath, PropertyPath, type ValuePath } from '#core/values/paths/property-path.ts'
import { type FieldValue, splitModelBindings } from './split-model-bindings.ts'

type RowFieldValue = FieldValue & { readonly runtimePaths?: readonly ValuePath[] }

type CatalogConditions = {
  readonly catalog: Catalog
  /** Told of a model that the catalog lacks, so that nobody knows the conditions of its fields. */
  readonly reportUnresolvedModel?: (service: KvxServiceName, model: KvxModelName) => void
}

/**
 * The bindings as if nobody had entered blank words where a field takes only some. To be asked before the fields that
 * apply: what hangs on such a word would else differ between rows that look the same.
 */
export function withoutBlankWordsIn<Binding extends RowFieldValue>(
  bindings: readonly Binding[],
  model: ModelCatalog,
  catalog: Catalog,
): readonly Binding[] {
  if (!takesWords(model, catalog)) return bindings
  const cleaned = bindings.flatMap((binding) => {
    const field = fieldAt(binding.parameterName, model, catalog)
    if (field === undefined) return [binding]
    const value = withoutBlankWords(binding.value, field, { catalog, runtimePaths: binding.runtimePaths })
    if (value === undefined) return []
    return [value === binding.value ? binding : { ...binding, value }]
  })
  const isSame = cleaned.length === bindings.length && cleaned.every((binding, index) => binding === bindings[index])
  return isSame ? bindings : cleaned
}

/** The field of the model, or the one inside it, that a binding fills. */
function fieldAt(name: BindingParameterPath, model: ModelCatalog, catalog: Catalog): CatalogTypedField | undefined {
  if (BindingParameterPath.isTopLevel(name)) return model.getProperty(name)
  let holder: ModelCatalog | undefined = model
  let field: CatalogTypedField | undefined
  for (const step of PropertyPath.fromBindingParameterPath(name).segments) {
    field = holder?.getProperty(step.name)
    const found = holder?.getModelRef(step.name)
    holder = found && catalog.getModel(found.ref.targetService, found.ref.targetModel)
  }
  return field
}

/** The bindings whose fields apply to the row, judged by the values of the bindings themselves. */
export function filterInstanceBindingsByCondition<Binding extends RowFieldValue>(
  bindings: readonly Binding[],
  model: ModelCatalog,
  conditions: CatalogConditions,
): readonly Binding[] {
  if (areUnconditional(bindings, model)) return bindings
  const isFlat = bindings.every(fillsWholeField)
  const evaluation = CatalogRowEvaluation.of(model, rowValueOf(bindings), fieldsOfRuntimeValues(bindings))
  const isHidden = ({ parameterName }: Binding) => evaluation.fieldVisibility(parameterName) === 'hidden'
  if (isFlat) return bindings.some(isHidden) ? bindings.filter((binding) => !isHidden(binding)) : bindings
  return withoutHidden(bindings, model, evaluation, conditions)
}

/** Whatever the row holds, all of them apply. */
export const areUnconditional = (bindings: readonly RowFieldValue[], model: ModelCatalog): boolean =>
  !cachedCompute(modelsWithConditions, model, hasConditions) && bindings.every(fillsWholeField)

const fillsWholeField = ({ parameterName }: RowFieldValue): boolean => BindingParameterPath.isTopLevel(parameterName)

function withoutHidden<Binding extends RowFieldValue>(
  bindings: readonly Binding[],
  model: ModelCatalog,
  evaluation: CatalogRowEvaluation,
  conditions: CatalogConditions,
): readonly Binding[] {
  const byField = Map.groupBy(bindings, ({ parameterName }) => BindingParameterPath.topLevelName(parameterName))
  const left = new Set<Binding>()
  for (const [fieldName, ofField] of byField) {
    if (evaluation.fieldVisibility(fieldName) === 'hidden') {
      for (const binding of ofField) left.add(binding)
    } else if (ofField.some(({ parameterName }) => parameterName.includes('.'))) {
      for (const binding of hiddenInside(fieldName, ofField, model, conditions)) left.add(binding)
    }
  }
  return left.size === 0 ? bindings : bindings.filter((binding) => !left.has(binding))
}

const modelsWithConditions = new WeakMap<ModelCatalog, boolean>()

const hasConditions = (model: ModelCatalog): boolean =>
  model.getPropertyEntries().some(([, { requirement }]) => requirement.kind === 'conditional')

/** Bindings of members that do not apply to the object of the field. */
function hiddenInside<Binding extends RowFieldValue>(
  fieldName: string,
  bindings: readonly Binding[],
  model: ModelCatalog,
  conditions: CatalogConditions,
): readonly Binding[] {
  const found = model.getModelRef(fieldName)
  if (found === undefined) return []
  const { targetService, targetModel } = found.ref
  const inner = conditions.catalog.getModel(targetService, targetModel)
  if (inner === undefined) {
    conditions.reportUnresolvedModel?.(targetService, targetModel)
    return []
  }
  return Array.from(splitModelBindings(bindings).nestedBindingsByIndex.values()).flatMap((members) => {
    const sent = new Set(filterInstanceBindingsByCondition(members, inner, conditions))
    return members.flatMap((member) => (sent.has(member) ? [] : [member.sourceBinding]))
  })
}

/** What the bindings write, the later ones over the earlier. */
export function rowValueOf(bindings: readonly FieldValue[]): StaticObject {
  const row = createMutableStructuredValue()
  for (const { parameterName, value } of bindings) {
    if (BindingParameterPath.isTopLevel(parameterName)) setOwnValue(row, parameterName, value)
    else setNestedValue(row, PropertyPath.fromBindingParameterPath(parameterName).segments, value)
  }
  return row
}

/** Fields whose whole value the client fills in, so that no condition can read it yet. */
function fieldsOfRuntimeValues(bindings: readonly RowFieldValue[]): ReadonlySet<string> | undefined {
  const filledIn = bindings.filter(({ runtimePaths }) => runtimePaths?.some(({ length }) => length === 0))
  return filledIn.length === 0
    ? undefined
    : new Set(filledIn.map(({ parameterName }) => BindingParameterPath.topLevelName(parameterName)))
}
