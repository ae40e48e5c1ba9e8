import { expect, test } from 'vitest'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { FIRST_ROWS, gameWithFeatures } from '#fixtures/shipped-features.ts'
import { prepareDeployReview } from './review.ts'

test('nobody has to tick that a table stays empty', async () => {
  const entries = await prepareDeployReview({
    project: await gameWithFeatures({ rows: FIRST_ROWS }, { features: ['items', 'start', 'shop'] }),
    catalog,
    scope: { kind: 'all' },
    schedule: async (compute) => compute(),
    onProgress: () => true,
  })
  expect(entries?.map(({ packageName, hasWarnings }) => `${packageName}: ${hasWarnings}`)).toEqual([
    'Items: false',
    'Shop: false',
    'Starting items: false',
    'game: false',
  ])
})
