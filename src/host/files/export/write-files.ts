import { basename, join } from 'node:path'
import { replaceFile } from '#host/files/replace-file.ts'

export type GeneratedFile = { readonly fileName: string; readonly content: string }

export type WrittenFiles = {
  readonly targetDir: string
  /** In the order in which they were given, here and below. */
  readonly writtenFiles: readonly string[]
  readonly failedFiles: readonly FailedFile[]
}

/** `cause` is what the system threw; absent for a name that leads out of the folder. */
type FailedFile = { readonly fileName: string; readonly cause?: unknown }

/**
 * Writes generated files directly into a folder. Each is whole or as it was, and one that cannot be written stops no
 * other. Templates hold credentials, so that only their owner may read them. `assertCurrent` throws when the rest must
 * not be written any more.
 */
export async function writeGeneratedFiles(
  targetDir: string,
  files: readonly GeneratedFile[],
  assertCurrent: () => void = () => {},
): Promise<WrittenFiles> {
  const writtenFiles: string[] = []
  const failedFiles: FailedFile[] = []
  for (const { fileName, content: text } of files) {
    assertCurrent()
    if (!isPlainName(fileName)) {
      failedFiles.push({ fileName })
      continue
    }
    try {
      await replaceFile({ path: join(targetDir, fileName), text, mode: 0o600 })
      writtenFiles.push(fileName)
    } catch (cause) {
      failedFiles.push({ fileName, cause })
    }
  }
  return { targetDir, writtenFiles, failedFiles }
}

const isPlainName = (name: string): boolean =>
  basename(name) === name && !/[\\/:\0]/.test(name) && !['', '.', '..'].includes(name)
