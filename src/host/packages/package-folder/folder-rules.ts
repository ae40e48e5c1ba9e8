import { type Dirent, readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { z } from 'zod'
import { type ProjectLoadDiagnostic, ProjectLoadDiagnostics } from '#core/model/persistence/load-diagnostics.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import { FileTooLargeError } from '#host/files/bounded-file.ts'
import { asError, errorCode } from '#host/files/error-code.ts'
import { fileFailureKindOf } from '#host/files/file-failure-kind.ts'
import { statusOf, typeOfEntry } from '#host/files/guarded-file.ts'
import { isIgnoredName } from '#host/files/ignored-names.ts'
import { type JsonReadFailure, readJsonFile } from '#host/files/project-json.ts'

export type FolderEntry = {
  readonly name: string
  readonly path: string
  /** Links and devices are neither: nothing is read through them. */
  readonly kind: 'folder' | 'file' | 'other'
}

/** In ordinal order of the names. A folder that is missing is empty. */
export function listFolder(path: string, label: string): Result<readonly FolderEntry[], ProjectLoadDiagnostic> {
  try {
    if (statusOf(path)?.isSymbolicLink()) throw new Error(`${label} must not be a symbolic link`)
    const entries = readdirSync(path, { withFileTypes: true })
      .filter(({ name }) => !isIgnoredName(name))
      .map((entry): FolderEntry => ({ name: entry.name, path: join(path, entry.name), kind: kindOf(entry) }))
    return Result.success(entries.sort((a, b) => compareIdentifierOrdinal(a.name, b.name)))
  } catch (error) {
    return errorCode(error) === 'ENOENT'
      ? Result.success([])
      : Result.failure(notRead(path, `Failed to read ${label}`, error))
  }
}

/** `subject` begins the English message, which goes on with the cause. */
export function notRead(path: string, subject: string, error: unknown): ProjectLoadDiagnostic {
  const cause = asError(error).message
  const text = `${subject}: ${cause}`
  if (error instanceof FileTooLargeError) return ProjectLoadDiagnostics.fileTooLarge(path, text, error)
  return fileFailureKindOf(error) === 'accessDenied'
    ? ProjectLoadDiagnostics.accessDenied([refusedPath(error) ?? path], text, cause)
    : ProjectLoadDiagnostics.ioError([path], text, cause)
}

/** It may lie deeper than what was to be read. */
const refusedPath = (error: unknown): string | undefined =>
  error instanceof Error && 'path' in error && typeof error.path === 'string' ? error.path : undefined

function kindOf(entry: Dirent): FolderEntry['kind'] {
  const type = typeOfEntry(entry)
  if (type.isDirectory()) return 'folder'
  return type.isFile() ? 'file' : 'other'
}

/** macOS may give names back in another composition of their letters. */
export const isSameFileName = (a: string, b: string): boolean => a === b || a.normalize('NFC') === b.normalize('NFC')

/** People rename rows, and on macOS and Windows git keeps the former name of a file when only its letter case changes. */
export const isSameRowFileName = (a: string, b: string): boolean => isSameFileName(a.toLowerCase(), b.toLowerCase())

/** `subject` says what the file holds, such as "domain type". */
export const readRecord = <Content>(
  path: string,
  subject: string,
  schema: z.ZodType<Content>,
): Result<Content, ProjectLoadDiagnostic> =>
  Result.mapError(readJsonFile(path, schema), (failure) => readProblem(path, subject, failure))

export const openConflict = (path: string, subject: string): ProjectLoadDiagnostic =>
  ProjectLoadDiagnostics.openConflict(
    path,
    `The ${subject} ${path} holds both sides of a merge conflict ("<<<<<<<"). Resolve the conflict in this file, then ` +
      'open the project again.',
  )

/** Names the file, since commands print the messages alone. */
export function readProblem(path: string, subject: string, failure: JsonReadFailure): ProjectLoadDiagnostic {
  const cause = failure.cause.message
  switch (failure.kind) {
    case 'not_found':
    case 'io_error':
      return notRead(path, `Failed to read the ${subject} ${path}`, failure.cause)
    case 'invalid_json': {
      if (failure.hasConflictMarks) return openConflict(path, subject)
      return ProjectLoadDiagnostics.parseError([path], `The ${subject} ${path} is not valid JSON: ${cause}`, cause)
    }
    case 'rounded_number': {
      const { number } = failure
      const message =
        `The ${subject} ${path} holds the number ${number}, and whole numbers beyond ${Number.MAX_SAFE_INTEGER} cannot ` +
        'be kept as they are. Use a smaller number, then open the project again.'
      const params = { path, number, limit: String(Number.MAX_SAFE_INTEGER) }
      return ProjectLoadDiagnostics.schemaMismatch([path], message, { key: 'numberTooLarge', params })
    }
    case 'schema_violation': {
      const message = `The ${subject} ${path} cannot be read: ${failure.faultText}`
      const { kind, ...fault } = failure.firstFault
      return ProjectLoadDiagnostics.schemaMismatch([path], message, {
        key: fault.field === '' ? 'fileInvalid' : `field.${kind}`,
        params: { path, ...fault },
      })
    }
    default:
      return assertNever(failure)
  }
}
