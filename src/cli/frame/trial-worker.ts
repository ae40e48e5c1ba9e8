import { parentPort, workerData } from 'node:worker_threads'
import { readOnTrial } from '#codegen/csharp-reader/read-on-trial.ts'

/** Reads C# that may never end, apart from the command. */
await readOnTrial(workerData, () => parentPort?.postMessage(undefined))
