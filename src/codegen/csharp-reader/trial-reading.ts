import { textHash } from '#core/values/names/text-hash.ts'
import type { CSharpParserAssets } from './syntax-reader.ts'

/**
 * Gives those texts of a package that hold up whoever reads them as C#, or end the reader for good. Where it gives one,
 * others may not have been tried.
 */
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
/** All texts of a package get as much time as so many that just pass. */
const TEXTS_PER_PACKAGE = 3

/** Reads texts of strangers in workers, which can be ended. The answers are remembered: each edit asks again. */
export function createTrialReading(
  start: (texts: readonly string[]) => Promise<TrialWorker>,
  now: () => number,
): TrialReading {
  const readable = new Map<string, boolean>()
  return async (texts) => {
    const hashed = Array.from(new Set(texts), (text) => ({ text, hash: textHash(text) }))
    const unreadable = () => new Set(hashed.flatMap(({ text, hash }) => (readable.get(hash) === false ? text : [])))
    let left = unreadable().size > 0 ? [] : hashed.filter(({ hash }) => !readable.has(hash))
    /** In texts that take as long as one may. */
    let spent = 0
    while (left.length > 0 && spent <= TEXTS_PER_PACKAGE) {
      const worker = await start(left.map(({ text }) => text))
      try {
        const loadingFrom = now()
        if (!(await worker.next(LOADING_MS))) throw new Error('The worker that reads C# did not start')
        const limitMs = Math.max(READING_MS, READING_PER_LOADING * (now() - loadingFrom))
        let read = 0
        let isRead = true
        while (isRead && read < left.length) {
          const from = now()
          isRead = await worker.next(limitMs)
          // A text that was read has taken no longer, though the computer may have slept meanwhile.
          spent += isRead ? Math.min((now() - from) / limitMs, 1) : 1
          if (spent > TEXTS_PER_PACKAGE) isRead = false
          if (isRead) read += 1
        }
        for (const [index, { hash }] of left.slice(0, read + 1).entries()) readable.set(hash, index < read)
        left = left.slice(read + 1)
      } finally {
        worker.end()
      }
    }
    return unreadable()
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
