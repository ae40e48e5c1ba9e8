/*
 * Prepares the reading of C# for the window. Start-up loads the parser's two WebAssembly modules
 * and the reader's code side by side, and yields the reader together with a trial function, or the
 * failure that stopped it. A trial loads the modules again and posts them with its texts to a new
 * worker, whose messages and errors feed the signals that the trial's `next` comes from.
 */
import grammarUrl from 'tree-sitter-c-sharp/tree-sitter-c_sharp.wasm?url'
import runtimeUrl from 'web-tree-sitter/web-tree-sitter.wasm?url'
import type {
  CSharpParserAssets,
  CSharpParserFailure,
  CSharpSyntaxReader,
} from '#codegen/csharp-reader/syntax-reader.ts'
import {
  createTrialReading,
  type TrialReading,
  type TrialRequest,
  workerSignals,
} from '#codegen/csharp-reader/trial-reading.ts'
import { Result } from '#core/values/result.ts'
import { loadAsset } from './load-asset.ts'
import TrialWorker from './trial-worker.ts?worker'

/** What generates C# in this window; one for its whole life. */
export type CSharpGeneration = { readonly syntax: CSharpSyntaxReader; readonly readOnTrial: TrialReading }

export async function initializeCSharpGeneration(): Promise<Result<CSharpGeneration, CSharpParserFailure>> {
  const [assets, { createCSharpSyntaxReader }] = await Promise.all([
    loadAssets(),
    import('#codegen/csharp-reader/syntax-reader.ts'),
  ])
  if (assets.kind === 'failure') return assets
  const syntax = await createCSharpSyntaxReader(assets.value)
  const readOnTrial = createTrialReading(startTrial, () => performance.now())
  return Result.map(syntax, (reader) => ({ syntax: reader, readOnTrial }))
}

async function loadAssets(): Promise<Result<CSharpParserAssets, CSharpParserFailure>> {
  // `loadAsset` turns a failed fetch into a failure result, so a missing module does not reject
  // here.
  const [runtime, grammar] = await Promise.all([loadAsset(shipped(runtimeUrl)), loadAsset(shipped(grammarUrl))])
  return Result.combine({ runtime: () => runtime, grammar: () => grammar })
}

/** The modules are loaded again: few projects need the worker, and they take much memory. */
async function startTrial(texts: readonly string[]) {
  const assets = await loadAssets()
  // The returned object has no place for a failure, so it is thrown with its message.
  if (assets.kind === 'failure') throw new Error(assets.error.message)
  const { tell, end, next } = workerSignals((ms) => new Promise((resolve) => setTimeout(resolve, ms)))
  const worker = new TrialWorker()
  worker.addEventListener('message', tell)
  // The worker rethrows a failed reading outside its promise, which makes it arrive here as an
  // error event.
  worker.addEventListener('error', end)
  worker.postMessage({ assets: assets.value, texts } satisfies TrialRequest)
  // Terminating stops the worker even in the middle of a reading that would never return.
  return { next, end: () => worker.terminate() }
}

/** The build packs the modules: the way into the window is slow for their 7 MB. */
const shipped = (url: string): string => (import.meta.env.DEV ? url : `${url}.gz`)
