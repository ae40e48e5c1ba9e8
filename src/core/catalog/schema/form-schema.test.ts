/*
 * Checks which fields a form asks for, given a model or a transaction action, and which actions a
 * category offers, all against a small catalog. Schemas arrive as a Result, so the tests read the
 * value of a success and match a failure by its key.
 */
import { expect, test } from 'vitest'
import { KvxModelName, KvxServiceName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import { smallCatalog as catalog } from '#fixtures/small-catalog.ts'
import {
  type FormSchema,
  getModelFormSchema,
  getTransactionActionEntries,
  getTransactionActionFormSchema,
} from './form-schema.ts'

/**
 * Joins name, type kind and English description into one string, so a single comparison covers all
 * three and the order of the fields.
 */
const fields = (schema: FormSchema) =>
  Result.map(schema, (found) => found.map(({ name, type, description }) => `${name} ${type.kind} ${description.en}`))

const itemModel = { service: KvxServiceName.trusted('shop'), modelName: KvxModelName.trusted('ItemModel') }

test('a form asks for the fields of a model that are no resources below it, with what they mean', () => {
  const found = fields(getModelFormSchema({ catalog, ...itemModel }))
  // Matched before the value is read, because a failure would reach the next check only as
  // undefined.
  expect(found).toMatchObject({ kind: 'success' })
  expect(Result.valueOrUndefined(found)).toEqual([
    'name primitive Description',
    'metadata primitive Description',
    'kind enum Description',
    'bundleSize primitive Description',
    'replacedItemId zuqRef Description',
  ])
})

test('a form asks for the fields of a request', () => {
  const name = UnverifiedKvxActionName('KvxShop:ConsumePurchaseByUserId')
  expect(Result.valueOrUndefined(fields(getTransactionActionFormSchema(catalog, name)))).toEqual([
    'namespaceName primitive Description',
    'userId primitive Description',
    'itemName keyRef Description',
    'count primitive Description',
  ])
})

test('what the catalog lacks has no form', () => {
  const unknown = UnverifiedKvxActionName('KvxShop:Steal')
  expect(getTransactionActionFormSchema(catalog, unknown)).toMatchObject({ kind: 'failure', error: { key: unknown } })
  const model = { ...itemModel, modelName: KvxModelName.trusted('Gone') }
  // The key of a missing model joins service and model name with a slash, while a missing action
  // is reported under the name asked for.
  expect(getModelFormSchema({ catalog, ...model })).toMatchObject({ kind: 'failure', error: { key: 'shop/Gone' } })
})

test('actions are offered by category', () => {
  expect(getTransactionActionEntries(catalog, 'verify').map(({ actionName }) => actionName)).toEqual([
    'KvxShop:VerifyPurchaseByUserId',
  ])
})
