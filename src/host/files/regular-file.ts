import { type BigIntStats, closeSync, constants, fstatSync, openSync, readSync } from 'node:fs'
import { Result } from '#core/values/result.ts'
import { errorCode } from './error-code.ts'
import { statusOf } from './guarded-file.ts'

export type RegularFile = {
  readonly bytes: Uint8Array
  /** Of the file that was opened, whatever stands at its path by now. */
  readonly status: BigIntStats
}

export type RegularFileRefusal = 'notRegular' | 'tooLarge'

/** Neither follows a link in the file's place nor waits for a pipe's other end. */
export const OPEN_IN_PLACE = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0)

const CHUNK = Buffer.allocUnsafe(64 * 1024)

/** The whole file, of which others may make something else or more at any moment. Throws what the system refuses. */
export function readRegularFile(path: string, maxBytes: number): Result<RegularFile, RegularFileRefusal> {
  // Windows cannot refuse links while opening.
  if (constants.O_NOFOLLOW === undefined && statusOf(path)?.isSymbolicLink()) return Result.failure('notRegular')
  const file = openPlainFile(path)
  if (file === undefined) return Result.failure('notRegular')
  try {
    const status = fstatSync(file, { bigint: true })
    if (!status.isFile()) return Result.failure('notRegular')
    const bytes = status.size > maxBytes ? undefined : readUpTo(file, Number(status.size), maxBytes)
    return bytes === undefined ? Result.failure('tooLarge') : Result.success({ bytes, status })
  } finally {
    closeSync(file)
  }
}

/** Whether a file says nothing: a power cut takes the text of a new one, or turns it into zeros. */
export const isBlank = (bytes: Uint8Array): boolean => bytes.every((byte) => byte === 0)

function openPlainFile(path: string): number | undefined {
  try {
    return openSync(path, OPEN_IN_PLACE)
  } catch (error) {
    if (errorCode(error) === 'ELOOP') return undefined
    throw error
  }
}

/** Nothing when the file holds more than allowed by now. */
function readUpTo(file: number, expectedBytes: number, maxBytes: number): Uint8Array | undefined {
  const parts: Uint8Array[] = []
  let size = 0
  for (;;) {
    const length = readSync(file, CHUNK)
    size += length
    if (size > maxBytes) return undefined
    if (length > 0) parts.push(Uint8Array.from(CHUNK.subarray(0, length)))
    if (length === 0 || size === expectedBytes) return parts.length === 1 ? parts[0] : Buffer.concat(parts)
  }
}
