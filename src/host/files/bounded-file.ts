import { AsyncLocalStorage } from 'node:async_hooks'
import { isUtf8 } from 'node:buffer'
import { type Failure, Result } from '#core/values/result.ts'
import { asError, errorCode } from './error-code.ts'
import { ReadBoundary } from './read-boundary.ts'
import { type RegularFile, readRegularFile } from './regular-file.ts'

const UTF_8 = new TextDecoder()

const KIBIBYTE = 1024
const MEBIBYTE = 1024 * KIBIBYTE

export type ProjectFileKind = 'json' | 'header' | 'lockFile' | 'luaScript' | 'codeTemplate'

/** What is read back of a project's files. Who writes one keeps to the same limits. */
export const PROJECT_FILE_FORMS: Readonly<
  Record<ProjectFileKind, { readonly label: string; readonly maxBytes: number }>
> = {
  json: { label: 'JSON file', maxBytes: 16 * MEBIBYTE },
  header: { label: 'Project header', maxBytes: 64 * KIBIBYTE },
  lockFile: { label: 'Lock file', maxBytes: 4 * MEBIBYTE },
  luaScript: { label: 'Lua script', maxBytes: MEBIBYTE },
  codeTemplate: { label: 'Code template', maxBytes: MEBIBYTE },
}

export type ProjectFileReadFailure = { readonly kind: 'not_found' | 'io_error'; readonly cause: Error }

export class FileTooLargeError extends Error {
  readonly maxBytes: number

  constructor(message: string, maxBytes: number) {
    super(message)
    this.maxBytes = maxBytes
  }
}

type ReadObserver = (path: string, file: RegularFile) => void

const observers = new AsyncLocalStorage<ReadObserver>()

/** Shows each project file that the action reads, as it was read. */
export const observeReads = <T>(observer: ReadObserver, action: () => T): T => observers.run(observer, action)

/** Text of a file that the read boundary of the running operation admits. */
export function readBoundedProjectFile(path: string, kind: ProjectFileKind): Result<string, ProjectFileReadFailure> {
  const { label, maxBytes } = PROJECT_FILE_FORMS[kind]
  const file = tryReading(path, maxBytes)
  if (file instanceof Error) {
    return Result.failure({ kind: errorCode(file) === 'ENOENT' ? 'not_found' : 'io_error', cause: file })
  }
  if (file.kind === 'failure') {
    const rule = `${label} must be a bounded regular file, but it`
    return file.error === 'tooLarge'
      ? refused(new FileTooLargeError(`${rule} has more than ${maxBytes} bytes`, maxBytes))
      : refused(new Error(`${rule} is a link, a folder or a device`))
  }
  const { bytes, status } = file.value
  if (!ReadBoundary.admits(path, status))
    return refused(new Error(`${label} lies outside the folders that may be read`))
  observers.getStore()?.(path, file.value)
  // Whatever is no text would be read as something else, and the next save would store that.
  return isUtf8(bytes) ? Result.success(UTF_8.decode(bytes)) : refused(new Error(`${label} must be UTF-8 text`))
}

const refused = (cause: Error): Failure<ProjectFileReadFailure> => Result.failure({ kind: 'io_error', cause })

function tryReading(path: string, maxBytes: number): ReturnType<typeof readRegularFile> | Error {
  try {
    return readRegularFile(path, maxBytes)
  } catch (error) {
    return asError(error)
  }
}
