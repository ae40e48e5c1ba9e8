import { mkdirSync, mkdtempSync, realpathSync, renameSync, rmSync, watch, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Result } from '#core/values/result.ts'
import { ProjectWatcher } from './project-watcher.ts'
import { KnownState } from './save/known-state.ts'
import { replaceProjectFiles } from './save/replace-project-files.ts'

vi.mock('node:fs', async (importOriginal) => {
  const files = await importOriginal<typeof import('node:fs')>()
  return { ...files, watch: vi.fn(files.watch) }
})

const OWNER = {}
const ROW = 'packages/a/row.json'

let projectDir = ''
let knownState = new KnownState()
let watcher = new ProjectWatcher()
let changes = 0
let isKnown = false
let isGone = false

beforeEach(async () => {
  projectDir = realpathSync(mkdtempSync(join(tmpdir(), 'varn-watch-')))
  write(ROW, 'a=1')
  write('project.json', 'header')
  knownState = new KnownState()
  watcher = new ProjectWatcher()
  changes = 0
  isKnown = false
  isGone = false
  await load()
})
afterEach(() => {
  watcher.stopAll(OWNER)
  vi.mocked(watch).mockReset()
  vi.useRealTimers()
  rmSync(projectDir, { recursive: true })
})

function write(path: string, text: string): void {
  mkdirSync(dirname(join(projectDir, path)), { recursive: true })
  writeFileSync(join(projectDir, path), text)
}

const load = () => knownState.whileLoading(projectDir, async () => Result.success())

const save = (row: string) =>
  knownState.whileSaving(projectDir, (otherWriters) =>
    replaceProjectFiles<never>({
      projectDir,
      newFiles: async () =>
        Result.success(
          new Map([
            [ROW, row],
            ['project.json', 'header'],
          ]),
        ),
      assertAuthorized() {},
      otherWriters,
    }),
  )

function startWatching(): void {
  watcher.start(OWNER, 'capability', {
    projectDir,
    knownState,
    onChange(isKnownNow, isGoneNow) {
      changes += 1
      isKnown = isKnownNow
      isGone = isGoneNow
    },
  })
}

const soon = (expected: number) => expect.poll(() => changes).toBe(expected)

/** Longer than a change takes to be told. */
const quiet = () => new Promise((resolve) => setTimeout(resolve, 500))

test('a folder that is taken away is told, and once more when it is back', async () => {
  startWatching()
  await quiet()
  renameSync(projectDir, `${projectDir}-moved`)
  await soon(1)
  expect([isKnown, isGone]).toEqual([false, true])
  renameSync(`${projectDir}-moved`, projectDir)
  await soon(2)
  expect([isKnown, isGone]).toEqual([true, false])
})

test('each change from outside is told once, also in a folder that is new', async () => {
  startWatching()
  write(ROW, 'b=5')
  await soon(1)
  write('packages/b/instances/row.json', 'b=5')
  await soon(2)
  write('packages/b/instances/row.json', 'b=6')
  await soon(3)
  await quiet()
  expect(changes).toBe(3)
})

test('changes are told in a folder that was deleted and made anew, which often gets the same inode', async () => {
  startWatching()
  await quiet()
  for (const row of ['b=5', 'b=6', 'b=7', 'b=8']) {
    rmSync(join(projectDir, 'packages'), { recursive: true })
    for (const text of [row, `${row}0`]) {
      const told = changes
      write(ROW, text)
      await expect.poll(() => changes).toBeGreaterThan(told)
    }
  }
})

test('whoever was told of a change also hears when it is gone, and when they have read it', async () => {
  startWatching()
  write(ROW, '<<<<<<< HEAD')
  await soon(1)
  expect(isKnown).toBe(false)
  write(ROW, 'a=1')
  await soon(2)
  await quiet()
  expect([changes, isKnown]).toEqual([2, true])
  write(ROW, 'b=5')
  await soon(3)
  expect(isKnown).toBe(false)
  await load()
  await soon(4)
  expect(isKnown).toBe(true)
})

test('who has heard of a change by a refused save hears when it is taken back', async () => {
  startWatching()
  await quiet()
  write(ROW, 'b=5')
  expect(await save('a=2')).toMatchObject({ error: { kind: 'changed_on_disk' } })
  write(ROW, 'a=1')
  await expect.poll(() => isKnown).toBe(true)
})

test("the caller's own saves are not told, and changes after them are", async () => {
  startWatching()
  await quiet()
  await save('a=2')
  await quiet()
  await save('a=3')
  await quiet()
  expect(changes).toBe(0)
  write(ROW, 'b=5')
  await soon(1)
})

test('what changed before the watch began, or while the project was read again, is told too', async () => {
  write(ROW, 'b=5')
  startWatching()
  await soon(1)
  await knownState.whileLoading(projectDir, async () => {
    write(ROW, 'b=6')
    await soon(2)
    return Result.success()
  })
  await soon(3)
})

test('where the system gives no more watches, the project is looked at every few seconds', async () => {
  vi.mocked(watch).mockImplementation(() => {
    throw Object.assign(new Error('no watches left'), { code: 'ENOSPC' })
  })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  startWatching()
  await vi.advanceTimersByTimeAsync(0)
  await expect.poll(() => watch).toHaveBeenCalled()
  write(ROW, 'b=5')
  const looked = async () => {
    await vi.advanceTimersByTimeAsync(5000)
    return changes
  }
  await expect.poll(looked).toBe(1)
  expect(watch).toHaveBeenCalledTimes(1)
})

test('a watch that was ended tells nothing more', async () => {
  startWatching()
  await quiet()
  expect(watcher.stop(OWNER, 'capability')).toBe(true)
  expect(watcher.stop(OWNER, 'capability')).toBe(false)
  write(ROW, 'b=5')
  await quiet()
  expect(changes).toBe(0)
})
