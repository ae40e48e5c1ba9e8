import { expect, test } from 'vitest'
import { largeProject } from '#fixtures/large-project.ts'
import { killSaves } from './kill-saves.ts'

test('a project opens with all rows of one save, whenever the saving process is killed', async () => {
  const met = await killSaves({ project: largeProject({ packages: 4, types: 12, rows: 60 }), rounds: 10, seed: 1 })
  expect([...met.values()].reduce((sum, count) => sum + count, 0)).toBe(10)
})
