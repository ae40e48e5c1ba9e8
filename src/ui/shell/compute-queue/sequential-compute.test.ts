import { beforeEach, expect, test, vi } from 'vitest'
import { nextTask } from '#ui/shell/next-task.ts'
import { beforeOtherComputes, runTurn, scheduleSequentialCompute, UNFINISHED } from './sequential-compute.ts'

const shownDocument = Object.assign(new EventTarget(), { hidden: false })
/** Callbacks that wait for the next frame. */
const frames = new Map<number, () => void>()
vi.stubGlobal('document', shownDocument)
vi.stubGlobal('requestAnimationFrame', (callback: () => void) => frames.set(frames.size + 1, callback).size)
vi.stubGlobal('cancelAnimationFrame', (frame: number) => frames.delete(frame))

function paintFrame(): void {
  for (const callback of [...frames.values()]) callback()
}

/** Only work takes time here, however busy the machine is. */
let time = 0
vi.spyOn(performance, 'now').mockImplementation(() => time)

let done: string[]
beforeEach(() => {
  done = []
  shownDocument.hidden = false
})

const computing = (name: string) => () => done.push(name)
/** As long as a frame. */
const computingLong = (name: string) => () => {
  time += 8
  done.push(name)
}

async function tasksPass(): Promise<void> {
  for (let task = 0; task < 10; task += 1) await nextTask()
}

test('tasks run later, in their order, those with priority first, and none that was cancelled', async () => {
  const cancelled = scheduleSequentialCompute(computing('cancelled'))
  scheduleSequentialCompute(computing('first'))
  scheduleSequentialCompute(computing('second'))
  scheduleSequentialCompute(computing('urgent'), { priority: true })
  cancelled.cancel()
  expect(done).toEqual([])
  await tasksPass()
  expect(done).toEqual(['urgent', 'first', 'second'])
})

test('a long work lets others go on between its turns, and ends where it is cancelled', async () => {
  function* steps(name: string) {
    for (let turn = 1; turn <= 3; turn += 1) {
      computingLong(`${name} ${turn}`)()
      yield
    }
  }
  const schedule = (name: string) => {
    const work = steps(name)
    return scheduleSequentialCompute(() => (runTurn(work).done ? undefined : UNFINISHED))
  }
  schedule('long')
  const cancelled = schedule('cancelled')
  await tasksPass()
  scheduleSequentialCompute(computing('urgent'), { priority: true })
  for (let frame = 0; frame < 2; frame += 1) {
    await tasksPass()
    paintFrame()
  }
  await tasksPass()
  cancelled.cancel()
  for (let frame = 0; frame < 6; frame += 1) {
    await tasksPass()
    paintFrame()
  }
  expect(done).toEqual(['long 1', 'urgent', 'cancelled 1', 'long 2', 'long 3'])
})

test('after long work a frame is painted first, for which nothing with priority waits', async () => {
  scheduleSequentialCompute(computingLong('long'))
  scheduleSequentialCompute(computing('next'))
  await tasksPass()
  expect(done).toEqual(['long'])
  scheduleSequentialCompute(computing('urgent'), { priority: true })
  await tasksPass()
  expect(done).toEqual(['long', 'urgent'])
  paintFrame()
  await tasksPass()
  expect(done).toEqual(['long', 'urgent', 'next'])
})

test('while the project is being replaced only what has priority runs, and then the others, also after a failure', async () => {
  const replaced = Promise.withResolvers<never>()
  const replacing = beforeOtherComputes(() => replaced.promise)
  scheduleSequentialCompute(computing('other'))
  scheduleSequentialCompute(computing('urgent'), { priority: true })
  await tasksPass()
  expect(done).toEqual(['urgent'])
  replaced.reject(new Error('unreadable'))
  await expect(replacing).rejects.toThrow('unreadable')
  await tasksPass()
  expect(done).toEqual(['urgent', 'other'])
})

test('a window that is minimised meanwhile paints nothing, and the work goes on', async () => {
  scheduleSequentialCompute(computingLong('long'))
  scheduleSequentialCompute(computingLong('next'))
  scheduleSequentialCompute(computing('last'))
  await tasksPass()
  expect(done).toEqual(['long'])
  shownDocument.hidden = true
  shownDocument.dispatchEvent(new Event('visibilitychange'))
  await tasksPass()
  expect(done).toEqual(['long', 'next', 'last'])
})

test('a task that fails is reported, and the others run', async () => {
  const report = vi.fn()
  vi.stubGlobal('reportError', report)
  const error = new Error('no rows')
  scheduleSequentialCompute(() => Promise.reject(error))
  scheduleSequentialCompute(computing('next'))
  await tasksPass()
  expect(report.mock.calls).toEqual([[error]])
  expect(done).toEqual(['next'])
})
