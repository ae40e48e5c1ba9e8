import { mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { z } from 'zod'
import type { StaticValue } from '#core/values/json/static-value.ts'
import { errorCode } from './error-code.ts'
import { statusOf } from './guarded-file.ts'
import { isBlank, readRegularFile } from './regular-file.ts'
import { replaceFile } from './replace-file.ts'

export type JsonFileForm<Content> = {
  /** Begins every message of a refusal. */
  readonly label: string
  readonly maxBytes: number
  readonly schema: z.ZodType<Content>
}

/** null when there is no file, or one that says nothing. Rejects when there is one that cannot be trusted or read. */
export async function readBoundedJsonFile<Content>(
  path: string,
  { label, maxBytes, schema }: JsonFileForm<Content>,
): Promise<Content | null> {
  const bytes = readStoredBytes(path, label, maxBytes)
  if (bytes === null) return null
  const content = schema.safeParse(JSON.parse(new TextDecoder().decode(bytes)))
  if (!content.success) throw new Error(`${label} is invalid`)
  return content.data
}

function readStoredBytes(path: string, label: string, maxBytes: number): Uint8Array | null {
  try {
    const file = readRegularFile(path, maxBytes)
    if (file.kind === 'success') return isBlank(file.value.bytes) ? null : file.value.bytes
    throw new Error(`${label} ${file.error === 'notRegular' ? 'must be a regular file' : 'exceeds its size limit'}`)
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return null
    throw error
  }
}

export type JsonFileWrite = {
  readonly path: string
  readonly label: string
  readonly tempPrefix: string
  readonly value: StaticValue
  /** Permission bits; without them the file is for its owner alone. */
  readonly mode?: number
  randomId(): string
  /** Throws when the write must stop; asked a last time right before the file changes. */
  assertCurrent(): void
}

/** Replaces the whole file in one step, or leaves it as it was. */
export async function writeJsonAtomically(write: JsonFileWrite): Promise<void> {
  const { path, label, tempPrefix, value, mode = 0o600, randomId, assertCurrent } = write
  const folder = dirname(path)
  assertCurrent()
  await mkdir(folder, { recursive: true, mode: 0o700 })
  assertCurrent()
  requirePlainFile(path, label)
  await replaceFile({
    path,
    tempPath: join(folder, `.${tempPrefix}-${randomId()}.tmp`),
    text: `${JSON.stringify(value, null, 2)}\n`,
    mode,
    assertCurrent,
  })
}

/** Or none yet. A link would be replaced, and its owner wonder where the file has gone. */
function requirePlainFile(path: string, label: string): void {
  const status = statusOf(path)
  if (status !== undefined && !status.isFile()) throw new Error(`${label} must be a regular file`)
}
