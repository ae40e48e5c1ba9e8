import { expect, test } from 'vitest'
import { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { BindingParameterPath, PropertyPath } from '#core/values/paths/property-path.ts'
import type { PrimitiveType } from '#core/values/types/primitive-type.ts'
import { type ElementType, PropertyType } from '#core/values/types/property-type.ts'
import { catalogModel, realCatalog } from '#fixtures/real-catalog.ts'
import { resolveCatalogPropertyType } from './catalog-field-type.ts'
import { gradeCatalogBindingAt, gradeCatalogBindingType } from './type-grading.ts'

const { primitive } = CatalogSchemaType
const arrayOf = (elementType: CatalogSchemaType): CatalogSchemaType => ({ kind: 'array', elementType })
const listOf = (elementType: ElementType): PropertyType => ({ kind: 'list', elementType })
const choice = (...values: string[]): CatalogSchemaType => ({
  kind: 'enum',
  values: values.map((value) => ({ value, label: { ja: value, en: value } })),
})
const keyOf = (targetKeyType: PrimitiveType): CatalogSchemaType => ({
  kind: 'keyRef',
  targetModel: KvxModelName.trusted('QuestModel'),
  targetKeyType,
})
const zuq: CatalogSchemaType = {
  kind: 'zuqRef',
  service: KvxServiceName.trusted('quest'),
  model: KvxModelName.trusted('QuestModel'),
}
const text = PropertyType.primitive('string')
const ref: ElementType = { kind: 'ref' }
const colours = PropertyType.enum(['red', 'blue'])

test.each<[string, CatalogSchemaType, PropertyType, sent: string, read: string]>([
  ['a number in a wider field', primitive('int64'), PropertyType.primitive('int32'), 'widening', 'primitiveMismatch'],
  [
    'a time as its milliseconds',
    primitive('timestamp'),
    PropertyType.primitive('int64'),
    'timestampAsEpoch',
    'timestampAsEpoch',
  ],
  [
    'a time in a text field',
    primitive('string'),
    PropertyType.primitive('timestamp'),
    'timestampToString',
    'stringToTimestamp',
  ],
  ['a choice with other values', choice('red', 'blue', 'green'), colours, 'enumSubset', 'enumValuesMissing'],
  ['a choice with the same values', choice('blue', 'red'), colours, 'same', 'same'],
  ['a choice with a value that the field lacks', choice('red'), colours, 'choicesUnknown', 'enumSubset'],
  ['a choice in a text field', primitive('string'), colours, 'enumAsString', 'kindMismatch'],
  ['a text for a choice', choice('red'), text, 'wordsDecide', 'enumAsString'],
  ['a reference for a key', keyOf('string'), ref, 'keyAsRef', 'keyAsRef'],
  ['a reference for a numeric key', keyOf('int64'), ref, 'keyRefRequiresStringKey', 'keyRefRequiresStringKey'],
  ['a reference in a text field', primitive('string'), ref, 'refAsString', 'kindMismatch'],
  ['a reference for a resource name', zuq, ref, 'zuqRequiresZuqMount', 'zuqRefBindingRequired'],
  ['a list of texts', arrayOf(primitive('string')), listOf(text), 'same', 'same'],
  [
    'a list of times',
    arrayOf(primitive('timestamp')),
    listOf(PropertyType.primitive('timestamp')),
    'listElementConversion',
    'listElementConversion',
  ],
  ['a list for lists of texts', arrayOf(arrayOf(primitive('string'))), listOf(text), 'kindMismatch', 'kindMismatch'],
  ['a list for a single text', primitive('string'), listOf(text), 'kindMismatch', 'kindMismatch'],
])('%s', (_, catalogType, propertyType, ...expected) => {
  const kinds = (['domainToKvx', 'kvxToDomain'] as const).map((direction) => {
    const grade = gradeCatalogBindingType(catalogType, propertyType, { direction })
    return grade.kind === 'usable' ? grade.conversion.kind : grade.reason.kind
  })
  expect(kinds).toEqual(expected)
})

test('only the reserved id of a row may be sent as a number', () => {
  const grade = (isReservedId: boolean) =>
    gradeCatalogBindingType(primitive('int32'), text, { direction: 'domainToKvx', isReservedId })
  expect([grade(true), grade(false)]).toMatchObject([
    { conversion: { kind: 'reservedIdAsInteger' } },
    { reason: { kind: 'primitiveMismatch' } },
  ])
})

const fieldAt = (model: string, path: string) =>
  resolveCatalogPropertyType({
    catalog: realCatalog,
    model: catalogModel(model),
    mode: 'masterData',
    parameterPath: BindingParameterPath.trusted(path),
  })

test.each([
  ['quest/QuestModel', 'premiseQuestNames', 'success', '[]string'],
  ['quest/QuestModel', 'premiseQuestNames[0]', 'success', 'string'],
  ['experience/ExperienceModel', 'rankThreshold.values', 'success', '[]int64'],
  ['quest/QuestModel', 'contents', 'failure', 'fieldNotBindable'],
  ['quest/QuestModel', 'nothing', 'failure', 'propertyNotFound'],
])('the type of %s %s', (model, path, kind, expected) => {
  const field = fieldAt(model, path)
  expect([field.kind, field.kind === 'success' ? field.value.parsedType.typeString : field.error.kind]).toEqual([
    kind,
    expected,
  ])
})

test('generated code writes no element of a list, but tells first that the types do not fit', () => {
  const path = PropertyPath.fromBindingParameterPath(BindingParameterPath.trusted('rewards[0].count'))
  const grade = (propertyType: PropertyType) =>
    gradeCatalogBindingAt({ path, schemaType: primitive('int32'), propertyType, flow: { direction: 'kvxToDomain' } })
  expect([grade(PropertyType.primitive('int32')), grade(text)]).toMatchObject([
    { kind: 'unwritten', reason: { kind: 'insideListElement' } },
    { kind: 'incompatible' },
  ])
})
