import { randomUUID } from 'node:crypto'
import { readdir, rm } from 'node:fs/promises'
import { hostname } from 'node:os'
import { basename, join } from 'node:path'
import { statusOf } from '#host/files/guarded-file.ts'
import { replaceFile } from '#host/files/replace-file.ts'
import { isRunningProcess } from '#host/files/running-process.ts'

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
  await removeUnfinished(targetDir)
  for (const { fileName, content: text } of files) {
    assertCurrent()
    if (!isPlainName(fileName)) {
      failedFiles.push({ fileName })
      continue
    }
    try {
      const tempPath = join(targetDir, `${UNFINISHED}${process.pid}-${randomUUID()}.tmp`)
      await replaceFile({ path: join(targetDir, fileName), tempPath, text, mode: 0o600 })
      writtenFiles.push(fileName)
    } catch (cause) {
      failedFiles.push({ fileName, cause })
    }
  }
  return { targetDir, writtenFiles, failedFiles }
}

/** Begins the names of files that this computer has not written to their end; the number of the process follows. */
const UNFINISHED = `.varn-${hostname().replace(/[^\w-]/g, '')}-`

/** What a killed export has left: parts of templates, with their credentials. */
async function removeUnfinished(folder: string): Promise<void> {
  for (const name of await readdir(folder).catch(() => [])) {
    const [processId] =
      (name.startsWith(UNFINISHED) && name.slice(UNFINISHED.length).match(/^\d+(?=-[\da-f-]+\.tmp$)/)) || []
    if (processId === undefined) continue
    const path = join(folder, name)
    const seenAt = statusOf(path)?.mtimeMs
    if (seenAt === undefined || isRunningProcess(Number(processId), { seenAt })) continue
    // Whatever cannot be removed keeps nothing from being written.
    await rm(path, { force: true }).catch(() => {})
  }
}

const isPlainName = (name: string): boolean =>
  basename(name) === name && !/[\\/:\0]/.test(name) && !['', '.', '..'].includes(name)
