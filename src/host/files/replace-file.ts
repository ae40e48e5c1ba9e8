import { hash, randomUUID } from 'node:crypto'
import { open, readdir, rename, rm } from 'node:fs/promises'
import { hostname } from 'node:os'
import { dirname, join } from 'node:path'
import { statusOf } from './guarded-file.ts'
import { patientlyBeside } from './patiently.ts'
import { isRunningProcess } from './running-process.ts'

type FileReplacement = {
  readonly path: string
  /** Beside the file; nobody else's, or the replacement fails. Named with a `temporaryId`. */
  readonly tempPath?: string
  readonly text: string
  /** Permission bits of the new file. */
  readonly mode: number
  /** Throws when the file must stay as it is; asked right before it changes. */
  assertCurrent?(): void
}

/** Replaces a whole file in one step, or leaves it as it was. A link is replaced, not written through. */
export async function replaceFile({
  path,
  tempPath = join(dirname(path), `.varn-${temporaryId()}.tmp`),
  text,
  mode,
  assertCurrent,
}: FileReplacement): Promise<void> {
  await removeUnfinished(dirname(path))
  const temp = await open(tempPath, 'wx', 0o600)
  try {
    await temp.writeFile(text)
    await temp.chmod(mode)
    await temp.sync()
    await temp.close()
    await patientlyBeside(() => {
      assertCurrent?.()
      return rename(tempPath, path)
    })
  } catch (error) {
    await temp.close().catch(() => {})
    await rm(tempPath, { force: true })
    throw error
  }
  await flushFolder(dirname(path))
}

/** The names of two computers may differ only in letters that some disk cannot store. */
const COMPUTER = hash('sha256', hostname()).slice(0, 8)

/** Tells for which process of which computer a temporary file is there. */
export const temporaryId = (): string => `${COMPUTER}-${process.pid}-${randomUUID()}`

const UNFINISHED = new RegExp(`^\\..*[.-]${COMPUTER}-(\\d+)-[\\da-f-]+\\.tmp$`)

/** What killed programs have left in a folder: parts of files, some of them with credentials. */
async function removeUnfinished(folder: string): Promise<void> {
  for (const name of await readdir(folder).catch(() => [])) {
    const [, processId] = UNFINISHED.exec(name) ?? []
    if (processId === undefined) continue
    const path = join(folder, name)
    const seenAt = statusOf(path)?.mtimeMs
    if (seenAt === undefined || isRunningProcess(Number(processId), { seenAt })) continue
    // Whatever cannot be removed keeps nothing from being written.
    await rm(path, { force: true }).catch(() => {})
  }
}

/** Lets a rename survive a crash. The file is in place already, and not every system can flush a folder. */
async function flushFolder(folder: string): Promise<void> {
  try {
    const handle = await open(folder, 'r')
    await handle.sync().finally(() => handle.close())
  } catch {}
}
