import { readOnTrial } from '#codegen/csharp-reader/read-on-trial.ts'
import type { TrialRequest } from '#codegen/csharp-reader/trial-reading.ts'

/** Reads C# that may never end, apart from the window. */
addEventListener('message', ({ data }: MessageEvent<TrialRequest>) => {
  readOnTrial(data, () => postMessage(undefined)).catch((error: unknown) =>
    // Only what nobody catches is told to the window.
    queueMicrotask(() => {
      throw error
    }),
  )
})
