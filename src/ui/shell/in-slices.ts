import { nextTask } from './next-task.ts'

/** Short enough that the window draws its next frame in time. */
const SLICE_MS = 8

/** Runs long work and lets the window draw and answer in between. The work yields wherever it may pause. */
export async function inSlices<Value>(work: Generator<unknown, Value, undefined>): Promise<Value> {
  for (;;) {
    const sliceEnd = performance.now() + SLICE_MS
    do {
      const step = work.next()
      if (step.done) return step.value
    } while (performance.now() < sliceEnd)
    await nextTask()
  }
}
