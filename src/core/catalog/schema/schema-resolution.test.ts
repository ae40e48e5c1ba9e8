/*
 * Resolves field types and whole models against a small catalog built here, and checks how the
 * mode changes the outcome. The same kinds of fields are read as master data, as user data and
 * without a mode. Further tests cover missing models, a model that contains itself and the
 * identity of cached schemas, and the last one runs over the whole shipped catalog.
 */
import { expect, test } from 'vitest'
import type { CatalogEnumValues } from '#core/catalog/values/catalog-value.ts'
import { KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import { catalogOfModels, catalogType, storedKey, storedModel } from '#fixtures/catalog-models.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { resolveModelProperties, resolveType, type SchemaMode } from './schema-resolution.ts'

const quest = KvxServiceName.trusted('quest')
/**
 * Both transaction models share this shape. Resolution tells actions from other models by service
 * and model name, not by their fields.
 */
const action = storedModel({ action: 'string', request: 'string' })

/**
 * `QuestModel` and `Progress` hold the same two lists, so that differences between their schemas
 * come from the kind of data and the mode. `Broken` names a model that is not defined, and `Node`
 * refers to itself.
 */
const catalog = catalogOfModels({
  quest: {
    QuestModel: storedModel(
      { contents: '[]quest::Contents', rewards: '[]transaction::AcquireAction', fee: 'transaction::ConsumeAction' },
      { isMasterData: true, keys: [storedKey('questName')] },
    ),
    Contents: storedModel({ weight: 'int32' }, { isMasterData: true }),
    Progress: storedModel(
      { rewards: '[]transaction::AcquireAction', contents: '[]quest::Contents' },
      { isUserData: true },
    ),
    Broken: storedModel({ lost: '[]quest::Lost' }, { isUserData: true }),
    Node: storedModel({ name: 'string', next: 'quest::Node' }),
  },
  transaction: { AcquireAction: action, ConsumeAction: action },
})

/**
 * Resolves a lone field with no surrounding model; `quest` is the service in which its key
 * references are looked up.
 */
function typeOf(typeString: string, mode?: SchemaMode, values?: CatalogEnumValues) {
  return resolveType({ field: { parsedType: catalogType(typeString), values }, catalog, serviceName: quest, mode })
}

function slotsOf(name: string, mode?: SchemaMode) {
  const model = catalog.getModel(quest, KvxModelName.trusted(name))
  if (model === undefined) throw new Error(`the fixture has no ${name}`)
  return resolveModelProperties({ model, catalog, mode })
}

const acquireModel = { kind: 'innerModel', modelName: 'AcquireAction', isChildResource: false }

// The last two rows differ only in mode: user data turns the element into an action, master data
// keeps it as an inner model. The match is partial, so `properties` needs to name only the part
// that matters.
test.each([
  ['[]int32', undefined, { kind: 'array', elementType: { kind: 'primitive', primitiveType: 'int32' } }],
  ['key::QuestModel', undefined, { kind: 'keyRef', targetModel: 'QuestModel', targetKeyType: 'string' }],
  ['zuq::key::GitHubApiKey', undefined, { kind: 'zuqRef', service: 'key', model: 'GitHubApiKey' }],
  ['quest::Contents', undefined, { kind: 'innerModel', isChildResource: true, properties: [{ name: 'weight' }] }],
  ['[]transaction::AcquireAction', 'userData', { kind: 'array', elementType: { kind: 'acquireAction' } }],
  ['[]transaction::AcquireAction', 'masterData', { kind: 'array', elementType: acquireModel }],
] as const)('%s resolves for %s', (typeString, mode, expected) => {
  expect(typeOf(typeString, mode)).toMatchObject(Result.success(expected))
})

// The enumerated values describe the elements, so the choice sits inside the array and does not
// replace it.
test('a list with enumerated values is a list of choices', () => {
  const label = { ja: 'エー', en: 'A' }
  const choices = { kind: 'enum', values: [{ value: 'a', label }] }
  expect(typeOf('[]string', undefined, new Map([['a', label]]))).toEqual(
    Result.success({ kind: 'array', elementType: choices }),
  )
})

// The site tells which lookup failed. A key reference carries no service of its own, so
// `key::Lost` is looked up in `quest`; the list in `Broken` reaches the third site because user
// data resolves lists of models separately.
test('a field that names a missing model says where', () => {
  const missing = (site: string) => Result.failure({ kind: 'missingModel', site, service: 'quest', model: 'Lost' })
  expect(typeOf('key::Lost')).toEqual(missing('keyRefTarget'))
  expect(typeOf('[]quest::Lost')).toEqual(missing('innerModel'))
  expect(slotsOf('Broken', 'userData')).toEqual(missing('modelArrayElement'))
})

// Both lists are dropped, the one of actions and the one of child models. `fee` stays because it
// is a single model and not a list.
test('master data has no fields for lists of models: the resources below it fill them', () => {
  expect(slotsOf('QuestModel', 'masterData')).toMatchObject(Result.success([{ name: 'fee' }]))
})

// The list of actions stays an ordinary array, while the other becomes a `modelArray`. The single
// empty object stands for the one field of `Contents`, whatever it holds.
test('user data holds lists of models, and actions as actions', () => {
  expect(slotsOf('Progress', 'userData')).toMatchObject(
    Result.success([
      { name: 'rewards', type: { kind: 'array', elementType: { kind: 'acquireAction' } } },
      { name: 'contents', type: { kind: 'modelArray', elementModel: 'Contents', elementProperties: [{}] } },
    ]),
  )
})

// `Node` is already being resolved when `next` is reached, so the inner `Node` is given no
// properties and the recursion ends.
test('a model that contains itself ends where it comes again', () => {
  expect(slotsOf('Node')).toMatchObject(
    Result.success([{ name: 'name' }, { name: 'next', type: { kind: 'innerModel', properties: [] } }]),
  )
})

// `toBe` compares identity: a second call must return the very same result object, and another
// mode must not share it.
test('a schema is resolved once for each mode', () => {
  expect(slotsOf('Progress', 'userData')).toBe(slotsOf('Progress', 'userData'))
  expect(slotsOf('Progress', 'userData')).not.toBe(slotsOf('Progress', 'masterData'))
})

// The set merges a failure that appears in both modes, since the text names the model and the
// missing one but not the mode.
test('only one model of the shipped catalog has a field whose model is missing', () => {
  const unresolved = new Set<string>()
  for (const { serviceName, models } of realCatalog) {
    for (const model of models) {
      for (const mode of ['masterData', 'userData'] as const) {
        const slots = resolveModelProperties({ model, catalog: realCatalog, mode })
        if (slots.kind === 'failure') unresolved.add(`${serviceName}::${model.name} ${slots.error.model}`)
      }
    }
  }
  expect([...unresolved]).toEqual(['guild::TransactionResult VerifyActionResult'])
})
