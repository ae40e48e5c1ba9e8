import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { isTransactionActionModelRef } from '#core/catalog/models/transaction-models.ts'
import { mapIfChanged } from '#core/values/collections/collection.ts'
import { cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'
import { isStaticList, isStaticObject, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { ValuePath } from '#core/values/paths/property-path.ts'
import { CatalogTypedField } from './catalog-value.ts'

type TypedFields = ReadonlyMap<string, CatalogTypedField>

type ReadValue = {
  readonly catalog: Catalog
  /** Places inside the value that the game fills in while it runs. */
  readonly runtimePaths?: readonly ValuePath[] | undefined
}

/** Whether a field that takes only certain words has none. A text field may have such a text and mean it. */
export const isBlankWord = (value: unknown): boolean => typeof value === 'string' && value.trim() === ''

/** The value of a field as if nobody had entered its blank words; nothing when nothing else was there. */
export function withoutBlankWords(
  value: StaticValue,
  field: CatalogTypedField,
  { catalog, runtimePaths = [] }: ReadValue,
): StaticValue | undefined {
  if (value === null || runtimePaths.some(({ length }) => length === 0)) return value
  if (CatalogTypedField.declaresEnumValues(field)) return withoutBlanks(value, runtimePaths)
  const model = modelOf(field, catalog)
  return model !== undefined && takesWords(model, catalog)
    ? withoutBlankMembersIn(value, model.properties, { catalog, runtimePaths })
    : value
}

/** The same for the fields of a row or a request. */
export function withoutBlankMembers(
  object: StaticObject,
  fields: TypedFields,
  { catalog, runtimePaths = [] }: ReadValue,
): StaticObject {
  const members = Object.entries(object)
  const kept = members.flatMap(([name, member]): [string, StaticValue][] => {
    const field = fields.get(name)
    const inside = { catalog, runtimePaths: ValuePath.relativeTo([name], runtimePaths) }
    const cleaned = field === undefined ? member : withoutBlankWords(member, field, inside)
    return cleaned === undefined ? [] : [[name, cleaned]]
  })
  const isSame = kept.length === members.length && kept.every(([, member], index) => member === members[index]?.[1])
  return isSame ? object : Object.fromEntries(kept)
}

/** The words after a blank one move up. Where the game fills in elements, all keep their places. */
function withoutBlanks(value: StaticValue, runtimePaths: readonly ValuePath[]): StaticValue | undefined {
  if (!isStaticList(value)) return isBlankWord(value) ? undefined : value
  return runtimePaths.length === 0 && value.some(isBlankWord) ? value.filter((word) => !isBlankWord(word)) : value
}

function withoutBlankMembersIn(value: StaticValue, fields: TypedFields, read: Required<ReadValue>): StaticValue {
  if (isStaticObject(value)) return withoutBlankMembers(value, fields, read)
  if (!isStaticList(value)) return value
  const { catalog, runtimePaths = [] } = read
  return mapIfChanged(value, (item, index) =>
    withoutBlankMembersIn(item, fields, { catalog, runtimePaths: ValuePath.relativeTo([index], runtimePaths) }),
  )
}

/** The model of what a field holds. Actions are judged by what they take. */
function modelOf({ parsedType: { terminal } }: CatalogTypedField, catalog: Catalog): ModelCatalog | undefined {
  if (terminal.kind !== 'model' || isTransactionActionModelRef(terminal.service, terminal.model)) return undefined
  return catalog.getModel(terminal.service, terminal.model)
}

const modelsWithWords = new WeakMap<Catalog, WeakMap<ModelCatalog, boolean>>()

/** Whether a field of the model, or one inside it, takes only certain words. */
export const takesWords = (model: ModelCatalog, catalog: Catalog): boolean =>
  cachedComputeWeakPair(modelsWithWords, catalog, model, () => {
    // Models may hold each other.
    const reached = new Set([model])
    for (const { properties } of reached) {
      for (const property of properties.values()) {
        if (CatalogTypedField.declaresEnumValues(property)) return true
        const inner = modelOf(property, catalog)
        if (inner !== undefined) reached.add(inner)
      }
    }
    return false
  })
