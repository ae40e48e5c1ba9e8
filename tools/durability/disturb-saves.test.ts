import { expect, test } from 'vitest'
import { largeProject } from '#fixtures/large-project.ts'
import { DISTURBANCES, disturbSaves } from './disturb-saves.ts'

test.each(DISTURBANCES)('nothing is lost when $name during a save', async (disturbance) => {
  const project = largeProject({ packages: 4, types: 12, rows: 300 })
  const met = await disturbSaves({ project, disturbance, rounds: 10, seed: 1 })
  expect([...met.values()].reduce((sum, count) => sum + count, 0)).toBe(10)
})
