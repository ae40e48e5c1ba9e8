/*
 * Gives commands their C# parser and a way to try texts out in a worker first. The direct reader
 * is loaded in this process and reports failure as a result. The trial runs the same grammar in a
 * separate thread, so a text that brings the parser down ends that worker and not the command.
 */
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import { type CSharpSyntaxReader, createCSharpSyntaxReader } from '#codegen/csharp-reader/syntax-reader.ts'
import { createTrialReading, type TrialReading, workerSignals } from '#codegen/csharp-reader/trial-reading.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { Result } from '#core/values/result.ts'
import { loadCSharpGrammarAssets } from '#host/files/csharp-grammar-assets.ts'
import type { CliHost } from './cli-command.ts'
import { CliFailure } from './cli-result.ts'

/** Takes 7 MB: only for commands that generate code. Whoever has it disposes it, also after a failure. */
export async function loadCSharpSyntaxReader({
  applicationRoot,
}: Pick<CliHost, 'applicationRoot'>): Promise<Result<CSharpSyntaxReader, CliFailure>> {
  // Shared by both ways to fail, a reader that returns an error and assets that throw, so callers
  // see one code.
  const unavailable = (what: string) =>
    CliFailure.operation('CLI_CSHARP_PARSER_UNAVAILABLE', `${what} Install the program again.`)
  try {
    const assets = await loadCSharpGrammarAssets({ applicationRoot, packaged: false })
    return Result.mapError(await createCSharpSyntaxReader(assets), ({ message }) =>
      unavailable(`Cannot initialize C# parser: ${message}.`),
    )
  } catch (error) {
    return Result.failure(unavailable(`Cannot load C# parser assets: ${errorText(error)}.`))
  }
}

/** Tries out what packages of others bring, before the reader of the command gets it. */
export const trialReadingOf = ({ applicationRoot }: Pick<CliHost, 'applicationRoot'>): TrialReading =>
  createTrialReading(
    async (texts) => {
      const assets = await loadCSharpGrammarAssets({ applicationRoot, packaged: false })
      // The unreferenced timer does not keep the process running when nothing else is left to do.
      const { tell, end, next } = workerSignals((ms) => pause(ms, undefined, { ref: false }))
      // A text that ends the reader makes it write about that.
      const worker = new Worker(workerFile(applicationRoot), {
        workerData: { assets, texts },
        stdout: true,
        stderr: true,
      })
      // An error and an exit both count as the end, so waiting for a message does not outlast a
      // worker that died.
      worker.on('message', tell).on('error', end).on('exit', end)
      return { next, end: () => void worker.terminate() }
    },
    () => performance.now(),
  )

/**
 * Run from source, the worker is the TypeScript file beside this one; once built, it is looked up
 * under the application root.
 */
const workerFile = (applicationRoot: string): string | URL =>
  import.meta.url.endsWith('.ts')
    ? new URL('./trial-worker.ts', import.meta.url)
    : join(applicationRoot, 'dist/program/trial-worker.js')
