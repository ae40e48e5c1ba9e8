/*
 * Exercises the list of recent projects on a real file in a temporary folder: order, ids,
 * capacity, simultaneous changes and a damaged file. Each test gets a new store with its own
 * counters for ids and days, so the expected results can be worked out exactly.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createRecentProjectsStore, RECENT_PROJECTS_CAPACITY, type RecentProjectsStore } from './recent-projects.ts'

let folder = ''
let filePath = ''
let store: RecentProjectsStore

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varn-recent-'))
  filePath = join(folder, 'recent.json')
  let ids = 0
  let day = 0
  store = createRecentProjectsStore({
    getFilePath: () => filePath,
    randomId: () => `id${++ids}`,
    // Every call moves on by one day, starting at 1 January 2026, so the third project remembered
    // in a test is dated 3 January.
    now: () => new Date(Date.UTC(2026, 0, ++day)),
  })
})
afterEach(() => rmSync(folder, { recursive: true }))

const names = async () => (await store.list()).map(({ name }) => name)

test('a project that is opened again keeps its id, takes its new name and comes first', async () => {
  expect(await store.list()).toEqual([])
  await store.remember({ canonicalPath: '/a', name: 'A' })
  const [first] = await store.list()
  await store.remember({ canonicalPath: '/b', name: 'B' })
  await store.remember({ canonicalPath: '/a', name: 'New A' })
  expect(await names()).toEqual(['New A', 'B'])
  const [again] = await store.list()
  expect(again).toEqual({ id: first?.id, name: 'New A', displayPath: '/a', openedAt: '2026-01-03T00:00:00.000Z' })
  expect(await store.find(first?.id ?? '')).toMatchObject({ canonicalPath: '/a' })
})

test('the oldest project makes room', async () => {
  // The loop runs once more than the capacity, from 0 up to and including it, so project 0 drops
  // out and project 1 becomes the last.
  for (let count = 0; count <= RECENT_PROJECTS_CAPACITY; count += 1) {
    await store.remember({ canonicalPath: `/${count}`, name: `${count}` })
  }
  expect(await names()).toHaveLength(RECENT_PROJECTS_CAPACITY)
  expect((await names()).at(-1)).toBe('1')
})

test('changes of several windows at once are all kept', async () => {
  // The calls start in the order A, B, C without waiting for each other. A change based on an
  // outdated list would lose a name.
  await Promise.all(['A', 'B', 'C'].map((name) => store.remember({ canonicalPath: `/${name}`, name })))
  expect(await names()).toEqual(['C', 'B', 'A'])
  const [, b] = await store.list()
  // Removing an unknown id must neither reject nor disturb the removal beside it.
  await Promise.all([store.remove(b?.id ?? ''), store.remove('unknown')])
  expect(await names()).toEqual(['C', 'A'])
  expect(await store.find(b?.id ?? '')).toBeNull()
})

test('a damaged file is refused and stays for its owner to look at', async () => {
  // This is valid JSON, so the refusal comes from the project without members.
  writeFileSync(filePath, '{"version":1,"projects":[{}]}')
  await expect(store.list()).rejects.toThrow('Recent projects file is invalid')
  await expect(store.remember({ canonicalPath: '/a', name: 'A' })).rejects.toThrow('Recent projects file is invalid')
  // A change must fail before it writes, or the damaged content would be lost.
  expect(readFileSync(filePath, 'utf8')).toBe('{"version":1,"projects":[{}]}')
})
