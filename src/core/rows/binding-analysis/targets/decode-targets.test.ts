/*
 * Checks two of the decode rules: how a catalog type grades against the type of a property, and
 * whether a field of a host model in the real catalog is a list of transaction actions. Both
 * tables call the functions directly, without building a project.
 */
import { expect, test } from 'vitest'
import { CatalogSchemaType } from '#core/catalog/schema/schema-type.ts'
import { KvxModelName, KvxPropertyName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { type ElementType, PropertyType } from '#core/values/types/property-type.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { evaluateScalarTarget, validateDecodeHostActionArray } from './decode-targets.ts'

const { primitive } = CatalogSchemaType
const colour: CatalogSchemaType = { kind: 'enum', values: [{ value: 'red', label: { ja: '赤', en: 'Red' } }] }

test.each<[string, CatalogSchemaType, ElementType, object]>([
  ['a number into a wider one', primitive('int32'), PropertyType.primitive('int64'), { kind: 'compatible' }],
  [
    'a choice into a number',
    colour,
    PropertyType.primitive('int32'),
    { kind: 'primitiveIncompatible', sourcePrimitive: 'string', targetPrimitive: 'int32' },
  ],
  ['a choice into fewer values', colour, PropertyType.enum(['blue']), { kind: 'enumValuesMissing', values: ['red'] }],
  ['any text into a choice', primitive('string'), PropertyType.enum(['red']), { kind: 'enumUnbounded' }],
])('decodes %s', (_, source, target, expected) => {
  // `toMatchObject` compares only the listed keys, so the compatible row passes whatever
  // `conversion` the result carries.
  expect(evaluateScalarTarget(source, target)).toMatchObject(expected)
})

test.each([
  ['inbox/Message', 'readAcquireActions', 'success'],
  ['formation/Form', 'slots', 'notActionArray'],
  ['formation/Nothing', 'slots', 'hostModelMissing'],
])('%s %s as a list of actions', (model, field, expected) => {
  // Each row holds one slash, so neither default is used: `inbox/Message` gives the service
  // `inbox` and the model `Message`.
  const [service = '', modelName = ''] = model.split('/')
  const host = { service: KvxServiceName.trusted(service), modelName: KvxModelName.trusted(modelName) }
  const input = { catalog: realCatalog, host, parameterName: KvxPropertyName.trusted(field) }
  const outcome = validateDecodeHostActionArray(input)
  // A failure is compared by the kind of its error and a success by the word `success`, so one
  // column covers both.
  expect(outcome.kind === 'failure' ? outcome.error.kind : outcome.kind).toBe(expected)
})
