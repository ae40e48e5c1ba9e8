/*
 * Finds the times in catalog values by following their types and turns them into numbers, leaving
 * everything else as it was. There are two walks over nested lists and models. The strict one
 * returns a Result with an issue when a time or a list has the wrong form, and skips places filled
 * in at run time. The lenient one takes a whole row, converts what it can and collects the places
 * that it could not. Both first ask whether a type can hold a time, and that answer is cached for
 * each pair of catalog and model.
 */
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import { CatalogTypeParser, type ParsedCatalogType } from '#core/catalog/schema/catalog-type.ts'
import { mapIfChanged, withMembers } from '#core/values/collections/collection.ts'
import { cachedComputeWeakPair } from '#core/values/collections/identity-cache.ts'
import { jsonValueTypeName } from '#core/values/json/json-kind.ts'
import { isStaticList, isStaticObject, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { ValuePath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import { parseTimestamp } from '#core/values/types/timestamp.ts'
import { CatalogTypedField } from './catalog-value.ts'
import type { CatalogValueIssue } from './catalog-value-issues.ts'

/** The backend takes times as milliseconds since 1970; people and projects write them as text. */
type LoweredTimestamps = { readonly value: StaticValue; readonly isConverted: boolean }

/** A value that is no time, or no list of the given depth, stays as it is. */
export function lowerTimestamps(value: StaticValue, arrayDepth: number): LoweredTimestamps {
  if (arrayDepth > 0) {
    if (!isStaticList(value)) return { value, isConverted: false }
    const items = value.map((item) => lowerTimestamps(item, arrayDepth - 1))
    // Items that convert are replaced even when others do not: [a valid time, 'late'] becomes
    // [number, 'late'] with isConverted false. An empty list counts as converted.
    return {
      value: mapIfChanged(value, (item, index) => items[index]?.value ?? item),
      isConverted: items.every(({ isConverted }) => isConverted),
    }
  }
  // A number is taken to be in milliseconds already and is not checked further.
  if (typeof value === 'number') return { value, isConverted: true }
  const instant = parseTimestamp(value)
  return instant.kind === 'success' ? { value: instant.value, isConverted: true } : { value, isConverted: false }
}

/** Whether a value of the type can hold a time, at any depth. */
const containsModelTimestamp = ({ terminal }: ParsedCatalogType, catalog: Catalog): boolean => {
  // This sees the type alone, not the choices that a field may declare, so callers leave out
  // enumerations beforehand.
  if (terminal.kind === 'primitive') return terminal.primitiveType === 'timestamp'
  const model = terminal.kind === 'model' ? catalog.getModel(terminal.service, terminal.model) : undefined
  return model !== undefined && modelHasTimestamp(model, catalog)
}

/**
 * The catalog is part of the key because it resolves the inner models on which the answer depends.
 */
const modelsWithTimestamp = new WeakMap<Catalog, WeakMap<ModelCatalog, boolean>>()

const modelHasTimestamp = (model: ModelCatalog, catalog: Catalog): boolean =>
  cachedComputeWeakPair(modelsWithTimestamp, catalog, model, () => {
    // Models may hold each other.
    const reached = new Set([model])
    // A Set also visits entries added during the loop, and each once. That reaches models at any
    // depth and still ends when models hold each other.
    for (const { properties } of reached) {
      for (const property of properties.values()) {
        const { terminal } = property.parsedType
        if (CatalogTypedField.declaresEnumValues(property)) continue
        if (terminal.kind === 'primitive' && terminal.primitiveType === 'timestamp') return true
        const inner = terminal.kind === 'model' ? catalog.getModel(terminal.service, terminal.model) : undefined
        if (inner !== undefined) reached.add(inner)
      }
    }
    return false
  })

/** The value with its times as numbers. What the game fills in while it runs is left alone. */
export function lowerModelTimestampValue({
  value,
  type,
  catalog,
  path = [],
  runtimePaths = [],
}: {
  readonly value: StaticValue
  readonly type: ParsedCatalogType
  readonly catalog: Catalog
  /** Place of the value, for the issue. */
  readonly path?: ValuePath
  /** Places inside the value. */
  readonly runtimePaths?: readonly ValuePath[]
}): Result<StaticValue, CatalogValueIssue> {
  // An empty path means the value itself is filled in. Going down shortens the paths: [0, 'next']
  // becomes ['next'] inside item 0 and [] at next.
  const isRuntimeValue = runtimePaths.some(({ length }) => length === 0)
  // Returning here also means that a field without times is never refused, whatever form its value
  // has.
  if (isRuntimeValue || value === null || !containsModelTimestamp(type, catalog)) return Result.success(value)
  const lowerMember = (member: StaticValue, key: string | number, memberType: ParsedCatalogType) =>
    lowerModelTimestampValue({
      value: member,
      type: memberType,
      catalog,
      path: [...path, key],
      runtimePaths: ValuePath.relativeTo([key], runtimePaths),
    })

  if (type.depth > 0) {
    if (!isStaticList(value)) {
      const actualType = jsonValueTypeName(value)
      return Result.failure({ kind: 'expectedArray', path, catalogType: type.typeString, actualType })
    }
    const itemType = CatalogTypeParser.atDepth(type, type.depth - 1)
    const items = Result.traverse(value, (item, index) => lowerMember(item, index, itemType))
    return Result.map(items, (lowered) => mapIfChanged(value, (item, index) => lowered[index] ?? item))
  }
  // At depth 0, a type that is no model and passed the check above can be nothing but a timestamp,
  // so the value is parsed as one.
  if (type.terminal.kind !== 'model') {
    if (typeof value === 'number') return Result.success(value)
    return Result.mapError(parseTimestamp(value), (issue) => ({
      kind: 'primitiveInvalid',
      path,
      primitiveType: 'timestamp',
      issue,
    }))
  }
  const model = catalog.getModel(type.terminal.service, type.terminal.model)
  // A value that is no object is passed on unchanged here, not refused; the issues of this walk
  // concern lists and times.
  if (!isStaticObject(value) || model === undefined) return Result.success(value)
  const members = Result.traverse(Object.entries(value), ([name, member]) => {
    const property = model.getProperty(name)
    // Members that the model does not declare, and those with a list of choices, are copied as
    // they are.
    const isTyped = property !== undefined && !CatalogTypedField.declaresEnumValues(property)
    const lowered = isTyped ? lowerMember(member, name, property.parsedType) : Result.success(member)
    return Result.map(lowered, (result): [string, StaticValue] => [name, result])
  })
  return Result.map(members, (lowered) => withMembers(value, Object.fromEntries(lowered)))
}

/** A field that should hold a time, and holds something else. */
export type UnconvertedTimestamp = {
  /** The field of the row that has the value, itself or deep inside. */
  readonly fieldName: KvxPropertyName
  /**
   * Written as text, as in `steps[1].opensAt`. For a list of times it is the path of the list, not
   * of the item.
   */
  readonly path: string
}

const NOTHING_UNCONVERTED: readonly UnconvertedTimestamp[] = []

type ModelFields = ReturnType<ModelCatalog['getPropertyEntries']>

const timestampFields = new WeakMap<Catalog, WeakMap<ModelCatalog, ModelFields>>()

/**
 * Keeps the top-level fields that can hold a time, directly or inside a model, so that converting
 * many rows of one model does not search its types again.
 */
const timestampFieldsOf = (catalog: Catalog, model: ModelCatalog): ModelFields =>
  model
    .getPropertyEntries()
    .filter(([, { parsedType, values }]) => values === undefined && containsModelTimestamp(parsedType, catalog))

type ConvertedRow = { readonly row: StaticObject; readonly unconverted: readonly UnconvertedTimestamp[] }

/** A built row with its times as numbers. */
export function convertModelTimestampFields(row: StaticObject, model: ModelCatalog, catalog: Catalog): ConvertedRow {
  const fields = cachedComputeWeakPair(timestampFields, catalog, model, timestampFieldsOf)
  return fields.length === 0 ? { row, unconverted: NOTHING_UNCONVERTED } : convertFields(row, fields, catalog)
}

function convertFields(row: StaticObject, fields: ModelFields, catalog: Catalog): ConvertedRow {
  const unconverted: UnconvertedTimestamp[] = []
  const members = fields.flatMap(([fieldName, { parsedType }]): [string, StaticValue][] => {
    // Reading own members alone keeps a field name that every object inherits from yielding a
    // value the row does not have.
    const value = Object.hasOwn(row, fieldName) ? row[fieldName] : undefined
    if (value === undefined) return []
    // The field name is fixed here, while the path grows as the walk goes deeper.
    const refuse = (path: ValuePath) => unconverted.push({ fieldName, path: ValuePath.format(path) })
    return [[fieldName, lowerInRow({ value, type: parsedType, path: [fieldName] }, catalog, refuse)]]
  })
  return { row: withMembers(row, Object.fromEntries(members)), unconverted }
}

type RowValue = { readonly value: StaticValue; readonly type: ParsedCatalogType; readonly path: ValuePath }

/** Goes on where a value does not convert, so that all such places are told. */
function lowerInRow({ value, type, path }: RowValue, catalog: Catalog, refuse: (path: ValuePath) => void): StaticValue {
  // An absent time is no failure, so null is kept and not reported.
  if (value === null || !containsModelTimestamp(type, catalog)) return value
  const { depth, terminal } = type
  if (terminal.kind !== 'model') {
    const lowered = lowerTimestamps(value, depth)
    // The flag covers the whole value, so a list with several bad items is reported once.
    if (!lowered.isConverted) refuse(path)
    return lowered.value
  }
  if (isStaticList(value)) {
    // The walk follows the lists that are really there, not the declared depth. Stopping at 0 lets
    // a list nested deeper than declared still be searched, and a single object in place of a list
    // goes on to the model below.
    const itemType = CatalogTypeParser.atDepth(type, Math.max(depth - 1, 0))
    return mapIfChanged(value, (item, index) =>
      lowerInRow({ value: item, type: itemType, path: [...path, index] }, catalog, refuse),
    )
  }
  const model = catalog.getModel(terminal.service, terminal.model)
  if (!isStaticObject(value) || model === undefined) return value
  const members = Object.entries(value).map(([name, member]): [string, StaticValue] => {
    const property = model.getProperty(name)
    if (property === undefined || CatalogTypedField.declaresEnumValues(property)) return [name, member]
    return [name, lowerInRow({ value: member, type: property.parsedType, path: [...path, name] }, catalog, refuse)]
  })
  return withMembers(value, Object.fromEntries(members))
}
