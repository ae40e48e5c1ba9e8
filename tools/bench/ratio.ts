import { setImmediate } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'

type Run = () => Promise<number | undefined> | Promise<void> | void

/** One measured ratio: how long the thing takes against the least that could do its work. */
export type Bench = {
  readonly name: string
  /** What the floor is, for the reader of the table. */
  readonly floorName: string
  /** Highest ratio that still passes. */
  readonly bar: number
  readonly rounds: number
  /** Both may give the milliseconds that count, where these are not all that a run takes. */
  readonly floor: Run
  readonly measured: Run
  /** Clears away what a run leaves; its time does not count. */
  readonly afterEach?: () => Promise<void> | void
}

/** Whether memory grows with steps that should each forget the one before: the highest sample against the first. */
export type HeapBench = Pick<Bench, 'name' | 'floorName' | 'bar'> & {
  readonly samples: number
  readonly stepsPerSample: number
  readonly step: (index: number) => void
}

type Ratio = { readonly ratio: number; readonly floorMs: number; readonly measuredMs: number }

/** Interleaves both, so that whatever else the machine does falls on both alike, and takes the medians. */
export async function measureRatio({ floor, measured, afterEach, rounds }: Bench): Promise<Ratio> {
  const timeOf = async (run: Bench['measured']): Promise<number> => {
    const start = performance.now()
    const ownTime = await run()
    const time = ownTime ?? performance.now() - start
    await afterEach?.()
    // What a weak reference was made for lives until its task has ended.
    await setImmediate()
    return time
  }
  await timeOf(floor)
  await timeOf(measured)
  const floorTimes: number[] = []
  const measuredTimes: number[] = []
  for (let round = 0; round < rounds; round += 1) {
    floorTimes.push(await timeOf(floor))
    measuredTimes.push(await timeOf(measured))
  }
  const floorMs = median(floorTimes)
  const measuredMs = median(measuredTimes)
  return { ratio: measuredMs / floorMs, floorMs, measuredMs }
}

export async function measureHeap({ samples, stepsPerSample, step }: HeapBench): Promise<readonly number[]> {
  setFlagsFromString('--expose-gc')
  const collectGarbage: () => void = runInNewContext('gc')
  const megabytes: number[] = []
  for (let index = 0; index < samples * stepsPerSample; index += 1) {
    step(index)
    // Lets go what weak references hold, as above.
    await setImmediate()
    if ((index + 1) % stepsPerSample !== 0) continue
    collectGarbage()
    megabytes.push(process.memoryUsage().heapUsed / 2 ** 20)
  }
  return megabytes
}

function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b)
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN
}
