/*
 * Decides from a catalog type and a stored value how the value is edited. The type is asked first:
 * actions, then records, then lists, and what remains is a scalar. Within the first three, a
 * missing value is replaced by an empty one with `isSet` false, a fitting value is handed on, and
 * anything else becomes a mismatch that carries an empty value to reset to.
 */
import { nonNullDefaultOf } from '#core/catalog/schema/schema-slot-values.ts'
import type { CatalogSchemaType, InnerModelSchemaType } from '#core/catalog/schema/schema-type.ts'
import {
  isStaticList,
  isStaticObject,
  type StaticList,
  type StaticObject,
  type StaticValue,
} from '#core/values/json/static-value.ts'
import {
  type ActionLiteral,
  isActionLiteralValue,
  isUnsetActionValue,
  UNSET_ACTION_VALUE,
} from '#core/values/types/action-literal.ts'
import { type ActionCategory, PropertyType } from '#core/values/types/property-type.ts'

/** How a value is edited; `isSet` tells an empty one from none. */
type SchemaValueShape =
  | {
      readonly kind: 'action'
      readonly category: ActionCategory
      /**
       * An object even where the stored value is just the name of the action.
       */
      readonly value: ActionLiteral
      readonly isSet: boolean
    }
  | {
      readonly kind: 'innerModel'
      readonly type: InnerModelSchemaType
      readonly value: StaticObject
      readonly isSet: boolean
    }
  | {
      readonly kind: 'array'
      readonly elementType: CatalogSchemaType
      readonly value: StaticList
      readonly isSet: boolean
    }
  | {
      readonly kind: 'actionList'
      readonly category: ActionCategory
      readonly value: StaticList
      readonly isSet: boolean
    }
  | { readonly kind: 'scalar' }
  /** The value has another shape than its type. */
  | { readonly kind: 'mismatch'; readonly emptyValue: StaticValue }

export function classifySchemaValue(type: CatalogSchemaType, value: StaticValue | undefined): SchemaValueShape {
  // Only null and undefined mean that nothing is stored. An empty list or record is set, and can
  // still be cleared.
  const isSet = value !== null && value !== undefined
  const category = PropertyType.actionCategory(type)
  if (category !== undefined) {
    const action = actionLiteralOf(value)
    return action === undefined
      ? { kind: 'mismatch', emptyValue: UNSET_ACTION_VALUE }
      : { kind: 'action', category, value: action, isSet }
  }
  if (type.kind === 'innerModel') {
    if (!isSet) return { kind: 'innerModel', type, value: {}, isSet }
    return isStaticObject(value) ? { kind: 'innerModel', type, value, isSet } : mismatchOf(type)
  }
  const elementType = elementTypeOf(type)
  if (elementType === undefined) return { kind: 'scalar' }
  // A missing list becomes [] to pass the check below, while `isSet` still tells that nothing is
  // stored.
  const list = isSet ? value : []
  if (!isStaticList(list)) return mismatchOf(type)
  // The element decides the editor: a list of acquire actions becomes an 'actionList', a list of
  // records an 'array'.
  const elementCategory = PropertyType.actionCategory(elementType)
  return elementCategory === undefined
    ? { kind: 'array', elementType, value: list, isSet }
    : { kind: 'actionList', category: elementCategory, value: list, isSet }
}

/** An action as it is edited, also when only its name is stored; nothing for what is no action. */
function actionLiteralOf(value: StaticValue | undefined): ActionLiteral | undefined {
  if (isUnsetActionValue(value)) return UNSET_ACTION_VALUE
  if (!isActionLiteralValue(value)) return undefined
  // 'KvxShop:Buy' becomes { action: 'KvxShop:Buy', request: {} }. This is for editing only;
  // classifying does not rewrite what is stored.
  return typeof value === 'string' ? { action: value, request: {} } : value
}

/**
 * Undefined means that the type is no list, which the caller takes as a scalar.
 */
function elementTypeOf(type: CatalogSchemaType): CatalogSchemaType | undefined {
  if (type.kind === 'array') return type.elementType
  if (type.kind !== 'modelArray') return undefined
  const { elementService: service, elementModel: modelName, elementProperties: properties } = type
  // A modelArray holds the parts of its element model side by side. Joined into an innerModel,
  // they let both kinds of record list take the same path. The object is new on each call, so it
  // must not be compared by identity.
  return { kind: 'innerModel', service, modelName, properties, isChildResource: false }
}

/**
 * Types without a default other than null fall back to null as their empty value.
 */
const mismatchOf = (type: CatalogSchemaType): SchemaValueShape => ({
  kind: 'mismatch',
  emptyValue: nonNullDefaultOf(type) ?? null,
})
