/*
 * Checks the model schema from two sides: the shipped catalog has to pass whole, and a file full
 * of mistakes has to list them all. The first test also parses the action and transaction files
 * and counts their entries, so that entries which silently vanish are noticed. The second gives
 * each entry one mistake and compares paths and messages in file order.
 */
import { expect, test } from 'vitest'
import { storedModel, storedProperty } from '#fixtures/catalog-models.ts'
import { shippedCatalogJson } from '#fixtures/shipped-catalog-files.ts'
import { actionFileSchema, transactionFileSchema } from './action-file-schema.ts'
import { modelFileSchema } from './model-file-schema.ts'
import { serviceListSchema } from './service-list-schema.ts'

const services = serviceListSchema.parse(shippedCatalogJson('services.json'))

test('every file of the shipped catalog passes', () => {
  expect(services.size).toBe(42)
  const counts = { operations: 0, verify: 0, consume: 0, acquire: 0 }
  for (const service of services.keys()) {
    // Comparing the issues with undefined, rather than a success flag, prints the actual problems
    // on failure, labelled with the service.
    expect(
      modelFileSchema.safeParse(shippedCatalogJson(`${service}/models.json`)).error?.issues,
      service,
    ).toBeUndefined()
    counts.operations += actionFileSchema.parse(shippedCatalogJson(`${service}/actions.json`)).size
    // A service may have no transactions file; it then adds nothing to the counts.
    const transactions = transactionFileSchema.parse(shippedCatalogJson(`${service}/transactions.json`) ?? {})
    for (const { category } of transactions.values()) counts[category] += 1
  }
  expect(counts).toEqual({ operations: 23, verify: 31, consume: 32, acquire: 70 })
})

test('reports every problem of a file at once, each with its path', () => {
  const file = {
    quest: storedModel({}),
    QuestModel: storedModel({
      name: 'text',
      event: storedProperty('zuq::schedule::Event', { zuqFormat: 'zuq:{region' }),
      price: storedProperty('int32', { default: {} }),
      count: storedProperty('int32', { condition: '{type} ==' }),
      hint: storedProperty('string', { hidden: true }),
    }),
    Reward: storedModel({}, { listable: 'yes' }),
  }
  const issues = modelFileSchema.safeParse(file).error?.issues.map(({ path, message }) => [path.join('.'), message])
  // A refused name or property does not end the check: Reward, the last model, is still reported.
  // An unknown key is reported at the object that holds it, so the path ends in hint and not in
  // hidden.
  expect(issues).toEqual([
    ['quest', '"quest" is not a valid KvxModelName'],
    ['QuestModel.properties.name.type', '"text" is not a catalog type'],
    ['QuestModel.properties.event.zuqFormat', 'Unclosed brace'],
    ['QuestModel.properties.price.default', 'Invalid input'],
    ['QuestModel.properties.count.condition', 'condition must be a valid requirement expression, got "{type} =="'],
    ['QuestModel.properties.hint', 'Unrecognized key: "hidden"'],
    ['Reward.listable', 'Invalid input: expected boolean, received string'],
  ])
})
