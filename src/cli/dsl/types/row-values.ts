import type { TypeDefinition } from '#cli/dsl/module/definition-types.ts'
import type { BuildContext } from '#cli/dsl/records/build-context.ts'
import { type BuiltPropertyType, elementSchemaOf } from '#cli/dsl/records/built-package.ts'
import { resolvePropertySlot } from '#cli/dsl/references/property-slots.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { PROPERTY_ID_PREFIX, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { isActionLiteralValue } from '#core/values/types/action-literal.ts'
import { LocalizedStringValue } from '#core/values/types/localized-string-value.ts'
import type { StoredRecord } from '#host/packages/package-folder/restore-package.ts'
import { type RecordShape, shapeOfElements, shapeOfPublishedElements, shapeOfType } from './record-shapes.ts'
import { storedValue } from './stored-values.ts'

/** Converts the rows of one build. The shapes of its types are made once. */
export type RowConversion = { readonly context: BuildContext; readonly shapes: Map<object, RecordShape> }

export const typeShapeOf = ({ context, shapes }: RowConversion, type: TypeDefinition): RecordShape =>
  cachedCompute(shapes, type, () => shapeOfType(context, type))

/** Values by the ids of their properties. `slot` says to people which row they belong to. */
export function rowValues(
  conversion: RowConversion,
  shape: RecordShape,
  values: { readonly [name: string]: unknown },
  slot: string,
): StoredRecord {
  const { context } = conversion
  const converted = Object.entries(values).flatMap(([name, value]): readonly (readonly [string, unknown])[] => {
    if (value === undefined) return []
    const id = resolvePropertySlot(context, shape.slots, name, `${slot} key`)
    const valueSlot = `${slot} ${JSON.stringify(name)}`
    if (id === RESERVED_ID) {
      context.errors.push({ kind: 'invalidBindingValue', context: `${valueSlot}: the id of a row is no value of it` })
      return []
    }
    return [[id, storedValue(context, convertValue(conversion, shape, id, value, valueSlot), valueSlot)]]
  })
  return Object.fromEntries(converted)
}

function convertValue(
  conversion: RowConversion,
  shape: RecordShape,
  id: string,
  value: unknown,
  slot: string,
): unknown {
  const publishedList = shape.publishedLists.get(id)
  if (publishedList !== undefined) {
    const elementShape = cachedCompute(conversion.shapes, publishedList, () =>
      shapeOfPublishedElements(publishedList, shape.slots.typeName),
    )
    return convertList(value, slot, (element, place) => convertOwned(conversion, elementShape, element, place))
  }
  const type = shape.types.get(id)
  if (type !== undefined) return convertDeclared(conversion, type, id, value, slot)
  const text = shape.publishedTypeTexts.get(id)
  const isRecord = text === undefined ? !isTextOrAction(value) : /^(list<)?inline\b/.test(text)
  return isRecord ? convertPlainly(conversion.context, shape.slots.typeName, value, slot) : value
}

/** Both are objects whose keys are no properties. */
const isTextOrAction = (value: unknown): boolean =>
  isActionLiteralValue(value) || LocalizedStringValue.parse(value).kind === 'success'

function convertDeclared(
  conversion: RowConversion,
  type: BuiltPropertyType,
  id: string,
  value: unknown,
  slot: string,
): unknown {
  const schema = elementSchemaOf(type)
  if (schema !== undefined) {
    const shape = cachedCompute(conversion.shapes, schema, () => shapeOfElements(schema))
    return convertList(value, slot, (element, place) => convertOwned(conversion, shape, element, place))
  }
  const isList = type.kind === 'list'
  const single = isList ? type.elementType : type
  const inlineType = conversion.context.inlineTypeByPropertyId.get(id)
  if (single.kind !== 'inline' || inlineType === undefined) return value
  const shape = typeShapeOf(conversion, inlineType)
  const convert = (record: unknown, place: string) => convertRecord(conversion, shape, record, place)
  return isList ? convertList(value, slot, convert) : convert(value, slot)
}

/** What is no list stays, for the checks of the values to tell. */
const convertList = (value: unknown, slot: string, convert: (element: unknown, slot: string) => unknown): unknown =>
  Array.isArray(value) ? value.map((element, index) => convert(element, `${slot} element ${index}`)) : value

function convertRecord(
  conversion: RowConversion,
  shape: RecordShape,
  record: unknown,
  slot: string,
  refuseId?: () => void,
): unknown {
  if (!isPlainObject(record)) return record
  const members = Object.entries(record).map(([name, value]): readonly [string, unknown] => {
    const id = resolvePropertySlot(conversion.context, shape.slots, name, `${slot} key`)
    if (id === RESERVED_ID) refuseId?.()
    return [id, convertValue(conversion, shape, id, value, `${slot} value ${JSON.stringify(name)}`)]
  })
  return Object.fromEntries(members)
}

/** An element of a list that belongs to its row. Its id follows from its place or key. */
const convertOwned = (conversion: RowConversion, shape: RecordShape, element: unknown, slot: string): unknown =>
  convertRecord(conversion, shape, element, slot, () => {
    const problem = `${slot}: owned element id is derived and cannot be stored`
    conversion.context.errors.push({ kind: 'invalidBindingValue', context: problem })
  })

/** Records of which only the ids are known. */
function convertPlainly(context: BuildContext, typeName: string, value: unknown, slot: string): unknown {
  if (Array.isArray(value)) {
    return value.map((element, index) => convertPlainly(context, typeName, element, `${slot} element ${index}`))
  }
  if (!isPlainObject(value)) return value
  for (const written of Object.keys(value)) {
    if (written !== RESERVED_ID && !written.startsWith(PROPERTY_ID_PREFIX)) {
      context.errors.push({ kind: 'inlineValueKeyNotPublished', typeName, slot: `${slot} key`, written })
    }
  }
  return Object.fromEntries(
    Object.entries(value).map(([name, member]) => [
      name,
      convertPlainly(context, typeName, member, `${slot} value ${JSON.stringify(name)}`),
    ]),
  )
}
