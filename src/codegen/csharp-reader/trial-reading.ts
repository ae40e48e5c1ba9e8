import { textHash } from '#core/values/names/text-hash.ts'
import type { CSharpParserAssets } from './syntax-reader.ts'

/** Gives those of the texts that hold up whoever reads them as C#, or end the reader for good. */
export type TrialReading = (texts: readonly string[]) => Promise<ReadonlySet<string>>

/** What a worker is sent first. */
export type TrialRequest = { readonly assets: CSharpParserAssets; readonly texts: readonly string[] }

type TrialWorker = {
  /** Waits until the worker tells of something; gives false when it has ended, or after so long. */
  readonly next: (limitMs: number) => Promise<boolean>
  readonly end: () => void
}

/** Computers are slow right after their start. */
const LOADING_MS = 60_000
const READING_MS = 2_000
/** A busy computer gets more time for each text: a worker that loads so many times as fast needs no more. */
const READING_PER_LOADING = 10

/** Reads texts of strangers in workers, which can be ended. The answers are remembered: each edit asks again. */
export function createTrialReading(
  start: (texts: readonly string[]) => Promise<TrialWorker>,
  now: () => number,
): TrialReading {
  const readable = new Map<string, boolean>()
  const isKnown = (text: string) => readable.has(textHash(text))
  return async (texts) => {
    let left = texts.filter((text) => !isKnown(text))
    while (left.length > 0) {
      const worker = await start(left)
      try {
        const loadingFrom = now()
        if (!(await worker.next(LOADING_MS))) throw new Error('The worker that reads C# did not start')
        const limitMs = Math.max(READING_MS, READING_PER_LOADING * (now() - loadingFrom))
        let read = 0
        while (read < left.length && (await worker.next(limitMs))) read += 1
        for (const [index, text] of left.slice(0, read + 1).entries()) readable.set(textHash(text), index < read)
        left = left.slice(read + 1)
      } finally {
        worker.end()
      }
    }
    return new Set(texts.filter((text) => readable.get(textHash(text)) === false))
  }
}

const STEP_MS = 100

/** Counts what a worker tells until somebody asks. */
export function workerSignals(pause: (ms: number) => Promise<unknown>) {
  let count = 0
  let hasEnded = false
  let wake = () => {}
  return {
    tell(): void {
      count += 1
      wake()
    },
    end(): void {
      hasEnded = true
      wake()
    },
    async next(limitMs: number): Promise<boolean> {
      const told = Promise.withResolvers<void>()
      wake = told.resolve
      // In small steps: a computer that slept, or a window that was busy, takes nothing from the worker's time.
      for (let waited = 0; count === 0 && !hasEnded && waited < limitMs; waited += STEP_MS) {
        await Promise.race([told.promise, pause(STEP_MS)])
      }
      if (count === 0) return false
      count -= 1
      return true
    },
  }
}
