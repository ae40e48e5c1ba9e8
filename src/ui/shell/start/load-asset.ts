import type { CSharpParserFailure } from '#codegen/csharp-reader/syntax-reader.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { Result } from '#core/values/result.ts'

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

/** Twice as quick as a response around the unpacked stream. */
async function unpack(packed: Uint8Array<ArrayBuffer>): Promise<Uint8Array> {
  const source = new ReadableStream<BufferSource>({
    start(controller) {
      controller.enqueue(packed)
      controller.close()
    },
  })
  const length = new DataView(packed.buffer).getUint32(packed.length - 4, true)
  const bytes = new Uint8Array(length)
  let position = 0
  for await (const piece of source.pipeThrough(new DecompressionStream('gzip'))) {
    bytes.set(piece, position)
    position += piece.length
  }
  return bytes
}

const refuse = (message: string): Result<never, CSharpParserFailure> =>
  Result.failure({ kind: 'csharpParserInitialization', message })
