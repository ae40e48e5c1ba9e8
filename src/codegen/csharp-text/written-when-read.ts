import type { GeneratedFile } from './generated-file.ts'

type Named = Pick<GeneratedFile, 'fileName' | 'owner'>

/** A file for who mostly asks for its name: `write` is called when its text is read first. */
export function writtenWhenRead(
  { fileName, owner }: Named,
  write: () => Omit<GeneratedFile, keyof Named>,
): GeneratedFile {
  let written: ReturnType<typeof write> | undefined
  const read = () => {
    written ??= write()
    return written
  }
  return {
    fileName,
    owner,
    get content() {
      return read().content
    },
    get modelTransferOffsets() {
      return read().modelTransferOffsets
    },
  }
}
