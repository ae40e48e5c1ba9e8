/*
 * Classifies models of the real catalog, with at least one case for each of the three results that
 * classifyModel can give.
 */
import { expect, test } from 'vitest'
import { catalogModel, realCatalog } from '#fixtures/real-catalog.ts'
import { classifyModel } from './model-classification.ts'

test.each([
  ['quest/QuestModel', 'rootModel'],
  ['quest/Progress', 'rootModel'],
  ['quest/Namespace', 'nestedValue'],
  ['transaction/AcquireAction', 'actionModel'],
])('%s is a %s', (model, classification) => {
  expect(classifyModel(catalogModel(model), realCatalog)).toBe(classification)
})
