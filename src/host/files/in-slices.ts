import { setImmediate } from 'node:timers/promises'

const SLICE_MS = 10

/**
 * Runs work on many small files with synchronous calls, which are some ten times faster there than promises, and lets
 * the host answer in between. The work yields wherever it may pause.
 */
export async function inSlices<T>(work: Generator<unknown, T, void>): Promise<T> {
  for (;;) {
    const sliceEnd = performance.now() + SLICE_MS
    do {
      const step = work.next()
      if (step.done) return step.value
    } while (performance.now() < sliceEnd)
    await setImmediate()
  }
}
