/*
 * Tests how stored JSON entries become models, and what those models then tell about master links,
 * requirements, references, resource name formats, keys and the data resource tree. Most tests
 * build a single model through modelOf and query it; the last one reads the shipped models of
 * whole services, because the tree depends on how models refer to each other.
 */
import { expect, test } from 'vitest'
import { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import { modelsOf, storedKey, storedModel, storedProperty } from '#fixtures/catalog-models.ts'
import { shippedCatalogJson } from '#fixtures/shipped-catalog-files.ts'

/**
 * Builds a one-model quest service from the stored entry and takes its model out, so that a test
 * need only give the entry.
 */
function modelOf(entry: object) {
  const [model] = modelsOf('quest', { QuestModel: entry })
  if (model === undefined) throw new Error('the fixture has one model')
  return model
}

// The flag masterDataOptional turns a link from required to optional; without masterData there is
// no link at all.
test.each([
  [{}, { kind: 'none' }],
  [{ masterData: 'QuestModel' }, { kind: 'required', modelName: 'QuestModel' }],
  [
    { masterData: 'QuestModel', masterDataOptional: true },
    { kind: 'optional', modelName: 'QuestModel' },
  ],
])('the master link of %j', (more, expected) => {
  expect(modelOf(storedModel({}, more)).masterLink).toEqual(expected)
})

// Covers the ways in which required and condition combine, then three flags and values that are
// independent of them.
test('required, condition and values make the requirement and the enumeration of a property', () => {
  const model = modelOf(
    storedModel({
      always: storedProperty('string', { required: true, condition: '' }),
      never: storedProperty('string', { condition: null }),
      conditional: storedProperty('string', { required: true, condition: '{always} == "a"' }),
      choice: storedProperty('string', { values: { b: { ja: 'ビー', en: 'B' }, a: { ja: 'エー', en: 'A' } } }),
      open: storedProperty('string', { values: {} }),
      userId: storedProperty('string', { me: true }),
    }),
  )
  // An empty condition counts as none, so required alone decides.
  expect(model.getProperty('always')?.requirement).toEqual({ kind: 'always' })
  expect(model.getProperty('never')?.requirement).toEqual({ kind: 'never' })
  // With a condition text, required no longer means always: it moves into requiredWhenMet and
  // applies when always equals "a".
  expect(model.getProperty('conditional')?.requirement).toEqual({
    kind: 'conditional',
    condition: { kind: 'eq', propertyName: 'always', value: 'a' },
    requiredWhenMet: true,
  })
  // The values keep the order of the file, b before a; sorting them would break this.
  expect([...(model.getProperty('choice')?.values?.keys() ?? [])]).toEqual(['b', 'a'])
  // An empty values object gives no enumeration rather than one that allows nothing.
  expect(model.getProperty('open')?.values).toBeUndefined()
  // The empty object matches any property, but the list length must agree, so userId has to be the
  // only property with the flag.
  expect(model.getPropertyEntries().filter(([, property]) => property.isCurrentUser)).toMatchObject([['userId', {}]])
})

test('tells single values of models from lists of them', () => {
  const model = modelOf(
    storedModel({
      setting: storedProperty('quest::Setting', { condition: '{name}' }),
      name: 'string',
      rewards: '[]transaction::AcquireAction',
    }),
  )
  // A condition that is just a property in braces reads as a comparison with true.
  const condition = { kind: 'eq', propertyName: 'name', value: true }
  // Leaves out name, whose type is no model, and rewards, whose array depth is 1.
  expect(model.getModelRefs('singular')).toEqual([
    { propertyName: 'setting', targetService: 'quest', targetModel: 'Setting', condition },
  ])
  expect(model.getModelRefs('array')).toMatchObject([{ propertyName: 'rewards', targetModel: 'AcquireAction' }])
  expect(model.getModelRef('rewards')).toMatchObject({ arrayDepth: 1 })
  expect(model.getModelRef('name')).toBeUndefined()
})

// Goes through each refusal of resolveZuqRefField. The checks run in order: the property exists,
// it is a single zuq reference, and its format is the same text.
test('a binding fills a resource name only in the format of the catalog', () => {
  const zuqFormat = 'zuq:kvx:{region}:{ownerId}:schedule:{namespaceName}:event:{eventName}'
  const model = modelOf(
    storedModel({ event: storedProperty('zuq::schedule::Event', { zuqFormat }), free: 'zuq::a::B', name: 'string' }),
  )
  expect(Result.isSuccess(model.resolveZuqRefField('event', zuqFormat))).toBe(true)
  const refusalOf = (name: string) => model.resolveZuqRefField(name, 'zuq:other')
  expect(refusalOf('event')).toEqual(Result.failure({ reason: 'zuqFormatMismatch', catalogZuqFormat: zuqFormat }))
  // The property free has no format in the catalog, so no binding format can match it and the
  // refusal has none to report.
  expect(refusalOf('free')).toEqual(Result.failure({ reason: 'zuqFormatMismatch' }))
  // The type is checked before the format, so a wrong format on a string property is still
  // reported as notZuqField.
  expect(refusalOf('name')).toEqual(Result.failure({ reason: 'notZuqField', catalogType: 'string' }))
  // The whole text is looked up as one property name; a path with a dot is not followed into
  // event.
  expect(refusalOf('event.region')).toEqual(Result.failure({ reason: 'notTopLevelField' }))
})

// The key slot is declared both by the parent, as int64, and by the model, as int32. The own one
// wins, so the chain has two entries instead of three.
test('the key chain runs from the outermost parent to the model', () => {
  const { keyChain } = modelOf(
    storedModel(
      {},
      {
        parentKeys: [storedKey('namespaceName', 'string', 'name'), storedKey('slot', 'int64')],
        keys: [storedKey('slot', 'int32')],
      },
    ),
  )
  expect(keyChain.orderedExternalNames).toEqual(['namespaceName', 'slot'])
  expect(keyChain.fieldNames).toEqual(['name', 'slot'])
  expect(keyChain.sourceOfActionParameter(KvxActionParameterName.trusted('namespaceName'))).toBe('parentKey')
  // Would be parentKey if the repeated parent key were not left out.
  expect(keyChain.sourceOfActionParameter(KvxActionParameterName.trusted('slot'))).toBe('ownKey')
  expect(keyChain.sourceOfActionParameter(KvxActionParameterName.trusted('count'))).toBeUndefined()
  // The type comes from the last own key; int64 here would mean that the parent's slot was used.
  expect(keyChain.getReferenceValueType()).toBe('int32')
})

test.each([
  ['stamina', ['StaminaModel', 'MaxStaminaTable', 'RecoverIntervalTable', 'RecoverValueTable', 'Stamina']],
  ['showcase', ['SalesItem', 'SalesItemGroup', 'Showcase', 'DisplayItem', 'RandomShowcase']],
])('the data resources of %s include those that others hold in a property', (service, expected) => {
  // Uses the shipped file, since the tree also follows properties from model to model.
  const models = modelsOf(service, shippedCatalogJson(`${service}/models.json`))
  const inTree: string[] = models.toArray().flatMap((model) => (models.isInDataResourceTree(model) ? [model.name] : []))
  // The list may hold further models; only the expected ones must be there, in any order.
  expect(inTree).toEqual(expect.arrayContaining(expected))
  expect(inTree).not.toContain('LogSetting')
})
