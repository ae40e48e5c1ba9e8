import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { isTransactionActionModelRef } from '#core/catalog/models/transaction-models.ts'
import { CatalogRowEvaluation } from '#core/catalog/schema/row-evaluation.ts'
import { isBlankWord } from '#core/catalog/values/blank-words.ts'
import { type CatalogEnumValues, CatalogTypedField } from '#core/catalog/values/catalog-value.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { propertyNamesOf } from '#core/values/conditions/condition-evaluation.ts'
import { isStaticList, isStaticObject, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { ValuePath } from '#core/values/paths/property-path.ts'
import type { DeclaredAction } from './declared-action-values.ts'

/** A word for a field that takes only some. The backend may have learnt it since, or it is misspelt. */
export type UnlistedWord = {
  readonly path: ValuePath
  readonly word: string
  /** Fields beside it that have a value, and do not apply as long as it is this word. */
  readonly hiddenFields: readonly KvxPropertyName[]
}

type TypedFields = ReadonlyMap<string, CatalogTypedField>

type Choices = {
  readonly ofFields: readonly (readonly [name: string, words: CatalogEnumValues])[]
  /** Fields of objects, which may take such words too. */
  readonly objects: readonly (readonly [name: string, model: ModelCatalog])[]
}

const choicesOfFields = new WeakMap<TypedFields, Choices>()

const choicesOf = (fields: TypedFields, catalog: Catalog): Choices =>
  cachedCompute(choicesOfFields, fields, () => {
    const entries = Array.from(fields)
    return {
      ofFields: entries.flatMap(([name, field]) =>
        CatalogTypedField.declaresEnumValues(field) ? [[name, field.values] as const] : [],
      ),
      objects: entries.flatMap(([name, { parsedType }]) => {
        const { terminal } = parsedType
        // Requests of actions are judged by what these take.
        if (terminal.kind !== 'model' || isTransactionActionModelRef(terminal.service, terminal.model)) return []
        const inner = catalog.getModel(terminal.service, terminal.model)
        return inner === undefined ? [] : [[name, inner] as const]
      }),
    }
  })

/** An object with the fields that it may have; a request is no row of a model. */
type Holder = {
  readonly object: StaticObject
  readonly fields: TypedFields
  readonly model?: ModelCatalog
  readonly path: ValuePath
}

const NO_WORDS: readonly UnlistedWord[] = []

export const unlistedWordsIn = (row: StaticObject, model: ModelCatalog, catalog: Catalog): readonly UnlistedWord[] =>
  wordsIn({ object: row, fields: model.properties, model, path: [] }, catalog)

/** The same for the request of an action. The backend gets all of its fields, whatever the word is. */
export function unlistedWordsOfRequest(
  { actionName, request, runtimePaths }: DeclaredAction,
  catalog: Catalog,
): readonly UnlistedWord[] {
  const action = actionName ? catalog.getTransactionAction(actionName) : undefined
  if (action === undefined || request === undefined || !isStaticObject(request)) return NO_WORDS
  const found = wordsIn({ object: request, fields: action.parameters, path: [] }, catalog)
  return found.flatMap((word) =>
    ValuePath.isWithinAny(word.path, runtimePaths) ? [] : [{ ...word, hiddenFields: [] }],
  )
}

function wordsIn({ object, fields, model, path: place }: Holder, catalog: Catalog): readonly UnlistedWord[] {
  const { ofFields, objects } = choicesOf(fields, catalog)
  if (ofFields.length === 0 && objects.length === 0) return NO_WORDS
  const found = ofFields.flatMap(([name, words]) =>
    textsIn(object[name])
      .filter((word) => !isBlankWord(word) && !words.has(word))
      .map((word) => ({
        path: [...place, name],
        word,
        hiddenFields: model ? fieldsHiddenBy(name, object, model) : [],
      })),
  )
  const inside = objects.flatMap(([name, inner]) =>
    objectsIn(object[name], [...place, name]).flatMap((held) =>
      wordsIn({ ...held, fields: inner.properties, model: inner }, catalog),
    ),
  )
  return inside.length === 0 ? found : [...found, ...inside]
}

function fieldsHiddenBy(name: string, row: StaticObject, model: ModelCatalog): readonly KvxPropertyName[] {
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
