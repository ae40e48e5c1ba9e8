import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { isTransactionActionModelRef } from '#core/catalog/models/transaction-models.ts'
import { CatalogRowEvaluation } from '#core/catalog/schema/row-evaluation.ts'
import { type CatalogEnumValues, CatalogTypedField } from '#core/catalog/values/catalog-value.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { propertyNamesOf } from '#core/values/conditions/condition-evaluation.ts'
import { isStaticList, isStaticObject, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import type { ValuePath } from '#core/values/paths/property-path.ts'

/** A word for a field that takes only some. The backend may have learnt it since, or it is misspelt. */
type UnlistedWord = {
  readonly path: ValuePath
  readonly word: string
  /** Fields beside it that have a value, and do not apply as long as it is this word. */
  readonly hiddenFields: readonly KvxPropertyName[]
}

type Choices = {
  readonly ofFields: readonly (readonly [name: KvxPropertyName, words: CatalogEnumValues])[]
  /** Fields of objects, which may take such words too. */
  readonly objects: readonly (readonly [name: KvxPropertyName, model: ModelCatalog])[]
}

const choicesOfModel = new WeakMap<ModelCatalog, Choices>()

const choicesOf = (model: ModelCatalog, catalog: Catalog): Choices =>
  cachedCompute(choicesOfModel, model, () => {
    const fields = model.getPropertyEntries()
    return {
      ofFields: fields.flatMap(([name, field]) =>
        CatalogTypedField.declaresEnumValues(field) ? [[name, field.values] as const] : [],
      ),
      objects: fields.flatMap(([name]) => {
        const ref = model.getModelRef(name)?.ref
        // Requests of actions are judged by what these take.
        if (ref === undefined || isTransactionActionModelRef(ref.targetService, ref.targetModel)) return []
        const inner = catalog.getModel(ref.targetService, ref.targetModel)
        return inner === undefined ? [] : [[name, inner] as const]
      }),
    }
  })

const NO_WORDS: readonly UnlistedWord[] = []

export function unlistedWordsIn(
  row: StaticObject,
  model: ModelCatalog,
  catalog: Catalog,
  place: ValuePath = [],
): readonly UnlistedWord[] {
  const { ofFields, objects } = choicesOf(model, catalog)
  if (ofFields.length === 0 && objects.length === 0) return NO_WORDS
  const found = ofFields.flatMap(([name, words]) =>
    textsIn(row[name])
      .filter((word) => word.trim() !== '' && !words.has(word))
      .map((word) => ({ path: [...place, name], word, hiddenFields: fieldsHiddenBy(name, row, model) })),
  )
  const inside = objects.flatMap(([name, inner]) =>
    objectsIn(row[name], [...place, name]).flatMap(({ object, path }) => unlistedWordsIn(object, inner, catalog, path)),
  )
  return inside.length === 0 ? found : [...found, ...inside]
}

function fieldsHiddenBy(name: KvxPropertyName, row: StaticObject, model: ModelCatalog): readonly KvxPropertyName[] {
  const evaluation = CatalogRowEvaluation.of(model, row)
  return model.getPropertyEntries().flatMap(([other, { requirement }]) => {
    const isDecided = requirement.kind === 'conditional' && propertyNamesOf(requirement.condition).includes(name)
    const hasValue = !CatalogRowEvaluation.isAbsentValue(row[other])
    return isDecided && hasValue && evaluation.fieldVisibility(other) === 'hidden' ? [other] : []
  })
}

const textsIn = (value: StaticValue | undefined): readonly string[] => {
  if (typeof value === 'string') return [value]
  return value !== undefined && isStaticList(value) ? value.flatMap(textsIn) : []
}

type HeldObject = { readonly object: StaticObject; readonly path: ValuePath }

function objectsIn(value: StaticValue | undefined, path: ValuePath): readonly HeldObject[] {
  if (value === undefined) return []
  if (isStaticList(value)) return value.flatMap((item, index) => objectsIn(item, [...path, index]))
  return isStaticObject(value) ? [{ object: value, path }] : []
}
