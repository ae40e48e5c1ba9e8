import type { CSharpParserFailure } from '#codegen/csharp-reader/syntax-reader.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { Result } from '#core/values/result.ts'
import { unpack } from '#ui/shell/unpack.ts'

/** One module of the C# syntax reader, as bytes; unpacked when its address ends with ".gz". */
export async function loadAsset(url: string): Promise<Result<Uint8Array, CSharpParserFailure>> {
  try {
    const response = await fetch(url)
    if (!response.ok) return refuse(`C# parser asset load failed (${response.status})`)
    const bytes = await response.bytes()
    return Result.success(url.endsWith('.gz') ? await unpack(bytes) : bytes)
  } catch (error) {
    return refuse(errorText(error))
  }
}

const refuse = (message: string): Result<never, CSharpParserFailure> =>
  Result.failure({ kind: 'csharpParserInitialization', message })
