/*
 * Checks how the child resources of a model are resolved, both on the fixture catalog and on small
 * catalogs built in memory. The tests on the fixture catalog go through one helper, which turns
 * plain values into evaluated requirements or passes none. Most compare entries as short texts, so
 * an expected list fixes kind, key, model and limit as well as the order. The in-memory catalogs
 * cover two cases in isolation: a model that no format places, and one that stands in several
 * places.
 */
import { expect, test } from 'vitest'
import { CatalogRequirementEvaluation } from '#core/catalog/schema/catalog-requirement-evaluation.ts'
import type { StaticObject } from '#core/values/json/static-value.ts'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { storedModel } from '#fixtures/catalog-models.ts'
import { catalogOfFiles } from '#fixtures/catalog-of-files.ts'
import { catalogModel, realCatalog } from '#fixtures/real-catalog.ts'
import { smallCatalogFiles } from '#fixtures/small-catalog.ts'
import { CatalogChildResolution, type OfferedChildEntry } from './child-resolution.ts'

/** The children of a model, such as `showcase/DisplayItem`, whose resource has the given values. */
function childrenOf(path: string, values?: StaticObject) {
  // The defaults only satisfy the type of a split that may yield fewer parts; every path here has
  // the form service/model.
  const [service = '', modelName = ''] = path.split('/')
  // A function, so that the model is looked up only when values are given. The lost model below is
  // resolved without values and never gets here.
  const fields = () =>
    catalogModel(path)
      .getPropertyEntries()
      .map(([name, property]) => ({ ...property, name }))
  // Leaving out the values and passing an empty object are different cases: `{}` is truthy and
  // gets evaluated, while `undefined` leaves the requirements out, which disables adding.
  return CatalogChildResolution.resolveForModel({
    catalog: realCatalog,
    service: KvxServiceName.trusted(service),
    modelName: KvxModelName.trusted(modelName),
    requirements: values && CatalogRequirementEvaluation.fromObject(values).forProperties(fields()),
  })
}

/**
 * Absent parts drop out, so an unconditional list reads `steps Step`, and a key that holds one
 * object ends in its limit, as in `prize Prize 1`.
 */
const textOf = ({ kind, sourceArrayProperty, modelName, maxItems }: OfferedChildEntry) =>
  [kind, sourceArrayProperty, modelName, maxItems].filter((part) => part !== undefined).join(' ')

// Each key in these rows takes a single model, so the strict answer has as many sections as there
// are entries.
test.each([
  ['experience/ExperienceModel', ['acquireActionRates AcquireActionRate', 'rankThreshold Threshold 1']],
  ['account/TakeOverTypeModel', []],
  [
    'stamina/StaminaModel',
    [
      'maxStaminaTable MaxStaminaTable 1',
      'recoverIntervalTable RecoverIntervalTable 1',
      'recoverValueTable RecoverValueTable 1',
    ],
  ],
])('%s takes its children by key', (path, expected) => {
  const resolution = childrenOf(path, {})
  expect(resolution.entries.map(textOf)).toEqual(expected)
  expect(resolution.strict()).toMatchObject({ value: { arraySections: { length: expected.length } } })
})

const actionLists = [
  'acquireActions AcquireAction',
  'bonuses Bonus',
  'consumeActions ConsumeAction',
  'verifyActions VerifyAction',
]
/**
 * The texts carry the keys inside the sales item, not the key of the display item that holds it;
 * that one is checked as `intermediatePropertyName`.
 */
const insideSalesItem = actionLists.map((text) => `conditionalIntermediate ${text}`)

test('an object under a condition offers the lists inside it', () => {
  const path = 'showcase/DisplayItem'
  const { entries } = childrenOf(path, { type: 'salesItem' })
  expect(entries.map(textOf)).toEqual(insideSalesItem)
  expect(entries[0]).toMatchObject({
    intermediatePropertyName: 'salesItem',
    intermediateServiceName: 'showcase',
    intermediateModelName: 'SalesItem',
    addDisabled: false,
  })
  expect(childrenOf(path, { type: 'salesItemGroup' }).entries.map(textOf)).toEqual([
    'conditionalIntermediate salesItems SalesItem',
  ])
})

// The five are the four action lists inside the sales item and the one list inside the sales item
// group, which no single value of `type` shows together.
test('without a resource every conditional child is shown and none can be added', () => {
  const { entries } = childrenOf('showcase/DisplayItem')
  expect(entries).toHaveLength(5)
  expect(entries.every((entry) => 'addDisabled' in entry && entry.addDisabled)).toBe(true)
})

// With `counter` the condition is not met, so the list leaves the entries and its condition is
// reported instead. The owned lists name it either way, because they come from the format and not
// from the values.
test('a list of actions that does not apply is kept with its condition', () => {
  const resolution = childrenOf('mission/MissionTaskModel', { verifyCompleteType: 'counter' })
  expect(resolution.entries.map(textOf)).toEqual(['completeAcquireActions AcquireAction'])
  expect(resolution.inactiveActionLists).toEqual(
    new Map([
      ['verifyCompleteConsumeActions', { kind: 'eq', propertyName: 'verifyCompleteType', value: 'verifyActions' }],
    ]),
  )
  expect(resolution.ownedActionLists).toEqual(new Set(['verifyCompleteConsumeActions', 'completeAcquireActions']))

  const applied = childrenOf('mission/MissionTaskModel', { verifyCompleteType: 'verifyActions' })
  expect(applied.entries.map(textOf)).toContain('conditionalArray verifyCompleteConsumeActions VerifyAction')
  // `toBe` is deliberate: every result without inactive lists shares one empty map, so its
  // identity stays stable.
  expect(applied.inactiveActionLists).toBe(childrenOf('quest/QuestModel', {}).inactiveActionLists)
})

test('a model that the catalog lacks fails every strict answer', () => {
  const resolution = childrenOf('quest/Lost')
  const failure = { kind: 'failure', error: { kind: 'notFound', entity: 'Model', key: 'quest/Lost' } }
  expect(resolution.entries).toEqual([])
  expect([resolution.arrayEntries, resolution.conditionalEntries, resolution.strict()]).toEqual([
    failure,
    failure,
    failure,
  ])
})

// The experience model does have a list and a single object below it, but neither of their models
// is an action, so its set is empty.
test('only keys that hold actions are owned actions', () => {
  expect(childrenOf('exchange/RateModel').ownedActionLists.size).toBe(3)
  expect(childrenOf('experience/ExperienceModel').ownedActionProperties).toEqual(new Set())
})

// `config` is missing from the result because its model is not master data, and a single object of
// such a model counts as a value of the parent.
test('a master data model that no format places tells its children by its properties', () => {
  const model = storedModel({}, { isMasterData: true })
  const files = smallCatalogFiles({
    'quest/models.json': {
      QuestModel: storedModel(
        { steps: '[]quest::Step', prize: 'quest::Prize', config: 'quest::Config' },
        { isMasterData: true },
      ),
      Step: model,
      Prize: model,
      Config: storedModel({}),
    },
  })
  const { entries } = CatalogChildResolution.resolveForModel({
    catalog: catalogOfFiles((path) => files[path]),
    service: KvxServiceName.trusted('quest'),
    modelName: KvxModelName.trusted('QuestModel'),
  })
  expect(entries.map(textOf)).toEqual(['prize Prize 1', 'steps Step'])
})

test('a key takes the models of every place where its holder stands, in their order', () => {
  // A maximum of 10 makes each element a list; only a maximum of 1 would make it a single object.
  const element = (name: string, model: string, children?: object[]) => ({
    name,
    type: `quest::${model}`,
    minimumItems: 0,
    maximumItems: 10,
    children,
  })
  // Both holders have the keys `parts` and `a`, but `parts` takes another model in each.
  const holder = (name: string, parts: string) =>
    element(name, 'Holder', [element('parts', parts), element('a', 'Wheel')])
  const model = storedModel({}, { isMasterData: true })
  const files = smallCatalogFiles({
    'quest/models.json': { Namespace: model, Holder: model, Wheel: model, Axle: model },
    'quest/masterData.json': {
      hasMasterData: true,
      type: 'CurrentQuestMaster',
      format: { version: '2024-01-01', elements: [holder('cars', 'Wheel'), holder('carts', 'Axle')] },
    },
  })
  const { entries } = CatalogChildResolution.resolveForModel({
    catalog: catalogOfFiles((path) => files[path]),
    service: KvxServiceName.trusted('quest'),
    modelName: KvxModelName.trusted('Holder'),
  })
  // `parts` collects Wheel from the cars and Axle from the carts, while the Wheel under `a` is
  // listed once although both places have it. Sorting by key moves `a` to the front and, being
  // stable, keeps Wheel before Axle.
  expect(entries.map(textOf)).toEqual(['a Wheel', 'parts Wheel', 'parts Axle'])
})
