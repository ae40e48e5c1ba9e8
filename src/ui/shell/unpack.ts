/** The bytes of a gzip file. Twice as quick as a response around the unpacked stream. */
export async function unpack(packed: Uint8Array<ArrayBuffer>): Promise<Uint8Array> {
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
