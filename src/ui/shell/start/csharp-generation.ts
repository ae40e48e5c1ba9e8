import grammarUrl from 'tree-sitter-c-sharp/tree-sitter-c_sharp.wasm?url'
import runtimeUrl from 'web-tree-sitter/web-tree-sitter.wasm?url'
import type { CSharpParserFailure, CSharpSyntaxReader } from '#codegen/csharp-reader/syntax-reader.ts'
import { Result } from '#core/values/result.ts'
import { loadAsset } from './load-asset.ts'

/** What generates C# in this window; one for its whole life. */
export type CSharpGeneration = { readonly syntax: CSharpSyntaxReader }

export async function initializeCSharpGeneration(): Promise<Result<CSharpGeneration, CSharpParserFailure>> {
  const [runtime, grammar, { createCSharpSyntaxReader }] = await Promise.all([
    loadAsset(shipped(runtimeUrl)),
    loadAsset(shipped(grammarUrl)),
    import('#codegen/csharp-reader/syntax-reader.ts'),
  ])
  if (runtime.kind === 'failure') return runtime
  if (grammar.kind === 'failure') return grammar
  const syntax = await createCSharpSyntaxReader({ runtime: runtime.value, grammar: grammar.value })
  return Result.map(syntax, (reader) => ({ syntax: reader }))
}

/** The build packs the modules: the way into the window is slow for their 7 MB. */
const shipped = (url: string): string => (import.meta.env.DEV ? url : `${url}.gz`)
