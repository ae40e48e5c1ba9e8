import type { CSharpParserFailure } from '#codegen/csharp-reader/syntax-reader.ts'
import { Result } from '#core/values/result.ts'

/** One module of the C# syntax reader, as bytes. */
export async function loadAsset(url: string): Promise<Result<Uint8Array, CSharpParserFailure>> {
  try {
    const response = await fetch(url)
    if (!response.ok) return refuse(`C# parser asset load failed (${response.status})`)
    return Result.success(await response.bytes())
  } catch (error) {
    return refuse(error instanceof Error ? error.message : String(error))
  }
}

const refuse = (message: string): Result<never, CSharpParserFailure> =>
  Result.failure({ kind: 'csharpParserInitialization', message })
