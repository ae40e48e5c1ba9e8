import { open, rename, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { patientlyBeside } from './patiently.ts'

type FileReplacement = {
  readonly path: string
  /** Beside the file; nobody else's, or the replacement fails. */
  readonly tempPath: string
  readonly text: string
  /** Permission bits of the new file. */
  readonly mode: number
  /** Throws when the file must stay as it is; asked right before it changes. */
  assertCurrent?(): void
}

/** Replaces a whole file in one step, or leaves it as it was. A link is replaced, not written through. */
export async function replaceFile({ path, tempPath, text, mode, assertCurrent }: FileReplacement): Promise<void> {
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

/** Lets a rename survive a crash. The file is in place already, and not every system can flush a folder. */
async function flushFolder(folder: string): Promise<void> {
  try {
    const handle = await open(folder, 'r')
    await handle.sync().finally(() => handle.close())
  } catch {}
}
