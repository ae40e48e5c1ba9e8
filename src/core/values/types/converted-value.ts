import { isStaticList, type StaticValue } from '#core/values/json/static-value.ts'
import { Result } from '#core/values/result.ts'
import { LocalizedStringValue } from './localized-string-value.ts'
import { parsePrimitiveText } from './primitive-text.ts'
import { PropertyType } from './property-type.ts'

/** What a value means once its property has another type: "5" is the number 5. What does not read the same stays. */
export function convertedValue(value: StaticValue, type: PropertyType): StaticValue {
  if (type.kind !== 'primitive') return value
  if (typeof value !== 'string' && typeof value !== 'number' && typeof value !== 'boolean') return value
  const read = Result.valueOrUndefined(parsePrimitiveText(String(value), type.primitiveType))
  return read !== undefined && String(read) === String(value) ? read : value
}

/**
 * The same for the cell of a row, also where one value becomes a list of one or a text that of the given language, and
 * back. An empty text stands in cells of texts alone; null tells that nothing is left. What would lose something stays.
 */
export function convertedCell(value: StaticValue, type: PropertyType, language: string): StaticValue {
  if (value !== null && type.kind === 'list') {
    const element = type.elementType
    if (element.kind === 'inlineElement') return value === '' ? null : value
    if (isStaticList(value)) return value.map((each) => convertedCell(each, element, language) ?? each)
    const only = convertedCell(value, element, language)
    return only === null || only === '' ? null : [only]
  }
  if (isStaticList(value)) {
    const [only = null, ...others] = value
    return others.length > 0 ? value : convertedCell(only, type, language)
  }
  if (value === null) return null
  if (type.kind === 'localizedString') {
    const text = typeof value === 'object' ? undefined : String(value)
    if (text === undefined) return value
    return text.trim() === '' ? null : { [language]: text }
  }
  const single = PropertyType.isScalar(type) ? (onlyTextOf(value) ?? value) : value
  const isText = type.kind === 'primitive' && type.primitiveType === 'string'
  if (single === '' && !isText) return null
  if (type.kind === 'enum' || type.kind === 'ref') return typeof single === 'object' ? single : String(single)
  return convertedValue(single, type)
}

/** Of a text in one language alone. */
function onlyTextOf(value: StaticValue): string | undefined {
  const texts = Result.valueOrUndefined(LocalizedStringValue.parse(value))
  return texts?.length === 1 ? texts[0]?.text : undefined
}
