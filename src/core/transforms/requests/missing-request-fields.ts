import { isTransactionActionModelRef } from '#core/catalog/models/transaction-models.ts'
import { evaluateCatalogFieldRequirements } from '#core/catalog/schema/catalog-requirement-evaluation.ts'
import { emptyRequiredValue } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaSlot, CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { INDETERMINATE } from '#core/values/conditions/condition-evaluation.ts'
import { isStaticList, isStaticObject, type StaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import { BindingParameterPath, ValuePath } from '#core/values/paths/property-path.ts'

/** The fields of one object of a request. */
type RequestLevel = {
  readonly value: StaticObject
  readonly slots: readonly CatalogSchemaSlot[]
  readonly path: ValuePath
}

/** The required fields that a request leaves empty. What `indeterminatePaths` lead to is filled while the game runs. */
export const missingRequestFields = (
  request: StaticObject,
  slots: readonly CatalogSchemaSlot[],
  indeterminatePaths: readonly ValuePath[],
): readonly BindingParameterPath[] =>
  missingRequestPaths(request, slots, indeterminatePaths).map((path) =>
    BindingParameterPath.trusted(ValuePath.format(path)),
  )

/** As `missingRequestFields`, for callers that go on from the places. */
export function missingRequestPaths(
  request: StaticObject,
  slots: readonly CatalogSchemaSlot[],
  indeterminatePaths: readonly ValuePath[],
): readonly ValuePath[] {
  const missing: ValuePath[] = []
  const levels: RequestLevel[] = [{ value: request, slots, path: [] }]
  for (let level = levels.pop(); level !== undefined; level = levels.pop()) {
    const { value, path } = level
    const isIndeterminate = (place: ValuePath) => ValuePath.isWithinAny(place, indeterminatePaths)
    const decided = evaluateCatalogFieldRequirements(level.slots, ({ name }) =>
      isIndeterminate([...path, name]) ? INDETERMINATE : ownValue(value, name),
    )
    for (const slot of decided) {
      const place = [...path, slot.name]
      const member = ownValue(value, slot.name)
      if (isIndeterminate(place)) continue
      const isPartlyIndeterminate = indeterminatePaths.some((inner) => ValuePath.isWithin(inner, place))
      if (!isPartlyIndeterminate && emptyRequiredValue(slot, member) !== undefined) missing.push(place)
      enqueueChildLevels(levels, member, slot.type, place)
    }
  }
  return missing
}

/** Embedded actions are left to those who know their request. */
function enqueueChildLevels(
  levels: RequestLevel[],
  value: StaticValue | undefined,
  type: CatalogSchemaType,
  path: ValuePath,
): void {
  if (type.kind === 'innerModel') {
    if (isStaticObject(value) && !isTransactionActionModelRef(type.service, type.modelName)) {
      levels.push({ value, slots: type.properties, path })
    }
  } else if (isStaticList(value)) {
    for (const [index, item] of value.entries()) {
      const place = [...path, index]
      if (type.kind === 'array') enqueueChildLevels(levels, item, type.elementType, place)
      else if (type.kind === 'modelArray' && isStaticObject(item)) {
        levels.push({ value: item, slots: type.elementProperties, path: place })
      }
    }
  }
}

const ownValue = (object: StaticObject, name: string): StaticValue | undefined =>
  Object.hasOwn(object, name) ? object[name] : undefined
