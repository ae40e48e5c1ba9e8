import { beforeEach, expect, test } from 'vitest'
import type { GenerationOutcome } from '#codegen/emit/run/generation-outcome.ts'
import type { GenerationRun } from '#codegen/emit/run/generation-run.ts'
import { generationRefusal } from '#codegen/emit/run/refusals.ts'
import type { Project } from '#core/model/project/project.ts'
import { openTabs } from '#fixtures/open-tabs.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { activeTab, updateTab, useWorkspaceStore } from '#ui/shell/workspace/workspace-store.ts'
import { projectGeneration } from './project-generation.ts'

const OUTCOME: GenerationOutcome = {
  kind: 'failure',
  error: generationRefusal('codegen.reservedName', { word: 'System' }),
  failures: [],
  warnings: [],
}

beforeEach(() => {
  openTabs({})
  openTabs({ shop: {}, guild: {} })
})

/** Takes three steps. `during` runs in the second one. */
function scripted(during: () => void = () => {}) {
  const begun: Project[] = []
  function* steps(): GenerationRun {
    yield { done: 1, total: 2 }
    during()
    yield { done: 2, total: 2 }
    return OUTCOME
  }
  const generation = projectGeneration((project) => {
    begun.push(project)
    return Promise.resolve(steps())
  })
  return { generation, begun }
}

const edit = () => updateTab('shop', () => ({ _project: buildProject({ game: {} }) }))

test('all who ask for one revision of a project share its run', async () => {
  const { generation, begun } = scripted()
  const [first, second] = await Promise.all([generation.start({ priority: true }), generation.start()])
  expect(first).toEqual({ project: activeTab()?._project, outcome: OUTCOME })
  expect(second).toBe(first)
  expect(await generation.start()).toBe(first)
  expect(begun).toHaveLength(1)
  expect(generation.running.getState().value).toBeUndefined()
})

test('steps that change no number are not told, and the end is', async () => {
  const progress = { done: 1, total: 2 }
  const pausesLong = () => {
    const start = performance.now()
    while (performance.now() - start < 5);
  }
  function* steps(): GenerationRun {
    for (let step = 0; step < 5; step += 1) {
      pausesLong()
      yield progress
    }
    return OUTCOME
  }
  const generation = projectGeneration(() => Promise.resolve(steps()))
  const told: unknown[] = []
  generation.running.subscribe(({ value }) => told.push(value?.progress))
  await generation.start({ priority: true })
  expect(told).toEqual([undefined, progress, undefined])
})

test('an edit ends a run, and what the last one has found stays', async () => {
  const { generation, begun } = scripted()
  const first = await generation.start({ priority: true })
  edit()
  const stopped = generation.start({ priority: true })
  edit()
  expect(await stopped).toBeUndefined()
  expect(generation.last('shop').getState().value).toBe(first)
  expect(await generation.start({ priority: true })).toMatchObject({ outcome: OUTCOME })
  expect(begun).toHaveLength(3)
})

test.each<[string, (stop: () => void) => void]>([
  ['who stops it', (stop) => stop()],
  ['who leaves the tab', () => useWorkspaceStore.setState({ activeTabId: 'guild' })],
])('%s gets no result, also in the middle of a run', async (_, end) => {
  const { generation } = scripted(() => end(generation.stop))
  expect(await generation.start({ priority: true })).toBeUndefined()
  expect(generation.last('shop').getState().value).toBeUndefined()
  expect(generation.running.getState().value).toBeUndefined()
})

test('a generator that cannot be fetched is told, and can be tried again', async () => {
  const generation = projectGeneration(() => Promise.reject(new Error('offline')))
  await expect(generation.start()).rejects.toThrow('offline')
  await expect(generation.start()).rejects.toThrow('offline')
})
