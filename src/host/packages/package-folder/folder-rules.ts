import { type Dirent, readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { z } from 'zod'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { assertNever } from '#core/values/invariant.ts'
import { Result } from '#core/values/result.ts'
import { FileTooLargeError } from '#host/files/bounded-file.ts'
import { asError, errorCode } from '#host/files/error-code.ts'
import { fileFailureKindOf } from '#host/files/file-failure-kind.ts'
import { statusOf, typeOfEntry } from '#host/files/guarded-file.ts'
import { isIgnoredName } from '#host/files/ignored-names.ts'
import { type JsonReadFailure, readJsonFile } from '#host/files/project-json.ts'
import { type ProjectLoadDiagnostic, ProjectLoadDiagnostics } from '#host/packages/load-diagnostics.ts'

export type FolderEntry = {
  readonly name: string
  readonly path: string
  /** Links and devices are neither: nothing is read through them. */
  readonly kind: 'folder' | 'file' | 'other'
}

/** In ordinal order of the names. A folder that is missing is empty. */
export function listFolder(path: string): Result<readonly FolderEntry[], ProjectLoadDiagnostic> {
  try {
    if (statusOf(path)?.isSymbolicLink()) throw new Error('It must not be a symbolic link')
    const entries = readdirSync(path, { withFileTypes: true })
      .filter(({ name }) => !isIgnoredName(name))
      .map((entry): FolderEntry => ({ name: entry.name, path: join(path, entry.name), kind: kindOf(entry) }))
    return Result.success(entries.sort((a, b) => compareIdentifierOrdinal(a.name, b.name)))
  } catch (error) {
    return errorCode(error) === 'ENOENT' ? Result.success([]) : Result.failure(notRead(path, error))
  }
}

export function notRead(path: string, error: unknown): ProjectLoadDiagnostic {
  const cause = asError(error).message
  if (error instanceof FileTooLargeError) return ProjectLoadDiagnostics.fileTooLarge(path, error)
  return fileFailureKindOf(error) === 'accessDenied'
    ? ProjectLoadDiagnostics.accessDenied([refusedPath(error) ?? path], cause)
    : ProjectLoadDiagnostics.ioError([path], cause)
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

export const readRecord = <Content>(path: string, schema: z.ZodType<Content>): Result<Content, ProjectLoadDiagnostic> =>
  Result.mapError(readJsonFile(path, schema), (failure) => readProblem(path, failure))

export function readProblem(path: string, failure: JsonReadFailure): ProjectLoadDiagnostic {
  switch (failure.kind) {
    case 'not_found':
    case 'io_error':
      return notRead(path, failure.cause)
    case 'invalid_json':
      return failure.hasConflictMarks
        ? ProjectLoadDiagnostics.openConflict(path)
        : ProjectLoadDiagnostics.parseError([path], failure.cause.message)
    case 'rounded_number': {
      const params = { path, number: failure.number, limit: String(Number.MAX_SAFE_INTEGER) }
      return ProjectLoadDiagnostics.schemaMismatch([path], { key: 'numberTooLarge', params })
    }
    case 'schema_violation': {
      const { kind, ...fault } = failure.firstFault
      return ProjectLoadDiagnostics.schemaMismatch([path], {
        key: fault.field === '' ? 'fileInvalid' : `field.${kind}`,
        params: { path, ...fault },
      })
    }
    default:
      return assertNever(failure)
  }
}
